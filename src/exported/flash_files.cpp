// Image files, looked into and written.
#include "hbacli/flash.h"

#include "base/cli_status.h"
#include "base/file.h"
#include "base/guard.h"
#include "base/rom.h"
#include "core/runtime/at_work.h"
#include "core/runtime/log.h"
#include "flash/lib/components.h"
#include "flash/lib/rom_chain.h"
#include "flash/update/image_check.h"
#include "flash/update/save.h"
#include "flash/update/versions.h"
#include "port/regions/access.h"

namespace {

int on_file(const char* path, const std::function<int(base::Bytes content)>& work) {
    return base::guarded(kOutOfMemory, kFileReadFailed, [&]() -> int {
        const auto content = base::file::read(path ? path : "");
        if (content) return work(*content);
        VTCXLogMessage(kDebug, "Unable to open file!");
        return kFileOpenFailed;
    });
}

// Logs each image of a chain. The result tells how the chain ends.
int list_chain(base::Bytes chain, void (*remark)(int index, u8 code)) {
    flash::LogScope log(kEngineLogs);
    base::RomWalk walk(chain);
    for (int index = 0; const auto image = walk.next_any(); ++index) {
        flash::log_image(*image, index);
        if (remark) remark(index, image->code);
    }
    return broken_chain(walk);
}

}  // namespace

int scanOptionROMFile(void*, const char* path) {
    return on_file(path, [](base::Bytes content) {
        list_chain(content, nullptr);
        return kSuccess;
    });
}

int ReadImagePciHeader(SDMDevice* port, const uint8_t* image) {
    if (!image) return kImageHeaderInvalid;
    const BackgroundTurn turn;
    if (port) VTCXLogMessage(kDebug, "ReadImagePciHeader: device id=0x%x", port->DeviceChipProperty.DeviceID);
    return base::guarded(kImageHeaderInvalid, [=] {
        return list_chain({image, kBootCodeSize}, [](int index, u8 code) {
            if (code == base::kRomBios)
                VTCXLogMessage(kDebug, "ReadImagePciHeader: Found %s Bios image", index == 0 ? "1st" : "2nd");
            else if (index > 0 && code != base::kRomFcode && code != base::kRomEfi)
                VTCXLogMessage(kDebug, "ReadImagePciHeader: Unknown image code type (0x%x)!", code);
        });
    });
}

int ReadFirmwareHeaderFile(const char* path, uint32_t supportWord) {
    if (!path) return kSuccess;
    return on_file(path, [=](base::Bytes content) {
        if (content.size() < sizeof(Fw_Header_t)) return content.empty() ? kSuccess : kMbiCardTypeUnknown;
        flash::LogScope log(kEngineLogs);
        const u64 attributes = flash::GetFirmwareAttribute(content, supportWord).value_or(0);
        VTCXLogMessage(kDebug, "ReadFirmwareFile: Firmware attributes = 0x%x", static_cast<u32>(attributes));
        return kSuccess;
    });
}

int getMBImageVersionInFirmwareFromFile(const char* path, MultibootVersions* versions) {
    if (!versions) return kOptionUnrecognized;
    return base::guarded(kOutOfMemory, kFileReadFailed, [=]() -> int {
        std::optional<ImageVersion> found;
        if (int status = getMBImageVersionInFromFile(path ? path : "", VersionPlace::Block, found))
            return status;
        const ImageVersion version = found.value_or(ImageVersion{});
        flash::file_version(*versions, NEW_VERSION(Multiboot), {version[0], version[1], version[2]});
        return found ? kSuccess : kMbiVersionMissing;
    });
}

int SaveBufferToFile(const uint8_t* buffer, uint32_t size, const char* path) {
    if (!buffer || !path) return kFileOpenFailed;
    return base::guarded(kFileOpenFailed, [=] { return DumpToFile({buffer, size}, path); });
}

int dumpFlashBufferToFile(void*, uint8_t* buffer, uint32_t size, const char* path) {
    if (SaveBufferToFile(buffer, size, path) != kSuccess) return kFileSaveFailed;
    return on_file(path, [=](base::Bytes content) {
        base::store_bytes({buffer, size}, 0, content);
        return kSuccess;
    });
}
