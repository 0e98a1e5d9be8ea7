// Steps that hosts may call: texts, memory and waits, device ids, region codes, single regions of an adapter.
#include <cctype>
#include <cstdlib>

#include "base/converged.h"
#include "base/host.h"
#include "base/text.h"
#include "flash/lib/host.h"
#include "flash/lib/regions.h"

using namespace flash;

int cvfustriscmp(const char* string1, const char* string2) {
    if (!string1 || !string2) return -1;
    if (!*string1) return -2;
    if (!*string2) return -3;
    if (std::strlen(string1) != std::strlen(string2)) return -4;
    return base::same_word(string1, string2) ? 0 : -1;
}

char* cvfuRightTrim(const char* chString, uint32_t len) {
    std::size_t length = std::strlen(chString);
    return length ? strdup(chString + length - std::min<std::size_t>(len, length)) : nullptr;
}

void* cvfuZMalloc(size_t sizeToAllocate) { return std::calloc(1, sizeToAllocate); }

int cvfuOSSSleep(uint32_t sleepLengthInSeconds) {
    base::host::wait(std::chrono::seconds(sleepLengthInSeconds));
    return 0;
}

static bool is_family(int device, Family family) {
    return converged_function(static_cast<u32>(device)).family == family;
}
static bool serves(int device, Protocol protocol) {
    return converged_function(static_cast<u32>(device)).protocol == protocol;
}
int cvfuIsKallorDevice(int deviceID) { return is_family(deviceID, Family::Kallor); }
int cvfuIsR7VDevice(int deviceID) { return is_family(deviceID, Family::R7V); }
int cvfuIsOrvellDevice(int deviceID) { return is_family(deviceID, Family::Orvell); }
int cvfuIsBreskaDevice(int deviceID) { return is_family(deviceID, Family::Breska); }
int cvfuIsNICDevice(int deviceID) { return serves(deviceID, Protocol::Nic); }
int cvfuIsISCSIDevice(int deviceID) { return serves(deviceID, Protocol::Iscsi); }
int cvfuIsRDMADevice(int deviceID) { return serves(deviceID, Protocol::Rdma); }
int cvfuIsFCDevice(int deviceID) { return serves(deviceID, Protocol::Fc); }
// Fibre Channel functions count as FCoE too.
int cvfuIsFCOEDevice(int deviceID) { return serves(deviceID, Protocol::Fcoe) || cvfuIsFCDevice(deviceID); }

static void store_sequence(Family family, u16 chip_revision, int components_only, u32* codes, u32* count) {
    const auto sequence = answer(std::vector<u32>(), [&] {
        return update_sequence(*rules_of(family), chip_revision, components_only != 0);
    });
    std::copy(sequence.begin(), sequence.end(), codes);
    *count = static_cast<u32>(sequence.size());
}
void cvfuInitR7VFlashUpdateSequence(uint32_t* R7VFlashUpdateSequence, uint32_t* sequenceCount,
                                    uint16_t chipVersion, int iltOnly) {
    store_sequence(Family::R7V, chipVersion, iltOnly, R7VFlashUpdateSequence, sequenceCount);
}
void cvfuInitOrvellFlashUpdateSequence(uint32_t* FlashUpdateSequence, uint32_t* sequenceCount, int iltOnly) {
    store_sequence(Family::Orvell, 0, iltOnly, FlashUpdateSequence, sequenceCount);
}
void cvfuInitBreskaFlashUpdateSequence(uint32_t* flashUpdateSequence, uint32_t* sequenceCount) {
    store_sequence(Family::Breska, 0, 0, flashUpdateSequence, sequenceCount);
}

