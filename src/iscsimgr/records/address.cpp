#include "iscsimgr/records/address.h"

#include "base/bytes.h"

namespace iscsi {

u32 cvutil_getPackedLongIPAddress(const IscsiIpAddress& ipv4) { return base::load_be32(ipv4.address, 0); }

Status cvutil_IsIPv4AddressValid(const IscsiIpAddress& port, const IscsiIpAddress& mask,
                                 const IscsiIpAddress& candidate, bool check_subnet) {
    const u32 address = cvutil_getPackedLongIPAddress(candidate);
    if (address == 0 || std::count(candidate.address, candidate.address + 4, 255))
        return ISCSI_INVALID_PARAMETER;
    if (!check_subnet) return ISCSI_OK;

    const u32 hosts = ~cvutil_getPackedLongIPAddress(mask), host = address & hosts;
    const bool same_network = (cvutil_getPackedLongIPAddress(port) ^ address) <= hosts;
    return same_network && host != 0 && host != hosts ? ISCSI_OK : ISCSI_INVALID_PARAMETER;
}

const char* cvutil_PortIPAddrString(u32 state) {
    constexpr const char* kTexts[] = {"Unconfigured Address", "Invalid Address",    "Acquiring Address",
                                      "Tentative Address",    "Deprecated Address", "Valid Address",
                                      "Disabling Address"};
    return state < std::size(kTexts) ? kTexts[state] : nullptr;
}

}  // namespace iscsi
