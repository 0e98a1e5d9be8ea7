#include "nicmgr/ground/properties.h"

#include "base/address.h"
#include "base/names.h"
#include "base/text.h"
#include "nicmgr/ground/addresses.h"
#include "nicmgr/ground/memory.h"
#include "nicmgr/ground/trace.h"

namespace {
u64 number_in(const std::string& text) { return std::strtoull(text.c_str(), nullptr, 0); }

bool truth_of(const std::string& text) {
    return base::same_word(text, "true") || std::strtoll(text.c_str(), nullptr, 10) != 0;
}

template <typename Convert>
CNA_STATUS with_value(const PropertyFile& file, const std::string& key, Convert convert) {
    if (!file) return CNA_STATUS_FILE_ACCESS;
    if (const std::string* text = file.find(key)) return convert(*text);
    LOG_DEBUG("Property %s was not found", key.c_str());
    return CNA_STATUS_NO_PROPERTY;
}

template <typename Value, typename Convert>
CNA_STATUS read_value(const PropertyFile& file, const std::string& key, Value& value, Convert convert) {
    value = {};
    return with_value(file, key, [&](const std::string& text) {
        value = static_cast<Value>(convert(text));
        return CNA_STATUS_OK;
    });
}

// Two hexadecimal digits for each byte.
template <typename Address>
CNA_STATUS read_address(const PropertyFile& file, const std::string& key, Address& address) {
    address = {};
    return with_value(file, key, [&](const std::string& text) {
        constexpr std::size_t kDigits = 2 * sizeof address.Data;
        if (text.size() != kDigits) {
            LOG_DEBUG("Property %s value \"%s\" does not match format: \"%s\"", key.c_str(), text.c_str(),
                      std::string(kDigits, 'x').c_str());
            return CNA_STATUS_NO_PROPERTY;
        }
        for (std::size_t i = 0; i < sizeof address.Data; ++i)
            address.Data[i] = static_cast<u8>(base::parse_number(text.substr(2 * i, 2), 16).value_or(0));
        return CNA_STATUS_OK;
    });
}

// Beside the usual forms, files have groups of four digits with a last one for the version: "c0a8:0101:0" is
// 192.168.1.1, and eight groups with ":1" are IPv6.
CNA_IPADDR ip_address_in(const std::string& text) {
    base::Address address = base::parse_address(text);
    if (text.size() == 11 && text.ends_with(":0")) {
        address = base::parse_address(text.substr(0, 9) + "::");
        if (address.type == base::AddressType::Ipv6) address.type = base::AddressType::Ipv4;
    } else if (text.size() == 41 && text.ends_with(":1")) {
        address = base::parse_address(text.substr(0, 39));
    }
    if (!address.message.empty()) LOG_ERROR("%s", address.message.c_str());
    auto record = address_at<CNA_IPADDR>(address.bytes);
    record.Type = static_cast<u8>(address.type);
    return record;
}

CNA_STATUS replace_value(PropertyFile& file, const std::string& key, const std::string& text) {
    const CNA_STATUS status = with_value(file, key, [](const std::string&) { return CNA_STATUS_OK; });
    if (!status) file.set(key, text);
    return status;
}

std::optional<std::string> setting_in(const PropertyFile& file, const char* getter, const std::string& key) {
    if (const std::string* text = file.find(key)) return *text;
    if (file)
        LOG_WARNING("%s(%s) - Property key was not found", getter, key.c_str());
    else
        LOG_WARNING("%s(%s) - unable to open property file 1", getter, key.c_str());
    return std::nullopt;
}
}  // namespace

std::string adapter_key(u32 adapter, std::string_view name) {
    return base::format("host.cna.ethernet.hba.%u.", adapter).append(name);
}
std::string Place::key(std::string_view name) const {
    return base::format("host.cna.ethernet.hba.%u.port.%u.", adapter, port).append(name);
}
std::string Place::fc_key(std::string_view name) const {
    return base::format("host.cna.fc.hba.%u.port.%u.", adapter, port).append(name);
}

CNA_STATUS cnaDemoGet(const PropertyFile& file, const std::string& key, u32& value) {
    return read_value(file, key, value, number_in);
}
CNA_STATUS cnaDemoGet(const PropertyFile& file, const std::string& key, u64& value) {
    return read_value(file, key, value, number_in);
}
CNA_STATUS cnaDemoGet(const PropertyFile& file, const std::string& key, CNA_BOOLEAN& value) {
    return read_value(file, key, value, truth_of);
}
CNA_STATUS cnaDemoGet(const PropertyFile& file, const std::string& key, CNA_MACADDR& value) {
    return read_address(file, key, value);
}
CNA_STATUS cnaDemoGet(const PropertyFile& file, const std::string& key, CNA_WWN& value) {
    return read_address(file, key, value);
}
CNA_STATUS cnaDemoGet(const PropertyFile& file, const std::string& key, CNA_IPADDR& value) {
    return read_value(file, key, value, ip_address_in);
}
CNA_STATUS cnaDemoGetINT32(const PropertyFile& file, const std::string& key, i32& value) {
    return read_value(file, key, value, number_in);
}

