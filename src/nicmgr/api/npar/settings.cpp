// Changes to the partitions' settings in flash: read, change and write under one hold of the mutex.
#include <cstdio>

#include "base/flash_regions.h"
#include "base/outside/cvcnic.h"
#include "base/soundness.h"
#include "nicmgr/api/flash/steps.h"
#include "nicmgr/backend/npar_call.h"
#include "nicmgr/chip/npar_flash.h"
#include "nicmgr/chip/regions.h"
#include "nicmgr/flash.h"
#include "nicmgr/npar.h"

namespace {
constexpr u32 kActiveSize = 0x10000, kDefaultSize = 0x1000;
using Blocks = std::vector<CNA_NPAR_ROM_SETTINGS_T>;

constexpr u32 kConfigured = 0x80000000;
constexpr struct {
    u32 change, cap_mask, orvell_cap_mask;
} kPersonalities[] = {
    {CNA_NPAR_ENABLE, 0x02, 0x02},
    {CNA_NPAR_DISABLE, 0, 0},
    {CNA_NPAR_PERSONALITY_NONE, 0, 0},
    {CNA_NPAR_PERSONALITY_NIC, 0x02, 0x02},
    {CNA_NPAR_PERSONALITY_ISCSI, 0x04, 0x20},
    {CNA_NPAR_PERSONALITY_FCOE, 0x08, 0x08},
};

base::MutableBytes bytes_of(CNA_NPAR_ROM_SETTINGS_T& block) {
    return {reinterpret_cast<u8*>(&block), sizeof block};
}

// False for a function that has no settings to change.
bool change_personality(Blocks& blocks, u32 change, u32 function, bool orvell, bool r7v) {
    constexpr u32 kEnabling = CNA_NPAR_ENABLE >> 16, kPersonality = CNA_NPAR_PERSONALITY_NONE >> 16;
    const u32 operation = change >> 16;
    if (operation != kEnabling && operation != kPersonality) return true;

    // On these two, a function is one of a pair, one for each port; the first pair is always a NIC.
    const bool paired = orvell || r7v;
    const u32 number = paired && operation == kEnabling ? (orvell ? 6 : 2) + function % 2 : function;
    CNA_NPAR_ROM_SETTINGS_T& block = blocks[number];
    if (!base::is_partition(bytes_of(block))) return false;
    for (const auto& row : kPersonalities) {
        if (row.change != change || (paired && number < 2)) continue;
        block.min_bw = 0;
        block.max_bw = 100;
        block.cap_mask = kConfigured | (orvell ? row.orvell_cap_mask : row.cap_mask);
    }
    for (CNA_NPAR_ROM_SETTINGS_T& each : blocks)  // older programs leave wrong ones
        if (base::is_partition(bytes_of(each))) nic::UpdateFunctionChecksum(bytes_of(each));
    return true;
}

CNA_STATUS change_in_region(const char* device, u32 change, u32 function, u32 region, u32 size) {
    constexpr const char* kCall = "cnaNparEnableOrChangePersonality";
    const WriteLock lock;
    if (!lock) return CNA_STATUS_MUTEX;
    Blocks blocks(size / nic::kNparBlockSize);
    u8* const bytes = reinterpret_cast<u8*>(blocks.data());
    CNA_BOOLEAN orvell = CNA_FALSE, r7v = CNA_FALSE;
    OpenPort port;
    if (CNA_STATUS status = STEP(kCall, cnaOpenPortByIfName, device, &port.handle)) return status;
    if (CNA_STATUS status = STEP(kCall, cnaGetIsOrvellPort, port.handle, &orvell)) return status;
    if (CNA_STATUS status = STEP(kCall, cnaGetIsR7VPort, port.handle, &r7v)) return status;
    if (CNA_STATUS status = STEP(kCall, cnaSDGetOptionRomRegion, port.handle, region, size, bytes))
        return status;
    if (nic::check_sound(region, {bytes, size}) || !change_personality(blocks, change, function, orvell, r7v))
        return CNA_STATUS_FLASH_DATA;
    return STEP(kCall, cnaSDSetOptionRomRegion, port.handle, region, size, bytes);
}

bool is_empty(const CNA_NPAR_FUNC_CFG_T& row) { return row.min_bw == 0 && row.max_bw == 0; }

// What the driver runs. Only the adapter's management function tells it.
CNA_STATUS read_functions(const char* device, CNA_NPAR_PCI_CFG_T& functions) {
    CNA_STATUS status = cnaNparGetPCIFunctionConfig(device, &functions);
    if (status != CNA_STATUS_OUT_OF_RANGE) return status;
    std::string serial;
    status = get_npar_serial(device, serial);
    return status ? status : cnaNparGetPCIFunctionConfigBySerialID(serial.c_str(), &functions);
}

CNA_STATUS save_bandwidths(const char* device, const CNA_NPAR_CFG_T& data) {
    const WriteLock lock;
    if (!lock) return CNA_STATUS_MUTEX;
    auto step = [&](const char* name, CV_STATUS status) {
        if (status) LOG_ERROR("cnaSaveNparSettings: %s(%s) failed with CV_STATUS: %u", name, device, status);
        return cnaNParCVStatusToCNAStatus(status);
    };
    Blocks blocks(kActiveSize / nic::kNparBlockSize);
    if (CNA_STATUS status = step("cv_r7v_read_active_npar_region",
                                 nic::cv_r7v_read_active_npar_region(device, kActiveSize, blocks.data())))
        return status;
    if (nic::check_sound(kRegionActivePartitions, {reinterpret_cast<u8*>(blocks.data()), kActiveSize}))
        return CNA_STATUS_FLASH_DATA;
    std::optional<CNA_NPAR_PCI_CFG_T> running;
    for (u32 function = 0; function < CNA_NPAR_FUNCTIONS; ++function) {
        const CNA_NPAR_FUNC_CFG_T& row = data.np_cfg[function];
        if (!maps_function(data.npar_map, function)) continue;
        if (is_empty(row) && !running)
            if (CNA_STATUS status = read_functions(device, running.emplace())) return status;
        // One that waits for the next start has no bandwidths yet, and keeps those that are stored.
        if (is_empty(row) && running->func_cfg[function].func_type == 0) continue;
        CNA_NPAR_ROM_SETTINGS_T& block = blocks[function];
        if (!base::is_partition(bytes_of(block))) return CNA_STATUS_FLASH_DATA;
        block.min_bw = static_cast<u16>(row.min_bw);
        block.max_bw = static_cast<u16>(row.max_bw);
        std::printf("Saving in nicmgr k=%u,min,max=%d,%d\n", function, block.min_bw, block.max_bw);
    }
    return step("cv_r7v_write_active_npar_region",
                nic::cv_r7v_write_active_npar_region(device, kActiveSize, blocks.data()));
}
}  // namespace

CNA_STATUS cnaNparEnableOrChangePersonality(const char* device, CNA_UINT32 change, CNA_UINT32 function,
                                            CNA_UINT32 settings) {
    Profile profile(__func__);
    if (!device || function >= CNA_NPAR_FUNCTIONS || settings > CNA_NPAR_DEFAULT_SETTINGS)
        return profile.leave(CNA_STATUS_BAD_PARAMETER);
    return profile.leave(exported([&] {
        return settings == CNA_NPAR_ACTIVE_SETTINGS
                   ? change_in_region(device, change, function, kRegionActivePartitions, kActiveSize)
                   : change_in_region(device, change, function, kRegionDefaultPartitions, kDefaultSize);
    }));
}

CNA_STATUS cnaSaveNparSettings(const char* device, const CNA_NPAR_CFG_T* data) {
    Profile profile(__func__);
    if (!device || !data) return profile.leave(CNA_STATUS_BAD_PARAMETER);
    return profile.leave(exported([&] { return save_bandwidths(device, *data); }));
}
