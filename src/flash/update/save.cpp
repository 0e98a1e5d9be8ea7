#include "flash/update/save.h"

#include "base/text.h"
#include "core/board/subsystem.h"
#include "core/model/board_ports.h"
#include "core/runtime/log.h"
#include "core/runtime/user_file.h"
#include "flash/update/image_check.h"
#include "flash/update/methods.h"
#include "port/regions/access.h"
#include "report/report.h"

using base::format;
using Method = FlashUpdateMethod;

namespace {

// Empty when the flash can be saved through this port.
std::string refusal(const SDMDevice& port, Method method) {
    const u32 instance = port.DeviceNumber;
    const std::string model = model_text(port);
    switch (method) {
        case Method::Regions:
            if (const UpdatePort role = CheckAdapterFlashUpdateStatus(&port, false);
                role == UpdatePort::Yes || role == UpdatePort::SecondPair)
                return "";
            return format("Flash update is not supported with selected HBA port instance %u (%s)!", instance,
                          model.c_str());
        case Method::Bios:
        case Method::DaskenBios:
        case Method::ExpressRegions:
        case Method::Kallor:
            return "";
        case Method::WrongHost:
            return format("Command is not supported with this HBA on current OS (Instance %u)!", instance);
        case Method::UnknownChip:
            return format("Unsupported HBA (Instance %u - %s)!", instance, model.c_str());
        case Method::Unsupported:
            return format("Unknown HBA type (Instance %u SSVID=0x%04x SSDID=0x%04x)!", instance,
                          pci_subsystem(port).vendor, pci_subsystem(port).device);
        default:
            return format("Flash save option is unsupported with this HBA (Instance %u - %s)!", instance,
                          model.c_str());
    }
}

// These two answer the library's status.
u32 read_bios(const SDMDevice& port, const std::string& path, std::vector<u8>& image) {
    show_step(
        format("Saving current BIOS of HBA instance %u to file %s...", port.DeviceNumber, path.c_str()));
    image.resize(kBiosSize);
    auto read = [&] { return SDGetOptionRom(port.DeviceHandle, 0, image.data(), kBiosSize); };
    if (const u32 status = read()) return status;
    base::RomWalk chain(image);
    while (chain.next_any()) continue;
    return chain.complete() ? SDM_OK : read();  // a cut answer can pass for a success
}

u32 read_whole_image(const SDMDevice& port, const std::string& path, Method method, std::vector<u8>& image) {
    constexpr std::size_t kKallorImage = 0x200000;
    show_step(format("Saving current Flash on HBA instance %u to %s. Please wait...", port.DeviceNumber,
                     path.c_str()));
    FlashLayout layout;
    if (const u32 status = read_flash_layout(port, layout)) return status;
    const u32 size = layout.size_of(kRegionWholeFlash).value_or(0);
    if (size == 0 || (method == Method::Kallor && size < kKallorImage + kWholeImageSize))
        return SDM_DATA_UNDERRUN;
    if (const u32 status = read_flash_region(port, kRegionWholeFlash, size, image)) return status;
    // Larger flash parts hold the adapter's own data beside the image.
    if (method == Method::Kallor) image.erase(image.begin(), image.begin() + kKallorImage);
    if (method == Method::Kallor || (CoreGetKXP8GbType(port) && size == 2 * kWholeImageSize))
        image.resize(kWholeImageSize);
    return SDM_OK;
}

}  // namespace

int DumpToFile(base::Bytes content, const std::string& path, u32 mode) {
    if (!save_user_file(path, content, mode)) {
        VTCXLogMessage(kDebug, "Unable to open file '%s' for saving!", path.c_str());
        return kFileOpenFailed;
    }
    VTCXLogMessage(kDebug, "Number of bytes written %zu", content.size());
    return kSuccess;
}

int SaveFlashToFile(const SDMDevice& port, const std::string& path) {
    const u32 instance = port.DeviceNumber;
    if (isVirtualPortHBA(port))
        return report(kVportUnsupported, "Ignored virtual HBA (" + base::to_text(port.port()) + ")!");
    if (chip_of(port).flash.in_box == ChipFlash::kNoUpdateOrSave && has_vmware_inbox_driver(port))
        return report(kDriverUnsupported, "Option is currently disabled with this OS/driver!");
    const Method method = doKXPCheckForOptionROM(port);
    if (const std::string text = refusal(port, method); !text.empty()) return report(kHbaNotSupported, text);

    const bool is_bios = method == Method::Bios || method == Method::DaskenBios;
    std::vector<u8> image;
    if (const u32 status =
            is_bios ? read_bios(port, path, image) : read_whole_image(port, path, method, image))
        return report(kFlashRegionReadFailed,
                      format("Unable to read current flash of this HBA (Instance %u) (0x%x) (%s)!", instance,
                             status, SDGetErrorString(status)));
    if (image.size() < 2 || base::load_le16(image, 0) != 0xAA55)
        return report(
            kImageHeaderInvalid,
            format("Warning: Flash saved from current HBA (Instance %u ) has no valid header signature!",
                   instance));
    if (DumpToFile(image, path) != kSuccess)
        return report(kFileSaveFailed,
                      format(is_bios ? "Failed to save current BIOS of this HBA (Instance %u) to %s !"
                                     : "Unable to save current Flash of HBA instance %u to %s!",
                             instance, path.c_str()));
    return report(kSuccess, format(is_bios ? "BIOS file saved successfully (HBA instance %u - %s)."
                                           : "Flash File saved successfully (HBA instance %u - %s).",
                                   instance, model_text(port).c_str()));
}