CVFU_STATUS cvfuGetUpdateErrorCode(uint32_t region, uint32_t deviceID) {
    switch (region) {
        case kRegionFcFirmware:
            return CVFU_FC_FIRMWARE_WRITE;
        case kRegionFcBoot:
            return cvfuIsOrvellDevice(static_cast<int>(deviceID)) ? CVFU_FC_BOOT_WRITE : CVFU_FCOE_BOOT_WRITE;
        case kRegionVpd0:
        case kRegionVpd1:
        case kRegionAdapterVpd:
            return CVFU_VPD_WRITE;
        case kRegionNicBoot:
            return CVFU_NIC_BOOT_WRITE;
        case kRegionIscsiBoot:
            return CVFU_ISCSI_BOOT_WRITE;
        case kRegionCrbInit:
            return CVFU_CRBINIT_WRITE;
        case kRegionBootLoader:
            return CVFU_BOOT_LOADER_WRITE;
        case kRegionPegTune:
            return CVFU_PEGTUNE_WRITE;
        case kRegionOldNicFirmware:
        case kRegionNicFirmware:
            return CVFU_FIRMWARE_WRITE;
        case kRegionFcoeBoot:
            return CVFU_FCOE_BOOT_WRITE;
        case kRegionMinidumpTemplate:
            return CVFU_MINIDUMP_WRITE;
        case kRegionFcoeFirmware:
            return CVFU_FCOE_FIRMWARE_WRITE;
        case kRegionResetSequence:
            return CVFU_RESET_SEQUENCE_WRITE;
        default:
            return CVFU_FAILED;
    }
}

CVFU_STATUS cvfuMakeFlashRegionBuffer(void* portID, uint32_t deviceID, uint32_t region, uint32_t* pBufLen,
                                      uint8_t** ppBuf) {
    if (!pBufLen || !ppBuf) return CVFU_INVALID_PARAMETER;
    const DEVICE_UPDATE_FUNCTIONS* host = find_host(deviceID);
    if (!host) return CVFU_UNKNOWN_DEVICE;
    return status(CVFU_FAILED, [&]() -> CVFU_STATUS {
        if (CVFU_STATUS failed = Port(portID, *host).size_of(region, *pBufLen)) return failed;
        *ppBuf = static_cast<u8*>(cvfuZMalloc(*pBufLen));
        return *ppBuf ? CVFU_SUCCESS : CVFU_NO_MEMORY;
    });
}

CVFU_STATUS cvfuGetHBAOptionROMInfos(void* portID, uint32_t dufIndex, uint8_t* OptionROMBuffer,
                                     uint32_t RegionNo) {
    const DEVICE_UPDATE_FUNCTIONS* host = host_at(dufIndex);
    if (!host) return CVFU_UNKNOWN_DEVICE;
    // The caller has room for the region, however large the adapter says it is.
    return status(CVFU_FAILED, [&] {
        return Port(portID, *host).read_listed(RegionNo, {OptionROMBuffer, UINT32_MAX});
    });
}

// Writes a region of an R7V adapter that `codes` names.
static CVFU_STATUS write_listed(void* port, u32 row, std::initializer_list<u32> codes, CVFU_STATUS refused,
                                u8* content, u32 region, u32 size) {
    const DEVICE_UPDATE_FUNCTIONS* host = host_at(row);
    if (!host) return CVFU_UNKNOWN_DEVICE;
    if (!content || std::find(codes.begin(), codes.end(), region) == codes.end()) return refused;
    log_option_rom_write(region, size);
    return Port(port, *host).write(region, {content, size});
}
CVFU_STATUS cvfuEthernetUpdateR7VOptionRom(void* portID, uint32_t dufIndex, uint8_t* pBuffer, uint32_t Region,
                                           uint32_t RegionSize) {
    return write_listed(portID, dufIndex, {kRegionNicBoot, kRegionFunction2Boot, kRegionFunction3Boot},
                        CVFU_SUCCESS, pBuffer, Region, RegionSize);
}
CVFU_STATUS cvfuFCUpdateR7VOptionRom(void* portID, uint32_t dufIndex, uint16_t chipVersion, uint8_t* pBuffer,
                                     uint32_t Region, uint32_t RegionSize) {
    u32 firmware = chipVersion == kR7vB0 ? kRegionOldNicFirmware : kRegionNicFirmware;
    return write_listed(portID, dufIndex,
                        {kRegionBootLoader, kRegionCrbInit, firmware, kRegionPegTune, kRegionFcBoot,
                         kRegionIscsiBoot, kRegionAdapterVpd},
                        CVFU_FAILED, pBuffer, Region, RegionSize);
}
CVFU_STATUS cvfuFCUpdateOrvellOptionRom(void* portID, uint32_t dufIndex, uint16_t chipVersion,
                                        uint8_t* pBuffer, uint32_t Region, uint32_t RegionSize) {
    return cvfuFCUpdateR7VOptionRom(portID, dufIndex, chipVersion, pBuffer, Region, RegionSize);
}
