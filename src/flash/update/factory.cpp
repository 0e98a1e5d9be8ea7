#include "flash/update/factory.h"

#include <filesystem>

#include "base/converged.h"
#include "base/file.h"
#include "base/text.h"
#include "core/board/board.h"
#include "core/model/board_ports.h"
#include "core/runtime/command.h"
#include "core/runtime/console.h"
#include "core/runtime/text.h"
#include "core/runtime/writing.h"
#include "flash/update/dispatch.h"
#include "flash/update/firmware_region.h"
#include "flash/update/save.h"
#include "port/regions/replace.h"
#include "report/report.h"
#include "report/xml.h"

using base::format;

namespace {

int say_no_adapters() { return report_as_text(kHbaNotFound, kNoAdaptersText); }

int say_virtual_port(const SDMDevice& port) {
    return report_as_text(kVportUnsupported, refused_as_virtual(port));
}

// ---- Multiboot images ----

Outcome update_image(SDMDevice& port, const DataFile& file, bool among_all, bool only_primary) {
    UpdateOptions options = {.among_all = among_all, .only_primary = only_primary, .no_reset = true};
    addUserOptionROMRequest(options, "all", file.path());  // the update says so when it cannot be read
    const Outcome outcome = updateOptionROMSingleHBA(port, file, options);
    // The adapter was asked for by its family, so a refusal of it is a failure.
    const bool is_refused = outcome.kind == Outcome::kPassedOver && outcome.status != kUpdateNotNeeded;
    return is_refused ? Outcome(outcome.status) : outcome;
}

// ---- Bare firmware ----

struct Firmware {
    FlashRegionCode region;
    bool (*is_for)(const SDMDevice& port);  // among Orvell adapters
    int some_failed;
};
bool is_orvell(const SDMDevice& port) { return chip_of(port).flash.method == FlashUpdateMethod::Orvell; }
bool is_converged(const SDMDevice& port) {
    return converged_function(port.DeviceChipProperty.DeviceID).protocol == Protocol::Fcoe;
}
constexpr Firmware kFcFirmware = {
    kRegionFcFirmware, [](const SDMDevice& port) { return is_orvell(port) && !is_converged(port); },
    kMbiFcFirmwareFailed};
constexpr Firmware kFcoeFirmware = {
    kRegionFcoeFirmware, [](const SDMDevice& port) { return is_orvell(port) && is_converged(port); },
    kMbiFcoeFirmwareFailed};
constexpr Firmware kSoftRom = {kRegionSoftRom, [](const SDMDevice& port) { return isPelmarHBA(port) != 0; },
                               kSoftRomWriteFailed};

bool is_eligible(const Firmware& firmware, const SDMDevice& port, const FactoryRequest& request) {
    return request.family == kFactoryOrvell && !isVirtualPortHBA(port) && firmware.is_for(port);
}

int update_firmware(const Firmware& firmware, const SDMDevice& port, const FactoryRequest& request,
                    const DataFile& file) {
    const bool is_soft_rom = firmware.region == kRegionSoftRom;
    const std::string model = model_text(port);
    if (!is_eligible(firmware, port, request))
        return is_soft_rom ? report_as_text(kHbaNotSupported, unsupported_feature(port)) : kFlashUpdateFailed;
    WritingAdapter writing;
    const UpdateResult result = XMFGFlashRegionUpdate(port, file, firmware.region, false);
    if (result.status == kUnreadableFile) return result.status;
    if (!is_updated(result.status)) return report_as_text(result.status, result.message);
    if (!is_soft_rom) return report_as_text(result.status, firmware_updated_text(port));
    return report_as_text(
        result.status, format("Soft ROM update complete. Changes have been saved to HBA instance %u (%s).\n"
                              "You must reboot in order for the changes to become effective.",
                              port.DeviceNumber, model.c_str()));
}

int update_all_firmware(const Firmware& firmware, const FactoryRequest& request) {
    if (GetMyDeviceList().empty()) return say_no_adapters();
    const DataFile file(request.file);
    const Tally tally = change_all_flash([&](SDMDevice& port) {
        const bool taken = is_eligible(firmware, port, request) && holds_board_flash(port);
        return taken ? Outcome(update_firmware(firmware, port, request, file)) : passed_over(kHbaNotFound);
    });
    if (tally.done + tally.failed == 0 && firmware.region == kRegionSoftRom)
        dkmoPrint("Unable to find any matching adapter!");
    return tally.result(firmware.some_failed);
}

// ---- Raw regions ----

// 0 and the region's content, or the status of what was said.
int read_region(const SDMDevice& port, u32 region, std::vector<u8>& content) {
    const int status = GetOptionROMRegionData(port, content, region);
    if (status == kSuccess && !content.empty()) return kSuccess;
    return report_as_text(status ? status : kFlashRegionReadFailed,
                          format("Unable to find valid region of adapter %u - %s)!", port.DeviceNumber,
                                 model_text(port).c_str()));
}

std::string file_of(const SDMDevice& port, const std::string& model, const std::string& file) {
    const std::string serial = GetAdapterSerialNo(&port);  // without one, a port is a board of its own
    return with_name_prefix(file, model + "_" + (serial.empty() ? base::to_text(port.port()) : serial) + "_");
}

// Files that were saved by earlier versions have the model with its blanks in their names.
std::string file_to_load(const SDMDevice& port, const std::string& file) {
    const std::string name = file_of(port, model_text(port), file);
    const std::string old = file_of(port, base::field_text(port.DeviceNodeProperty.Model), file);
    std::error_code error;
    return !std::filesystem::exists(name, error) && std::filesystem::exists(old, error) ? old : name;
}

// The first physical port of each adapter; the ports of one stand together.
int for_each_adapter(const std::function<Outcome(const SDMDevice&)>& work) {
    if (GetMyDeviceList().empty()) return say_no_adapters();
    const SDMDevice* last = nullptr;
    const Tally tally = change_all_flash([&](SDMDevice& port) {
        if (isVirtualPortHBA(port)) return passed_over(kHbaNotFound);
        const SDMDevice* before = std::exchange(last, &port);
        return before && same_board(*before, port) ? passed_over(kHbaNotFound) : work(port);
    });
    return tally.result();
}

}  // namespace

