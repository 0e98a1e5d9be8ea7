#include "iscsimgr/port/product_data.h"

#include <cstdio>

#include "iscsimgr/ground/trace.h"
#include "iscsimgr/route/flash_regions.h"
#include "iscsimgr/route/nvram.h"

namespace iscsi {

namespace {
RawVpd raw_or_empty(Slot& port) {
    RawVpd vpd{};
    get_raw_vpd(port, vpd);
    return vpd;
}
}  // namespace

Status get_legacy_vpd(const Slot& port, VpdInfoLegacy& record) {
    const MailboxReply reply = read_nvram(port, nvram_places(port.hbaModel).vpd, record.data);
    if (reply.sent) std::printf("SDM: Get VPD Info mbx failed! statusRet: %x \n", reply.sent);
    return status_of(reply, {"Error: SDGetVPDInfo, set passthru failed, statusRet = %#x\n",
                             "Error: SDGetVPDInfo, get passthru failed, failureCode = %#x\n"});
}

Status get_raw_vpd(Slot& port, RawVpd& vpd) {
    if (Status status = read_from_region(port, kRegionAdapterVpd, 0, vpd))
        return FAIL(status, kErrors, "Error Reading VPD_V2 in Flash, status=0x%x\n", status);
    return ISCSI_OK;
}

Status get_vpd_list(Slot& port, _cvfu_vpd_info& list) { return list_vpd(raw_or_empty(port), list); }

std::string get_flash_serial_number(Slot& port) {
    const auto serial = GetVpdFieldFromBuf(raw_or_empty(port), "SN");
    if (!serial) TRACE(kErrors, "Error retrieving SN from VPD, status=0x%x\n", ISCSI_FAILED);
    return serial.value_or("");
}

std::string get_package_version(Slot& port) {
    const RawVpd vpd = raw_or_empty(port);
    const std::string version = flash_package_version(vpd);
    TRACE(kDetails, "** Retrieved FLASH Package Version=%s   **\n", version.c_str());
    if (trace::wanted(kDetails)) {
        _cvfu_vpd_info traced;
        list_vpd(vpd, traced);
    }
    return version;
}

}  // namespace iscsi
