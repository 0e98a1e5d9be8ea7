// Updates of Kallor adapters: the engine's own driver, over the FC library as this library has loaded it.
#include "base/board_port.h"
#include "base/cli_status.h"
#include "base/host.h"
#include "base/phy_boards.h"
#include "base/text.h"
#include "flash/multiboot/update.h"
#include "nicmgr/api/flash/library.h"
#include "nicmgr/api/flash/routes.h"
#include "nicmgr/backend/sd/functions.h"
#include "nicmgr/ground/chips.h"
#include "nicmgr/ground/trace.h"

namespace {
constexpr int kInfo = 1;

// What an update has to know of the function that it goes through.
struct Function {
    u32 DeviceHandle, DeviceNumber;
    CHIPPROPERTY chip = {};
    DEVICENODEPROPERTY node = {};
    DEVICEPORTPROPERTY port = {};
    std::vector<int> ports = {};  // of its board
    u32 PortIndex = 0;
};

bool succeeded(LogLevel level, const char* call, u32 status) {
    if (status) LOG_AT(level, "%s failed (0x%x) (%s)", call, WITH_FC_TEXT(status));
    return status == SDM_OK;
}
#define ASK(level, call, ...) succeeded(LogLevel::level, #call, call(function.DeviceHandle, __VA_ARGS__))

// A function that cannot tell all this is in no state to be flashed.
bool read_function(Function& function) {
    constexpr i32 kCurrentNvram = 1, kInitialNvram = 2;
    DRIVERPROPERTY driver;
    STATISTICS statistics;
    u32 beacon = 0;
    u8 nvram[512];
    if (!ASK(Error, sdSDGetHbaDeviceChipProperty, &function.chip) ||
        !ASK(Info, sdSDGetHbaDeviceDriverProperty, &driver) ||
        !ASK(Info, sdSDGetHbaDeviceNodeProperty, &function.node) ||
        !ASK(Info, sdSDGetHbaDevicePortProperty, 0, &function.port))
        return false;
    const u32 beacon_status = sdSDGetBeaconControl(function.DeviceHandle, &beacon);
    if (base::contains_word(base::field_text(function.node.Model), "23"))
        succeeded(LogLevel::Info, "sdSDGetBeaconControl", beacon_status);
    ASK(Info, sdSDGetStatistics, 0, &statistics);
    return ASK(Info, sdSDGetNVRam, 0, kInitialNvram, nvram, sizeof nvram) &&
           ASK(Info, sdSDGetNVRam, 0, kCurrentNvram, nvram, sizeof nvram);
}

CNA_STATUS loadSDMDevice(const Adapter& adapter, Function& function) {
    if (!read_function(function)) return CNA_STATUS_SYSTEM_CALL;
    for (KallorScan scan(__func__, fc_instance_count()); const auto other = scan.next();) {
        if (other->serial != adapter.serialNo) continue;
        DEVICEPORTPROPERTY port = {};
        sdSDGetHbaDevicePortProperty(other->device->handle(), 0, &port);
        CHIPPROPERTY chip = {};
        sdSDGetHbaDeviceChipProperty(other->device->handle(), &chip);
        function.ports.push_back(board_port(chip));
        if (std::ranges::equal(other->node.WWN, function.node.WWN) &&
            std::ranges::equal(port.WWN, function.port.WWN))
            function.PortIndex = static_cast<u32>(function.ports.size());
    }
    if (function.PortIndex == 0) {
        LOG_ERROR("Failed to find 1 or more devices with matching serialno");
        return CNA_STATUS_SYSTEM_CALL;
    }
    LOG_INFO(
        "DeviceHandle=0x%x DeviceNumber=%u PortCount=%zu (ports per adapter) PortIndex=%u (index on adapter)",
        function.DeviceHandle, function.DeviceNumber, function.ports.size(), function.PortIndex);
    return CNA_STATUS_OK;
}

// What the adapter had, for whoever reads the log of a failed update.
void GetHBAOptionROMimageVersions(const DEVICENODEPROPERTY& node) {
    constexpr u32 kFirmwareValid = 1, kEfiValid = 2, kFcodeValid = 4;
    auto cleaned = [](const auto& field) { return std::string(base::trim(base::field_text(field))); };
    auto in_flash = [&](u32 valid, const u8* version, const char* pattern) {
        return node.BIValid & valid ? base::format(pattern, version[0], version[1], version[2]) : "N/A";
    };
    const std::string bios = cleaned(node.OptionRomVersion),
                      efi = in_flash(kEfiValid, node.BIEfiVersion, "%d.%02d");
    if (base::field_text(base::host::identity().system.machine) == "ia64")
        VTCXLogMessage(kInfo, "EFI Version                    : %s", efi.c_str());
    else
        VTCXLogMessage(kInfo, "BIOS Version                   : %s",
                       bios.find_first_of("123456789") == bios.npos ? "N/A" : bios.c_str());
    VTCXLogMessage(kInfo, "Driver Firmware Version        : %s", cleaned(node.FirmwareVersion).c_str());
    VTCXLogMessage(kInfo, "Flash BIOS Version             : %s", bios.c_str());
    VTCXLogMessage(kInfo, "Flash FCode Version            : %s",
                   in_flash(kFcodeValid, node.BIFCodeVersion, "%d.%02d").c_str());
    VTCXLogMessage(kInfo, "Flash EFI Version              : %s", efi.c_str());
    VTCXLogMessage(kInfo, "Flash Firmware Version         : %s",
                   in_flash(kFirmwareValid, node.BIFwVersion, "%d.%02d.%02d").c_str());
}

// The result is a status of the engine.
int updateOptionROMSingleHBA(const Function& function, const ImageSource& image) {
    static constexpr flash::FcCalls kCalls = {sdSDGetErrorString, sdSDGetOptionRomLayout, sdSDGetOptionRomEx,
                                              sdSDUpdateOptionRomEx, sdSDUpdateOptionRomEx2};
    static constexpr flash::Logs kLogs = {cnaCVFULogMsg, cnaCVFULogMsg};
    const CHIPPROPERTY& chip = function.chip;
    if (!isKallorDevice(chip.DeviceID)) return kFlashOptionUnsupported;
    GetHBAOptionROMimageVersions(function.node);

    const std::string model = base::field_text(function.node.Model);
    const FlashLibrary library;
    const flash::multiboot::UpdateResult result = flash::multiboot::update_kallor(
        {.flash = {kCalls, kLogs, function.DeviceHandle},
         .boot_rules = flash::kNicRules,
         .instance = function.DeviceNumber,
         .device = chip.DeviceID,
         .subsystem_vendor = chip.SubVendorID,
         .subsystem_device = chip.SubSystemID,
         .chip_revision = chip.ChipType,
         .model = model,
         .shown_model = std::string(base::trim(model)),
         .ports = function.ports,
         .takes_phy_firmware = is_phy_board(chip.SubVendorID, chip.SubSystemID)},
        {.file = image.path(), .image = image.bytes(), .no_reset = true});
    LOG_AT(result.status ? LogLevel::Error : LogLevel::Info, "%s", result.message.c_str());
    return result.status;
}
}  // namespace

CNA_STATUS load_kallor_image(const Adapter& adapter, const ImageSource& image) {
    Function function = {adapter.device->handle(), adapter.deviceInstance};
    if (CNA_STATUS status = loadSDMDevice(adapter, function)) {
        LOG_ERROR("loadSDMDevice() failed with error %d", status);
        return status;
    }
    if (CNA_STATUS status = image.need_bytes()) return status;
    const int status = updateOptionROMSingleHBA(function, image);
    if (status) LOG_ERROR("updateOptionROMSingleHBA() failed with error %d:%s", WITH_FC_TEXT(status));
    return cnaConvertDKMOToStatus(status);
}