int XMFGUpdateFlashFromFileToHBAPort(SDMDevice& port, const FactoryRequest& request) {
    if (isVirtualPortHBA(port) || request.family == kNoFactoryFamily) return kFlashUpdateUnsupported;
    if (chip_of(port).flash.factory == request.family)
        return update_image(port, request.file, false, request.only_primary).status;
    return request.family == kFactoryOrvell || request.family == kFactoryTamber ? kFlashUpdateFailed
                                                                                : kRegionUpdateFailed;
}

int XMFGUpdateFlashFromFileToAllHBAs(const FactoryRequest& request) {
    if (GetMyDeviceList().empty()) return say_no_adapters();
    if (int status = check_file(request.file, report_as_text)) return status;
    if (request.family == kNoFactoryFamily) return kSuccess;
    const DataFile file(request.file);
    XmlDocument document;
    const Tally tally = change_all_flash([&](SDMDevice& port) {
        const bool taken = chip_of(port).flash.factory == request.family && holds_board_flash(port);
        return taken ? update_image(port, file, true, request.only_primary) : passed_over();
    });
    xml_status({tally.has_failed(), {}, tally.done > 0});
    if (tally.has_failed()) return kFlashUpdateFailed;
    return tally.reboot ? kSuccessRebootRequired : kSuccess;
}

