// Addresses, boot settings and the adapter's parameters.
#include "iscsimgr/settings.h"

#include "iscsimgr/api/frame.h"
#include "iscsimgr/ground/record.h"
#include "iscsimgr/port/address_block.h"
#include "iscsimgr/settings/adapter.h"
#include "iscsimgr/settings/addresses.h"
#include "iscsimgr/settings/boot.h"

using namespace iscsi;

namespace {
bool has_link_settings(u32 model) { return model == ISCSI_MODEL_7620 || model == ISCSI_MODEL_7630; }
}  // namespace

u32 SDGetInitFW(u32 handle, InitFwControlBlock* record) {
    return call({__func__, kExit, {record}}, handle,
                [&](Slot& port) { return get_running_settings(port, *record); });
}

u32 SDGetInitFWFlash(u32 handle, InitFwControlBlock* record) {
    return call({__func__, kExit, {record}}, handle,
                [&](Slot& port) { return get_stored_settings(port, *record); });
}

u32 SDSetInitFW(u32 handle, InitFwControlBlock* record) {
    return change({__func__}, handle, [&](Slot& port) {
        if (!record)
            return FAIL(ISCSI_INVALID_REQUEST, kChecks, "SDSetInitFW: invalid parameter, null pFw.\n");
        return store_settings(port, *record);
    });
}

u32 SDGetFWDefaults(u32 handle, InitFwControlBlock* record) {
    return call({__func__, kExitCommaRet, {record}}, handle,
                [&](Slot& port) { return get_default_settings(port, *record); });
}

u32 SDSetFWDefaults(u32 handle, InitFwControlBlock* record) {
    return change({__func__, kExitRet, {record}}, handle, [&](Slot& port) {
        const Status status = get_default_settings(port, *record);
        return status ? status : store_settings(port, *record);
    });
}

u32 SDGetDefaultiSCSIName(u32 handle, char name[224]) {
    return call({__func__, kExitStatusRet, {name}}, handle, [&](Slot& port) {
        InitFwControlBlock defaults{};
        const Status status = get_default_settings(port, defaults);
        give_text(name, 224, defaults.iscsiName);
        return status;
    });
}

u32 SDGetACB(u32 handle, AddressControlBlock* record) {
    return call({__func__, kExit, {record}}, handle, [&](Slot& port) { return get_acb(port, *record); });
}

u32 SDSetACB(u32 handle, AddressControlBlock* record, u32 copies) {
    return change({__func__, kExitRet}, handle, [&](Slot& port) {
        if (!has_address_block(port.hbaModel))
            return FAIL(ISCSI_INCOMPATIBLE, kChecks, "SDSetACB: 7610 model not allowed.\n");
        if (!record)
            return FAIL(ISCSI_INVALID_REQUEST, kChecks, "SDSetACB: invalid parameter, pACB = null.\n");
        return set_acb(port, *record, copies);
    });
}

u32 SDDisableACB(u32 handle) { return act({__func__, kExitRet}, handle, disable_acb); }

u32 SDGetACBNotSupported(u32 handle, u32* reason) {
    return call({__func__, kExit, {reason}}, handle, [&](Slot& port) {
        const Status status = learn_address_block(port);
        *reason = port.acbNotSupported.value_or(status);
        return status;
    });
}

u32 SDRestoreDefaults(u32 handle, u32 blockMask, u32 IFCBMask) {
    return change({__func__, kExitRet}, handle,
                  [&](Slot& port) { return restore_defaults_without_acb(port, blockMask, IFCBMask); });
}

u32 SDRestoreDefaultsV2(u32 handle, u32 blockMask, u32 IFCBMask1, u32 IFCBMask2) {
    return change({__func__, kExitRet}, handle, [&](Slot& port) {
        return restore_defaults_with_acb(port, blockMask, IFCBMask1, IFCBMask2);
    });
}

u32 SDGetHBALevelParams(u32 handle, HbaLevelParams* params) {
    return call({__func__, kExitStatusRet, {params}}, handle,
                [&](Slot& port) { return get_adapter_parameters(port, *params); });
}

u32 SDSetHBALevelParams(u32 handle, const HbaLevelParams* params) {
    return change({__func__, kExitRet, {params}, {is_first_generation}}, handle,
                  [&](Slot& port) { return set_adapter_parameters(port, *params); });
}

u32 SDSetTCPMaxWindowSize(u32 handle, u16 windowSize) {
    return change({__func__, kExitRet, {}, {is_first_generation}}, handle,
                  [&](Slot& port) { return set_window_size(port, windowSize); });
}

u32 SDSetHBAAlias(u32 handle, const char* alias) {
    return change({__func__, kExitRet, {alias}}, handle, [&](Slot& port) {
        return set_alias(port, {alias, strnlen(alias, sizeof HbaLevelParams::alias)});
    });
}

u32 SDGetAutoNegFlowCntlLinkSpd(u32 handle, u16* linkSettings) {
    return call({__func__, kExitStatusRet, {linkSettings}, {has_link_settings}}, handle,
                [&](Slot& port) { return get_link_settings(port, *linkSettings); });
}

u32 SDSetAutoNegFlowCntlLinkSpd(u32 handle, u16 linkSettings) {
    return change({__func__, kExitRet, {}, {has_link_settings}}, handle,
                  [&](Slot& port) { return set_link_settings(port, linkSettings); });
}

u32 SDGetBootcodeInfo(u32 handle, BootcodeInfo* info) {
    return call({__func__, kExitStatusRet, {info}}, handle,
                [&](Slot& port) { return get_boot_info(port, *info); });
}

u32 SDSetBootcodeInfo(u32 handle, const BootcodeInfo* info) {
    return change({__func__, kExitRet, {info}}, handle,
                  [&](Slot& port) { return set_boot_info(port, *info); });
}

u32 SDGetBIOSInfo(u32 handle, BootcodeInfo* info) {
    if (info) *info = {};
    return SDGetBootcodeInfo(handle, info);
}
u32 SDSetBIOSInfo(u32 handle, const BootcodeInfo* info) { return SDSetBootcodeInfo(handle, info); }

u32 SDGetBootcodeDhcp(u32 handle, BootcodeDhcpSettings* dhcp) {
    return call({__func__, kExit, {dhcp}}, handle, [&](Slot& port) { return get_boot_dhcp(port, *dhcp); });
}

u32 SDSetBootcodeDhcp(u32 handle, BootcodeDhcpSettings* dhcp) {
    return change({__func__, kExitRet, {dhcp}}, handle,
                  [&](Slot& port) { return set_boot_dhcp(port, *dhcp); });
}
