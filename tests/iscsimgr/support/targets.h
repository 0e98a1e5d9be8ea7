// The targets of the default machine, as a host program names them.
#pragma once
#include "tests/iscsimgr/support/host.h"

constexpr IscsiIpAddress kPortal = {{198, 51, 100, 200}, ISCSI_IPV4, {}},
                         kPortal6 = {
                             {0x20, 0x01, 0x0D, 0xB8, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 7}, ISCSI_IPV6, {}};
constexpr const char *kArray1 = "iqn.2009-05.example.simstor:array1",
                     *kArray2 = "iqn.2009-05.example.simstor:array2", *kUser = "simuser",
                     *kSecret = "simsecret0001";

inline void add_ipv6_portal(Machine& machine) {
    machine.add("portal", "portal6",
                {{"address", "2001:db8::7"}, {"port", "3260"}, {"tag", "6"}, {"targets", "array1"}});
}

inline ChapTableEntry chap(std::string_view name, std::string_view secret) {
    ChapTableEntry entry{};
    base::set_field(entry.name, name);
    base::store_text(entry.secret, 0, secret);
    entry.secretLength = static_cast<u8>(secret.size());
    return entry;
}

inline IscsiDdbEntry new_entry(u32 handle, const char* name, const IscsiIpAddress& portal = kPortal) {
    IscsiDdbEntry entry{};
    EXPECT_EQ(SDGetDefaultDDBEntry(handle, &entry, portal.addressType), ISCSI_OK);
    base::set_field(entry.iscsiName, name);
    entry.targetAddress = portal;
    entry.ddbState = ISCSI_ENTRY_LOG_IN;
    return entry;
}

inline u32 state_of(u32 handle, u32 id) {
    IscsiDdbEntry entry{};
    EXPECT_EQ(SDGetDDBEntry(handle, &entry, id), ISCSI_OK);
    return entry.ddbState;
}

inline u32 store(u32 handle, const IscsiDdbEntry& entry, u32 id) { return SDSetDDBEntry(handle, &entry, id); }
inline u32 store(u32 handle, const ChapTableEntry& entry, u32 index) {
    return SDSetCHAPTableEntry(handle, &entry, index);
}
