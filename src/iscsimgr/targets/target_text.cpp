#include "iscsimgr/targets/target_text.h"

#include <arpa/inet.h>

#include <charconv>

#include "base/text.h"
#include "iscsimgr/ground/record.h"
#include "iscsimgr/ground/trace.h"

namespace iscsi {

namespace {
constexpr std::size_t kLongestPair = 256, kLongestName = 224, kLongestIpv6 = 39;
constexpr u16 kNoIpAddress = 2;  // the type of a host's name

// The strings of the text, one after the other.
class Pairs {
  public:
    explicit Pairs(base::Bytes text) : rest_(reinterpret_cast<const char*>(text.data()), text.size()) {}

    bool at_end() const { return rest_.empty(); }
    std::string_view next() const { return rest_.substr(0, rest_.find('\0')); }
    bool next_is_cut_off() const { return next().size() == rest_.size(); }
    bool next_is(std::string_view key) const {
        return next().substr(0, next().find('=')).find(key) != key.npos;
    }
    void skip() { rest_.remove_prefix(std::min(next().size() + 1, rest_.size())); }

    std::optional<std::string_view> take_value() {
        const std::string_view pair = next();
        const std::size_t sign = pair.find('=');
        skip();
        if (pair.size() > kLongestPair || sign == pair.npos) return std::nullopt;
        return pair.substr(sign + 1);
    }

  private:
    std::string_view rest_;
};

// By its leading digits, and 0 without any; nothing when it is too large.
std::optional<u16> number_in(std::string_view text) {
    u16 number = 0;
    if (std::from_chars(text.data(), text.data() + text.size(), number).ec == std::errc::result_out_of_range)
        return std::nullopt;
    return number;
}

// Fewer than four parts are no answer that can be read, not even a host's name.
bool cvutil_parseIPAddress(std::string_view text, IscsiIpAddress& address) {
    const std::vector<std::string_view> parts = base::tokens(text, ".");
    if (parts.size() < 4) return false;
    for (u32 i = 0; i < 4; ++i) {
        const auto number = base::parse_number(parts[i]);
        if (!number || *number > 0xFF) address.addressType = kNoIpAddress;
        address.address[i] = static_cast<u8>(number.value_or(0));
    }
    return true;
}

// An address that ends in "::" names a network, not a portal.
bool cvutil_inet6_addr(std::string_view text, IscsiIpAddress& address) {
    address.addressType = ISCSI_IPV6;
    return text.size() <= kLongestIpv6 && !text.ends_with("::") &&
           inet_pton(AF_INET6, std::string(text).c_str(), address.address) == 1;
}

// Leaves in `value` what follows the address.
bool take_address(std::string_view& value, IscsiIpAddress& address) {
    const bool bracketed = value.starts_with('[');
    const std::size_t end = bracketed ? value.find(']') : std::min(value.find_first_of(":,"), value.size());
    if (end == value.npos) return false;
    const std::string_view text = value.substr(0, end);
    value.remove_prefix(end + bracketed);
    return bracketed ? cvutil_inet6_addr(text.substr(1), address) : cvutil_parseIPAddress(text, address);
}

void trace_default(const DefaultPortal& portal) {
    const u8* ip = portal.address.address;
    TRACE(kErrors,
          "SDSetSendTarget: Using Default IP=%d.%d.%d.%d & Port #=%d, not specified in PDU response\n", ip[0],
          ip[1], ip[2], ip[3], portal.port);
}

// address[:port][,tag]
bool read_address(Pairs& pairs, const DefaultPortal& portal, SendTargetsRecord& record) {
    const bool cut_off = pairs.next_is_cut_off();
    auto value = pairs.take_value();
    if (!value || !take_address(*value, record.ipAddress)) return false;
    const std::size_t comma = value->find(',');
    const bool has_port = value->starts_with(':'), has_tag = comma != value->npos;

    if (has_port && !has_tag && cut_off) {  // digits of the port may be missing
        TRACE(kErrors, "SDSetSendTarget: using default TPGID\n");
        return true;
    }
    const auto port = number_in(has_port ? value->substr(1) : ""),
               tag = number_in(has_tag ? value->substr(comma + 1) : "");
    if (!port || !tag) return false;
    record.portNumber = *port ? *port : portal.port;
    record.portalGroupTag = *tag;

    if (!has_port && !has_tag) trace_default(portal);
    if (has_port && *port == 0)
        TRACE(kErrors, "SDSetSendTarget: Using Default Port #=%d, not specified in PDU response\n",
              portal.port);
    if (has_tag && *tag == 0) TRACE(kErrors, "SDSetSendTarget: using default TPGID=0\n");
    return true;
}

template <typename Keep>
bool read_target(Pairs& pairs, const DefaultPortal& portal, Keep keep) {
    if (!pairs.next_is("TargetName")) return false;
    const auto name = pairs.take_value();
    if (!name) return false;
    SendTargetsRecord named{};
    base::set_field(named.targetName, name->substr(0, kLongestName));

    if (!pairs.next_is("TargetAddress")) {
        named.ipAddress = portal.address;
        named.portNumber = portal.port;
        trace_default(portal);
        keep(named);
        if (pairs.next().empty()) pairs.skip();
        return true;
    }
    while (pairs.next_is("TargetAddress")) {
        SendTargetsRecord record = named;
        if (!read_address(pairs, portal, record)) return false;
        TRACE(kDetails, "cvutil_ParseTextCommandPDU: dump parsed Send Target\n");
        trace::dump(kDetails, room_of(record));
        if (record.ipAddress.addressType != kNoIpAddress) keep(record);
    }
    return true;
}
}  // namespace

Status cvutil_ParseTextCommandPDU(base::Bytes text, const DefaultPortal& portal,
                                  std::span<SendTargetsRecord> records, u32& count) {
    count = 0;
    auto keep = [&](const SendTargetsRecord& record) {
        if (count < records.size())
            records[count] = record;
        else
            TRACE(kChecks, "SDSetSendTarget: buffer too small\n");
        ++count;
    };
    for (Pairs pairs(text); !pairs.at_end();)
        if (!read_target(pairs, portal, keep))
            return FAIL(ISCSI_FAILED, kErrors, "SDSetSendTarget: invalid PDU response\n");
    return count > records.size() ? ISCSI_BUFFER_TOO_SMALL : ISCSI_OK;
}

}  // namespace iscsi