int XMFGUpdateFCFirmwareFromFileToHBAPort(SDMDevice& port, const FactoryRequest& request) {
    return update_firmware(kFcFirmware, port, request, request.file);
}
int XMFGUpdateFCFirmwareFromFileToAllHBAs(const FactoryRequest& request) {
    return update_all_firmware(kFcFirmware, request);
}
int XMFGUpdateFCoEFirmwareFromFileToHBAPort(SDMDevice& port, const FactoryRequest& request) {
    return update_firmware(kFcoeFirmware, port, request, request.file);
}
int XMFGUpdateFCoEFirmwareFromFileToAllHBAs(const FactoryRequest& request) {
    return update_all_firmware(kFcoeFirmware, request);
}
int XMFGUpdateSoftROMFirmwareFromFileToHBAPort(SDMDevice& port, const FactoryRequest& request) {
    return update_firmware(kSoftRom, port, request, request.file);
}
int XMFGUpdateSoftROMFirmwareFromFileToAllHBAs(const FactoryRequest& request) {
    return update_all_firmware(kSoftRom, request);
}

int XMFGSaveAdapterFlashRegionToFile(const SDMDevice& port, u32 region, const std::string& file) {
    if (isVirtualPortHBA(port)) return say_virtual_port(port);
    std::vector<u8> content;
    if (int status = read_region(port, region, content)) return status;
    report_as_text(kSuccess, format("Saving current adapter (%s) flash to '%s'..., please wait",
                                    model_text(port).c_str(), file.c_str()));
    const int status = DumpToFile(content, file, base::file::kOnlyForUs);  // some hold CHAP secrets
    return report_as_text(
        status, status == kSuccess ? "Command completed successfully." : "Unable to complete request!");
}

int XMFGSaveAllAdaptersFlashRegionToFile(u32 region, const std::string& file) {
    return for_each_adapter([&](const SDMDevice& port) {
        FlashLayout layout;
        const bool other_chip = read_flash_layout(port, layout) == SDM_OK && !layout.size_of(region);
        const int status =
            XMFGSaveAdapterFlashRegionToFile(port, region, file_of(port, model_text(port), file));
        return other_chip ? for_other_hardware(status) : Outcome(status);
    });
}

int XMFGUpdateAdapterFlashRegionFromBinFile(const SDMDevice& port, u32 region, const DataFile& file) {
    if (isVirtualPortHBA(port)) return say_virtual_port(port);
    const std::string& name = file.path();
    const base::Bytes image = file.bytes();
    if (file.status() == kFileOpenFailed)
        return report_as_text(kFileOpenFailed, "Unable to open file '" + name + "'!");
    if (image.empty())
        return report_as_text(kFileSizeIncorrect, "Selected file (" + name + ") appears to be corrupted!");

    WritingAdapter writing;  // from the read on, since what lies behind the file's end is written back
    std::vector<u8> content;
    if (int status = read_region(port, region, content)) return status;
    if (image.size() > content.size())
        return report_as_text(kFlashFileRefused, unacceptable_file(name, "data", port));
    report_as_text(kSuccess, format("Updating adapter (%s) flash from file '%s'..., please wait",
                                    model_text(port).c_str(), name.c_str()));
    const std::vector<u8> before = content;
    base::store_bytes(content, 0, image);
    const u32 status = write_flash_region(port, region, before, content, false, flash::RomWriter::Ex3);
    if (status == SDM_OK) return report_as_text(kSuccess, "Success.");
    if (status == SDM_WRITTEN_NOT_RESET) return report_as_text(kSuccess, "Success (Reboot required).");
    return report_as_text(static_cast<int>(status), format("Unable to update region 0x%x!", region));
}

int XMFGUpdateAllAdaptersFlashRegionFromBinFile(u32 region, const std::string& file, FactoryFamily family) {
    const auto is_meant = [&](const SDMDevice& port) {
        const ChipFlash& chip = chip_of(port).flash;
        return chip.factory_regions && chip.factory == family;
    };
    std::map<std::string, DataFile> files;
    const auto content_for = [&](const SDMDevice& port) -> const DataFile& {
        const std::string name = file_to_load(port, file);
        return files.try_emplace(name, name).first->second;
    };
    for (const auto& port : GetMyDeviceList())
        if (is_meant(*port)) content_for(*port);  // is read before an adapter has the turn to be written
    return for_each_adapter([&](const SDMDevice& port) {
        if (!is_meant(port)) return passed_over(kHbaNotFound);
        return Outcome(XMFGUpdateAdapterFlashRegionFromBinFile(port, region, content_for(port)));
    });
}