CNA_STATUS cnaDemoGetString(const PropertyFile& file, const std::string& key, char* buffer,
                            std::size_t size) {
    std::memset(buffer, 0, size);
    return with_value(file, key, [&](const std::string& text) {
        const CNA_STATUS status = hand_out_text(text, buffer, size);
        if (status) LOG_DEBUG("Property %s value too large for %zu char buffer", key.c_str(), size);
        return status;
    });
}

CNA_STATUS read_serial(const PropertyFile& file, Place place, std::string& serial) {
    char text[32];
    const CNA_STATUS status = cnaDemoGet(file, place.key("serial"), text);
    serial = text;
    return status;
}

CNA_STATUS read_alias(const PropertyFile& file, const std::string& key, char* buffer, std::size_t size) {
    const CNA_STATUS status = cnaDemoGetString(file, key, buffer, size);
    return status == CNA_STATUS_NO_PROPERTY ? hand_out_text("", buffer, size) : status;
}

CNA_STATUS cnaDemoSet(PropertyFile& file, const std::string& key, u64 value) {
    return replace_value(file, key, std::to_string(value));
}
CNA_STATUS cnaDemoSet(PropertyFile& file, const std::string& key, const CNA_MACADDR& value) {
    return replace_value(file, key, property_text(value));
}
CNA_STATUS cnaDemoSetINT32(PropertyFile& file, const std::string& key, i32 value) {
    return replace_value(file, key, std::to_string(value));
}
CNA_STATUS cnaDemoSetWWN(PropertyFile& file, const std::string& key, const CNA_WWN& value) {
    return replace_value(file, key, base::lower(base::hex_pairs(value.Data, "")));
}
CNA_STATUS cnaDemoSetIPADDR(PropertyFile& file, const std::string& key, const CNA_IPADDR& value) {
    const bool is_ipv4 = value.Type == static_cast<u8>(base::AddressType::Ipv4);
    std::string groups;
    for (std::size_t at = 0; at < (is_ipv4 ? 4 : sizeof value.Data); at += 2)
        groups += base::format("%2.2x%2.2x:", value.Data[at], value.Data[at + 1]);
    return replace_value(file, key, groups + (is_ipv4 ? "0" : "1"));
}

u32 port_count(const PropertyFile& file, u32 adapter) {
    u32 count;
    if (!cnaDemoGet(file, adapter_key(adapter, "port.count"), count)) return count;
    while (count < 2 && file.find(Place{adapter, count}.key("serial"))) ++count;
    return count;
}

CNA_STATUS listed_ports(const PropertyFile& file, std::vector<Place>& places) {
    u32 adapters;
    if (CNA_STATUS status = cnaDemoGet(file, kAdapterCountKey, adapters)) return status;
    for (u32 adapter = 0; adapter < std::min(adapters, kMostListed); ++adapter)
        for (u32 port = 0, ports = port_count(file, adapter); port < std::min(ports, kMostListed); ++port)
            places.push_back({adapter, port});
    return CNA_STATUS_OK;
}

u32 getPropertyUINT32(const PropertyFile& file, const std::string& key, u32 default_value) {
    const auto text = setting_in(file, __func__, key);
    const u32 value = text ? static_cast<u32>(number_in(*text)) : default_value;
    LOG_DEBUG("getPropertyUINT32(%s) - returns value [%u]", key.c_str(), value);
    return value;
}

bool getPropertyBOOLEAN(const PropertyFile& file, const std::string& key, bool default_value) {
    const auto text = setting_in(file, __func__, key);
    const bool value = text ? truth_of(*text) : default_value;
    LOG_DEBUG("getPropertyBOOLEAN(%s) - returns value [%s]", key.c_str(), value ? "true " : "false");
    return value;
}

std::string getPropertyString(const PropertyFile& file, const std::string& key,
                              const std::string& default_value) {
    const std::string value = setting_in(file, __func__, key).value_or(default_value);
    LOG_DEBUG("getPropertyString(%s) - returns value [%s]", key.c_str(), value.c_str());
    return value;
}
