// The address records of the interface, for use inside: comparisons, and texts that need no buffer.
#pragma once
#include <string>

#include "base/bytes.h"
#include "nicmgr/conversions.h"

inline bool operator==(const CNA_MACADDR& a, const CNA_MACADDR& b) { return cnaMAC_CMP(a, b) == 0; }
inline bool operator==(const CNA_WWN& a, const CNA_WWN& b) { return cnaWWN_CMP(a, b) == 0; }
inline bool is_set(const CNA_MACADDR& address) { return address != CNA_MACADDR{}; }

// An address record from the bytes at an offset.
template <typename Address>
Address address_at(base::Bytes bytes, u64 offset = 0) {
    Address address{};
    if (!base::holds(bytes, offset, sizeof address.Data)) throw base::OutOfView();
    std::memcpy(address.Data, bytes.data() + offset, sizeof address.Data);
    return address;
}

std::string colon_text(base::Bytes bytes);  // "b4:c0:4a"
template <typename Address>
std::string text_of(const Address& address) {
    return colon_text(address.Data);
}
std::string text_of(const CNA_IPADDR& address);
std::string property_text(const CNA_MACADDR& address);  // "b4c04a070000"
std::string property_text(const CNA_WWN& wwn);          // "21-00-B4-C0-4A-07-00-02"
