#include "iscsimgr/settings/addresses.h"

#include "base/patience.h"
#include "iscsimgr/ground/trace.h"
#include "iscsimgr/port/address_block.h"
#include "iscsimgr/route/flash_regions.h"
#include "iscsimgr/route/nvram.h"
#include "iscsimgr/route/tdr_library.h"

namespace iscsi {

namespace {
Status cvutil_GetInitFWFlashForTDRAPI(Slot& port, InitBlock& block) {
    constexpr u32 kSecondPort = 0x8000;
    if (!port.converged()) return ISCSI_WRONG_MODEL;
    learn_port_number(port);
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

// An erased block is neither shown, for the record can be written back, nor changed in part.
Status check_not_erased(const InitBlock& block, const char* caller) {
    if (!is_erased(block)) return ISCSI_OK;
    return FAIL(ISCSI_INVALID_INIT_DATA, kErrors,
                "%s: the stored settings are erased. SDSetInitFW and SDSetFWDefaults store new ones.\n",
                caller);
}

template <typename Show>
Status show_stored_block(Slot& port, const char* caller, Show show) {
    InitBlock block;
    if (Status status = read_shown_block(port, block, caller)) return status;
    if (Status status = check_not_erased(block, caller)) return status;
    show(block);
    return ISCSI_OK;
}

Status read_block_to_change(const Slot& port, InitBlock& block, const char* caller) {
    if (Status status = read_stored_block(port, block))
        return FAIL(status, kErrors, "%s: get passthru failed, ret = %x.\n", caller, status);
    return check_not_erased(block, caller);
}

Status replace_stored_block(const Slot& port, const InitBlock& old, const InitBlock& fresh) {
    return replace(item_place(port, PASSTHRU_INIT_FW_FLASH, 0, kCommitsWrite), old, fresh);
}

// Puts the record into a block, and says whether that differs from the one that was read.
template <typename Record>
bool changes(const Slot& port, const Record& record, const InitBlock& old, InitBlock& block,
             const char* caller) {
    to_block(port, record, block);
    if (block == old) TRACE(kChecks, "%s: not changes, don't save.\n", caller);
    return block != old;
}

Status set_running_acb(const Slot& port, const AddressControlBlock& record) {
    InitBlock old;
    if (Status status = read_running_acb(port, old))
        return FAIL(status, kErrors, "SDSetACB: ioctl or tdrapi call failed, ret = %x.\n", status);
    InitBlock block = old;
    if (!changes(port, record, old, block, "SDSetACB")) return ISCSI_OK;
    const Status status = ask(port, {EXT_CC_SET_DATA, EXT_SC_SET_ACB, block}, tdr::SetACB, 0u, block.data());
    if (status == ISCSI_OK) return status;
    InitBlock running;  // the firmware may have taken it all the same
    if (when_ready([&] { return read_running_acb(port, running); }) == ISCSI_OK &&
        has_taken(running, old, block))
        return ISCSI_OK;
    return FAIL(status, kErrors, "SDSetACB: ioctl failed, retval = %x.\n", status);
}
}  // namespace

Status get_running_settings(Slot& port, InitFwControlBlock& record) {
    constexpr const char* kUnread = "Error: %s, get data passthru failed\n";
    InitBlock block{};
    if (Status status = read_record(port, PASSTHRU_INIT_FW_RAM, tdr::GetRamInitFW, block))
        return FAIL(status, kErrors, kUnread, port.isTDRAPIMode ? "TDRGetRamInitFW" : "SDGetInitFW");
    to_record(port, block, record);

    // Without the stored boot options the record would erase them, once it is written back. A library without
    // flash writes nothing back.
    InitBlock stored{};
    const bool has_flash = !port.isTDRAPIMode || !tdr::is_masked(tdr::kFlash);
    if (Status status = !port.converged() ? read_stored_block(port, stored)
                        : has_flash       ? read_shown_block(port, stored, "SDGetInitFWFlash")
                                          : ISCSI_OK)
        return FAIL(status, kErrors, kUnread, "SDGetInitFW");
    record.settings.v4Word12 = with_boot_options(record.settings.v4Word12, stored);
    return ISCSI_OK;
}

Status get_stored_settings(Slot& port, InitFwControlBlock& record) {
    return show_stored_block(port, "SDGetInitFWFlash",
                             [&](const InitBlock& block) { to_record(port, block, record); });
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
    InitBlock old;
    if (Status status = read_stored_block(port, old, port.converged() ? kWholeWrite : 0))
        return FAIL(status, kErrors, "SDSetInitFW: get passthru failed, ret = %x.\n", status);
    InitBlock block = is_erased(old) ? InitBlock{} : old;
    return changes(port, record, old, block, "SDSetInitFW") ? replace_stored_block(port, old, block)
                                                            : ISCSI_OK;
}

Status set_acb(Slot& port, AddressControlBlock& record, u32 copies) {
    if (Status status = check_address(port, record))
        return FAIL(status, kChecks, "SDSetACB: invalid ip address.\n");
    learn_address_block(port);  // a busy port takes the record all the same
    InitBlock old;
    if (copies & ISCSI_ACB_STORED)
        if (Status status = read_block_to_change(port, old, "SDSetACB")) return status;
    if (copies & ISCSI_ACB_RUNNING)
        if (Status status = set_running_acb(port, record)) return status;
    if (!(copies & ISCSI_ACB_STORED)) return ISCSI_OK;
    InitBlock block = old;
    return changes(port, record, old, block, "SDSetACB") ? replace_stored_block(port, old, block) : ISCSI_OK;
}

Status disable_acb(const Slot& port) {
    if (!has_address_block(port.hbaModel))
        return FAIL(ISCSI_INCOMPATIBLE, kChecks, "SDDisableACB: 7610 model not allowed.\n");
    return ask(port, {EXT_CC_DISABLE_ACB}, tdr::DisableACB, 0u);
}

Status get_boot_dhcp(Slot& port, BootcodeDhcpSettings& record) {
    return show_stored_block(port, "SDGetBootcodeDhcp",
                             [&](const InitBlock& block) { to_record(block, record); });
}

Status set_boot_dhcp(const Slot& port, BootcodeDhcpSettings& record) {
    if (!has_address_block(port.hbaModel))
        return FAIL(ISCSI_NOT_SUPPORTED, kChecks, "SDSetBootcodeDhcp: 7610 model not allowed.\n");
    InitBlock old;
    if (Status status = read_block_to_change(port, old, "SDSetBootcodeDhcp")) return status;
    InitBlock block = old;
    to_block(record, block);
    return replace_stored_block(port, old, block);
}

Status restore_defaults_without_acb(Slot& port, u32 blocks, u32 fields) {
    TRACE(kDetails, "SDRestoreDefaults(): blockMask = %#x, IFCBMask = %#x\n", blocks, fields);
    if (Status status = learn_address_block(port)) return status;
    if (port.acbNotSupported == ISCSI_OK) {
        InitFwControlBlock running{};
        get_running_settings(port, running);
        return FAIL(ISCSI_WRONG_FIRMWARE, kChecks,
                    "SDRestoreDefaults(): FW version not supported. Version = %d\n", running.ifwByte0);
    }
    u32 request[8] = {blocks, fields};
    return OSD_ioctl(port, {INT_CC_RESTORE_DEFAULTS, 0, room_of(request)}).status;
}

Status restore_defaults_with_acb(Slot& port, u32 blocks, u32 fields1, u32 fields2) {
    TRACE(kDetails, "SDRestoreDefaults(): blockMask = %#x, IFCBMask1 = %#x, IFCBMask2 = %#x\n", blocks,
          fields1, fields2);
    if (Status status = learn_address_block(port)) return status;
    if (port.acbNotSupported != ISCSI_OK)
        return FAIL(ISCSI_WRONG_FIRMWARE, kChecks, "SDRestoreDefaultsV2(): ACB not supported. reason = %d\n",
                    *port.acbNotSupported);
    u32 request[8] = {blocks, fields1, fields2};
    return ask(port, {INT_CC_RESTORE_DEFAULTS, 0, room_of(request)}, tdr::RestoreFactorDefaults, request);
}

}  // namespace iscsi
