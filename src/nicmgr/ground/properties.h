// The keys of agent.properties, and its values by their types.
#pragma once
#include <vector>

#include "base/types.h"
#include "nicmgr/ground/property_file.h"

constexpr const char* kAdapterCountKey = "host.cna.ethernet.hba.count";
constexpr u32 kMostListed = 32;  // adapters, ports of one, addresses of one

std::string adapter_key(u32 adapter, std::string_view name);  // host.cna.ethernet.hba.N.name

// A port's place in the file.
struct Place {
    u32 adapter = 0, port = 0;
    std::string key(std::string_view name) const;     // host.cna.ethernet.hba.N.port.M.name
    std::string fc_key(std::string_view name) const;  // host.cna.fc.hba.N.port.M.name
};

// The value is cleared first. CNA_STATUS_FILE_ACCESS when the file did not open, CNA_STATUS_NO_PROPERTY
// without the key or for an address of the wrong length. Numbers may be hexadecimal or octal as in C.
CNA_STATUS cnaDemoGet(const PropertyFile& file, const std::string& key, u32& value);
CNA_STATUS cnaDemoGet(const PropertyFile& file, const std::string& key, u64& value);
CNA_STATUS cnaDemoGet(const PropertyFile& file, const std::string& key, CNA_BOOLEAN& value);
CNA_STATUS cnaDemoGet(const PropertyFile& file, const std::string& key, CNA_MACADDR& value);
CNA_STATUS cnaDemoGet(const PropertyFile& file, const std::string& key, CNA_WWN& value);
CNA_STATUS cnaDemoGet(const PropertyFile& file, const std::string& key, CNA_IPADDR& value);
CNA_STATUS cnaDemoGetINT32(const PropertyFile& file, const std::string& key, i32& value);
// CNA_STATUS_BUFFER_TOO_SMALL when it had to be cut.
CNA_STATUS cnaDemoGetString(const PropertyFile& file, const std::string& key, char* buffer, std::size_t size);
template <std::size_t N>
CNA_STATUS cnaDemoGet(const PropertyFile& file, const std::string& key, char (&field)[N]) {
    return cnaDemoGetString(file, key, field, N);
}
CNA_STATUS read_serial(const PropertyFile& file, Place place, std::string& serial);
// An alias that was never set is empty.
CNA_STATUS read_alias(const PropertyFile& file, const std::string& key, char* buffer, std::size_t size);

// Only keys that the file has: CNA_STATUS_NO_PROPERTY for any other.
CNA_STATUS cnaDemoSet(PropertyFile& file, const std::string& key, u64 value);
CNA_STATUS cnaDemoSet(PropertyFile& file, const std::string& key, const CNA_MACADDR& value);
CNA_STATUS cnaDemoSetINT32(PropertyFile& file, const std::string& key, i32 value);
CNA_STATUS cnaDemoSetWWN(PropertyFile& file, const std::string& key, const CNA_WWN& value);
CNA_STATUS cnaDemoSetIPADDR(PropertyFile& file, const std::string& key, const CNA_IPADDR& value);

// The ports of an adapter. Without a count, those of the first two that have a serial number.
u32 port_count(const PropertyFile& file, u32 adapter);
// The ports of all adapters that the file counts; without that count its status.
CNA_STATUS listed_ports(const PropertyFile& file, std::vector<Place>& places);

// Settings; the default when the file or the key is missing.
u32 getPropertyUINT32(const PropertyFile& file, const std::string& key, u32 default_value);
bool getPropertyBOOLEAN(const PropertyFile& file, const std::string& key, bool default_value);
std::string getPropertyString(const PropertyFile& file, const std::string& key,
                              const std::string& default_value);
