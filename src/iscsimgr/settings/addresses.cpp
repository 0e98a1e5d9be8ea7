#include "iscsimgr/settings/addresses.h"

#include "iscsimgr/ground/trace.h"
#include "iscsimgr/port/address_block.h"
#include "iscsimgr/route/flash_regions.h"

namespace iscsi {

namespace {
Status cvutil_GetInitFWFlashForTDRAPI(Slot& port, InitBlock& block) {
    constexpr u32 kSecondPort = 0x8000;
    if (!port.converged()) return ISCSI_WRONG_MODEL;
    if (port.physicalPortNum < 0) return ISCSI_INVALID_PARAMETER;
    if (Status status =
            read_from_region(port, kRegionIscsiInitBlock, port.physicalPortNum ? kSecondPort : 0, block))
        return FAIL(status, kErrors, "Error Reading SDGetInitFWFlash() Flash initFW, status=0x%x\n", status);
    return ISCSI_OK;
}

// For the calls that show the stored block; the low-level library gives it to them as raw flash only.
Status read_shown_block(Slot& port, InitBlock& block, const char* caller) {
    return by_route(
        port,
        [&] {
            const Status status = read_stored_block(port, block);
            if (status) TRACE(kErrors, "%s: get passthru failed.\n", caller);
            return status;
        },
        [&] {
            const Status status = cvutil_GetInitFWFlashForTDRAPI(port, block);
            if (status)
                TRACE(
                    kErrors,
                    "Error Reading SDGetInitFWFlash() Flash initFW via TDRAPI raw flash failed status=0x%x\n",
                    status);
            return status;
        });
}

Status write_stored_block(const Slot& port, const InitBlock& block) {
    return write_item(port, PASSTHRU_INIT_FW_FLASH, block, 0, kCommitsWrite);
}

// Puts the record into a block that was read, and says whether that has changed it.
template <typename Record>
bool changes(const Slot& port, const Record& record, InitBlock& block, const char* caller) {
    const InitBlock before = block;
    to_block(port, record, block);
    if (block == before) TRACE(kChecks, "%s: not changes, don't save.\n", caller);
    return block != before;
}

template <typename Record>
Status store(const Slot& port, const Record& record, u32 read_options, const char* caller) {
    InitBlock block;
    if (Status status = read_stored_block(port, block, read_options))
        return FAIL(status, kErrors, "%s: get passthru failed, ret = %x.\n", caller, status);
    return changes(port, record, block, caller) ? write_stored_block(port, block) : ISCSI_OK;
}

Status set_running_acb(const Slot& port, const AddressControlBlock& record) {
    InitBlock block;
    if (Status status = read_running_acb(port, block))
        return FAIL(status, kErrors, "SDSetACB: ioctl or tdrapi call failed, ret = %x.\n", status);
    if (!changes(port, record, block, "SDSetACB")) return ISCSI_OK;
    if (Status status = ask(port, {EXT_CC_SET_DATA, EXT_SC_SET_ACB, block}, tdr::SetACB, 0u, block.data()))
        return FAIL(status, kErrors, "SDSetACB: ioctl failed, retval = %x.\n", status);
    return ISCSI_OK;
}
}  // namespace

Status get_running_settings(Slot& port, InitFwControlBlock& record) {
    constexpr const char* kUnread = "Error: %s, get data passthru failed\n";
    InitBlock block{};
    if (Status status = read_record(port, PASSTHRU_INIT_FW_RAM, tdr::GetRamInitFW, block))
        return FAIL(status, kErrors, kUnread, port.isTDRAPIMode ? "TDRGetRamInitFW" : "SDGetInitFW");
    to_record(port, block, record);

    // Without the stored boot options the record would erase them, once it is written back.
    InitBlock stored{};
    if (Status status = port.converged() ? read_shown_block(port, stored, "SDGetInitFWFlash")
                                         : read_stored_block(port, stored))
        return FAIL(status, kErrors, kUnread, "SDGetInitFW");
    record.settings.v4Word12 = with_boot_options(record.settings.v4Word12, stored);
    return ISCSI_OK;
}

Status get_stored_settings(Slot& port, InitFwControlBlock& record) {
    InitBlock block;
    const Status status = read_shown_block(port, block, "SDGetInitFWFlash");
    if (status == ISCSI_OK) to_record(port, block, record);
    return status;
}

Status get_default_settings(const Slot& port, InitFwControlBlock& record) {
    ExtInitFwRecord defaults{};
    const Request request = {.code = EXT_CC_GET_DATA,
                             .sub_code = EXT_SC_GET_INIT_FW_DEFAULTS,
                             .out = room_of(defaults),
                             .least = offsetof(ExtInitFwRecord, reserved572)};
    const Status status = OSD_ioctl(port, request).status;
    if (status == ISCSI_OK) cvutil_InitFwExtToSdm(defaults, record);
    return status;
}

Status store_settings(const Slot& port, InitFwControlBlock& record) {
    if (Status status = check_address(port, record))
        return FAIL(status, kChecks, "SDSetInitFW: invalid ip address.\n");
    return store(port, record, port.converged() ? kWholeWrite : 0, "SDSetInitFW");
}

Status set_acb(const Slot& port, AddressControlBlock& record, u32 copies) {
    if (Status status = check_address(port, record))
        return FAIL(status, kChecks, "SDSetACB: invalid ip address.\n");
    if (copies & ISCSI_ACB_RUNNING)
        if (Status status = set_running_acb(port, record)) return status;
    return copies & ISCSI_ACB_STORED ? store(port, record, 0, "SDSetACB") : ISCSI_OK;
}

Status disable_acb(const Slot& port) {
    if (!has_address_block(port.hbaModel))
        return FAIL(ISCSI_INCOMPATIBLE, kChecks, "SDDisableACB: 7610 model not allowed.\n");
    return ask(port, {EXT_CC_DISABLE_ACB}, tdr::DisableACB, 0u);
}

Status get_boot_dhcp(Slot& port, BootcodeDhcpSettings& record) {
    InitBlock block;
    const Status status = read_shown_block(port, block, "SDGetBootcodeDhcp");
    if (status == ISCSI_OK) to_record(block, record);
    return status;
}

Status set_boot_dhcp(const Slot& port, BootcodeDhcpSettings& record) {
    if (!has_address_block(port.hbaModel))
        return FAIL(ISCSI_NOT_SUPPORTED, kChecks, "SDSetBootcodeDhcp: 7610 model not allowed.\n");
    InitBlock block;
    if (Status status = read_stored_block(port, block))
        return FAIL(status, kErrors, "SDSetBootcodeDhcp: get passthru failed, ret = %x.\n", status);
    to_block(record, block);
    return write_stored_block(port, block);
}

Status restore_defaults_without_acb(Slot& port, u32 blocks, u32 fields) {
    TRACE(kDetails, "SDRestoreDefaults(): blockMask = %#x, IFCBMask = %#x\n", blocks, fields);
    if (port.acbNotSupported == 0) {
        InitFwControlBlock running{};
        get_running_settings(port, running);
        return FAIL(ISCSI_WRONG_FIRMWARE, kChecks,
                    "SDRestoreDefaults(): FW version not supported. Version = %d\n", running.ifwByte0);
    }
    u32 request[8] = {blocks, fields};
    return OSD_ioctl(port, {INT_CC_RESTORE_DEFAULTS, 0, room_of(request)}).status;
}

Status restore_defaults_with_acb(const Slot& port, u32 blocks, u32 fields1, u32 fields2) {
    TRACE(kDetails, "SDRestoreDefaults(): blockMask = %#x, IFCBMask1 = %#x, IFCBMask2 = %#x\n", blocks,
          fields1, fields2);
    if (port.acbNotSupported)
        return FAIL(ISCSI_WRONG_FIRMWARE, kChecks, "SDRestoreDefaultsV2(): ACB not supported. reason = %d\n",
                    port.acbNotSupported);
    u32 request[8] = {blocks, fields1, fields2};
    return ask(port, {INT_CC_RESTORE_DEFAULTS, 0, room_of(request)}, tdr::RestoreFactorDefaults, request);
}

}  // namespace iscsi
