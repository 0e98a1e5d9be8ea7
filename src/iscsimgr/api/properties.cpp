// What a port is.
#include "iscsimgr/properties.h"

#include "iscsimgr/api/frame.h"
#include "iscsimgr/firmware/versions.h"
#include "iscsimgr/ground/record.h"
#include "iscsimgr/port/chip.h"
#include "iscsimgr/port/entries.h"
#include "iscsimgr/port/node.h"
#include "iscsimgr/port/portal.h"
#include "iscsimgr/port/product_data.h"

using namespace iscsi;

u32 SDGetHbaDevicePortalPropertyiSCSI(u32 handle, u16, HbaPortalProperty* record) {
    return call({__func__, kExitRc, {record}}, handle,
                [&](Slot& port) { return get_portal_property(port, *record); });
}

u32 SDGetHbaDeviceChipPropertyiSCSI(u32 handle, HbaChipProperty* chip) {
    if (!chip)
        return FAIL(ISCSI_INVALID_PARAMETER, kDetails,
                    "Enter/Exit: SDGetHbaDeviceChipPropertyiSCSI, null input parameter\n");
    return call({__func__, kExitRc}, handle, [&](Slot& port) { return get_chip_property(port, *chip); });
}

u32 SDGetHbaDeviceDriverPropertyiSCSI(u32 handle, HbaDriverProperty* driver) {
    if (!driver)
        return FAIL(ISCSI_INVALID_PARAMETER, kDetails,
                    "Enter/Exit: SDGetHbaDeviceDriverPropertyiSCSI - ERROR - Invalid NULL Input Parameter\n");
    if (!open_slot(handle)) return no_such_port("Enter/Exit: SDGetHbaDeviceDriverPropertyiSCSI", handle);
    return call({__func__, kExitRc}, handle, [&](Slot& port) { return get_driver_property(port, *driver); });
}

u32 SDGetHbaDeviceFirmwarePropertyiSCSI(u32 handle, HbaFirmwareProperty* firmware) {
    return call({__func__, kExitRc, {firmware}}, handle,
                [&](Slot& port) { return get_firmware_property(port, *firmware); });
}

u32 SDGetHbaDeviceNodePropertyiSCSI(u32 handle, HbaNodeProperty* node) {
    return call({__func__, kExitRc, {node}}, handle,
                [&](Slot& port) { return get_node_property(port, *node); });
}

u32 SDGetHbaFWStateProps(u32 handle, FWSTATEPROPS* props) {
    return call({__func__, kExitRc, {props}}, handle,
                [&](Slot& port) { return get_firmware_state(port, *props); });
}

u32 SDGetiSCSIMac(u32 handle, u8 mac[6]) {
    return call({"SDGetiSCSIMAC", kExit, {mac}}, handle,
                [&](Slot& port) { return get_iscsi_mac(port, mac); });
}

u32 SDGetNetworkMac(u32 handle, i32 number, u8 mac[6]) {
    return call({__func__, kExitRc, {mac}}, handle,
                [&](Slot& port) { return get_network_mac(port, number, mac); });
}

u32 SDGetChipType(u32 handle, u8 chipType[4]) {
    return call({__func__, kExitStatusRet, {chipType}}, handle,
                [&](Slot& port) { return get_chip_type(port, *reinterpret_cast<u8(*)[4]>(chipType)); });
}

u32 SDGetDDBEntryNum(u32 handle, u32* count) {
    return call({__func__, kExitRc, {count}}, handle,
                [&](Slot& port) { return count_entries(port, *count); });
}

u32 SDGetDiscPortalPropertyiSCSI(u32 handle, u16, i32 targetIndex, u32, DiscPortalProperty* portal) {
    return call({__func__, kExitRc, {portal}}, handle,
                [&](Slot& port) { return get_discovered_portal(port, targetIndex, *portal); });
}

u32 SDGetDiscNodePropertyiSCSI(u32 handle, u16, i32 targetIndex, u32, DiscNodeProperty* node) {
    return call({__func__, kExitRc, {node}}, handle,
                [&](Slot& port) { return get_discovered_node(port, targetIndex, *node); });
}

u32 SDGetVPDInfo(u32 handle, VpdInfoLegacy* record) {
    if (!record) return FAIL(ISCSI_INVALID_PARAMETER, kChecks, "SDGetVPDInfo: Null parameter\n");
    if (record->signature != ISCSI_VPD_SIGNATURE)
        return FAIL(ISCSI_FAILED, kChecks, "SDGetVPDInfo: Not OXA VendorID\n");
    const Models models = {is_first_generation, ISCSI_FAILED,
                           "*** SDGetVPDInfo: Wrong API for R7V Series Adapters\n"};
    return call({__func__, kExit, {}, models}, handle,
                [&](Slot& port) { return get_legacy_vpd(port, *record); });
}

u32 SDGetVPDInfoV2Raw(u32 handle, u8 rawVpd[1024]) {
    const Models models = {is_converged, ISCSI_FAILED,
                           "SDGetVPDInfoV2Raw: Wrong API for CV7xxx Series Adapters\n"};
    return call({__func__, kExit, {rawVpd}, models}, handle, [&](Slot& port) {
        RawVpd vpd;
        const Status status = get_raw_vpd(port, vpd);
        if (status == ISCSI_OK) std::ranges::copy(vpd, rawVpd);
        return status;
    });
}

u32 SDGetVPDInfoV2(u32 handle, _cvfu_vpd_info* record) {
    const Models models = {is_converged, ISCSI_FAILED,
                           "SDGetVPDInfoV2: Wrong API for CV7xxx Series Adapters\n"};
    return call({__func__, kExit, {}, models}, handle, [&](Slot& port) {
        if (!record)
            return FAIL(ISCSI_INVALID_PARAMETER, kWarnings, "SDGetVPDInfoV2: Null VPD Input Buffer\n");
        return get_vpd_list(port, *record);
    });
}

u32 SDGetFlashSerialNum_V2(u32 handle, u32 serialSize, char* serial) {
    const Models models = {is_converged, ISCSI_WRONG_MODEL,
                           "SDGetFlashSerialNum_V2: Wrong API for CV7xxx Series Adapters\n"};
    return call({__func__, kExit, {serial}, models}, handle, [&](Slot& port) {
        give_text(serial, serialSize, get_flash_serial_number(port));
        return ISCSI_OK;
    });
}

u32 SDGetFlashImageVerV2(u32 handle, char packageVersion[9]) {
    const Models models = {is_converged, ISCSI_FAILED,
                           "SDGetFlashImageVerV2: Wrong API for CV7xxx Series Adapters\n"};
    return call({__func__, kExit, {packageVersion}, models}, handle, [&](Slot& port) {
        give_text(packageVersion, 9, get_package_version(port));
        return ISCSI_OK;
    });
}

const char* SDGetVPDFieldDescripton(const char* keyword) {
    return describe_keyword(keyword ? std::string_view(keyword, strnlen(keyword, 2)) : "");
}
