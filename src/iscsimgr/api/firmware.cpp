// Updates, boot code and versions.
#include "iscsimgr/firmware.h"

#include "iscsimgr/api/frame.h"
#include "iscsimgr/firmware/boot_images.h"
#include "iscsimgr/firmware/converged.h"
#include "iscsimgr/firmware/image_file.h"
#include "iscsimgr/firmware/update.h"
#include "iscsimgr/firmware/versions.h"

using namespace iscsi;

namespace {
constexpr const char* kExitCallRc = "Exit: %s(), rc=0x%x\n";

// For the calls on files, which need no adapter.
template <typename Body>
Status traced(const char* name, const char* exit, Body body) {
    TRACE(kDetails, "Enter: %s\n", name);
    const Status status = unlocked(body);
    TRACE(kDetails, exit, name, status, status_text(status));
    return status;
}
}  // namespace

u32 SDUpdateiSCSIFW(u32 handle, const char* imagePath, u16 option) {
    return SDUpdateiSCSIFWv2(handle, imagePath, option, nullptr);
}

u32 SDUpdateiSCSIFWv2(u32 handle, const char* imagePath, u16 option, IscsiUpdateProgress progress) {
    return unlocked([&] {
        const ImageFile image(imagePath);
        return change({"SDUpdateiSCSIFW", kExitRetText, {imagePath}}, handle,
                      [&](Slot& port) { return update(port, image, option, progress); });
    });
}

u32 SDGetFlashUpdateMessage(u32 step, u32 textSize, char* text) {
    if (!text) return ISCSI_INVALID_PARAMETER;
    std::memset(text, 0, textSize);
    std::string_view(update_step_text(step)).copy(text, textSize);
    return ISCSI_OK;
}

u32 SDResetHBA(u32 handle, const u32* resetOption) {
    return change(
        {__func__, kExitRet}, handle, [&](Slot& port) { return reset(port, resetOption ? *resetOption : 0); },
        Silent::Served);
}

u32 SDValidateCardFlashiSCSI(u32 handle, const char* imagePath) {
    const Models models = {is_converged, ISCSI_WRONG_MODEL,
                           "SDValidateCardFlashiSCSI: Model not supported, model = %#x\n"};
    return call({__func__, kExitCallRc, {imagePath}, models}, handle, [&](Slot& port) {
        std::vector<u8> image;
        if (Status status = read_image_file(imagePath, image)) return status;
        return image.empty() ? ISCSI_INVALID_PARAMETER : compare_flash_with(port, image);
    });
}

u32 SDValidateCardFlashiSCSIBuffer(u32 handle, u32 imageSize, const void* image) {
    if (imageSize == 0 || !image)
        return FAIL(ISCSI_INVALID_PARAMETER, kChecks,
                    "Exit-SDValidateCardFlashiSCSIBuffer: non-valid input buffer parameters\n");
    const Models models = {is_converged, ISCSI_WRONG_MODEL,
                           "Exit-SDValidateCardFlashiSCSIBuffer: Model not supported, model = %#x\n"};
    return call({__func__, kExitCallRc, {}, models}, handle, [&](Slot& port) {
        return compare_flash_with(port, {static_cast<const u8*>(image), imageSize});
    });
}

u32 SDTestNVRAMFlashWrite(u32 handle, u8 regionCode) {
    return change({__func__}, handle, [&](Slot& port) { return test_flash_write(port, regionCode); });
}

u32 SDChecksumBootCode(u32 handle) { return call({__func__, kExitStatusRet}, handle, checksum_boot_code); }

u32 SDEraseBootCode(u32 handle) {
    const Models models = {is_first_generation, ISCSI_WRONG_MODEL,
                           "Exit: SDEraseBootCode - Unsupported HBA Model %x\n", kDetails};
    return change({__func__, kExitStatusRet, {}, models}, handle, erase_boot_code);
}

u32 SDGetiSCSIBootVersions(u32 handle, IscsiBootVersions* versions) {
    if (!versions) return FAIL(ISCSI_INVALID_PARAMETER, kChecks, "SDGetiSCSIBootVersions: Null parameter\n");
    *versions = {"NA", "NA", "NA"};
    const Models models = {is_converged, ISCSI_FAILED,
                           "SDGetiSCSIBootVersions: Wrong API for CV7xxx Series Adapters\n"};
    return call({__func__, kExit, {}, models}, handle,
                [&](Slot& port) { return get_boot_versions(port, *versions); });
}

u32 SDGetCNACardVersions(u32 handle, SubcomponentVersions* versions) {
    const Models models = {
        is_converged, ISCSI_WRONG_MODEL,
        "Exit: SDGetCNACardVersions: ret = 2000009b (Feature not supported on this HBA model)\n", kDetails};
    return call({__func__, kExitRetText, {versions}, models}, handle,
                [&](Slot& port) { return get_card_versions(port, *versions); });
}

u32 SDGetImageModel(u32, const char* imagePath, IscsiImageModel* imageModel) {
    return locked({__func__, kExitCommaRet, {imagePath, imageModel}}, trace::device(),
                  [&] { return get_image_model(imagePath, *imageModel); });
}

u32 SDGetFileImageVerV2(u32 hbaModel, const char* imagePath, char imageVersion[32]) {
    if (hbaModel == 0 || !imagePath || !imageVersion) return ISCSI_INVALID_PARAMETER;
    return unlocked(
        [&] { return get_file_version(hbaModel, imagePath, std::span<char, 32>(imageVersion, 32)); });
}

u32 SDGetBufferFlashVersions(u32 imageSize, const u8* image, SubcomponentVersions* versions) {
    return traced(__func__, kExitRetText, [&] {
        return imageSize && image && versions ? get_image_versions({image, imageSize}, *versions)
                                              : ISCSI_INVALID_PARAMETER;
    });
}

u32 SDGetFileFlashVersions(SubcomponentVersions* versions, const char* imagePath) {
    return traced(__func__, kExitRetText, [&] {
        if (!versions || !imagePath || !*imagePath) return ISCSI_INVALID_PARAMETER;
        std::vector<u8> image;
        if (Status status = read_image_file(imagePath, image, ISCSI_FILE_ERROR,
                                            "SDGetFileFlashVersions: Could not open image %s !\n", kChecks))
            return status;
        *versions = {};
        return image.empty() ? ISCSI_INVALID_PARAMETER : get_image_versions(image, *versions);
    });
}

u32 SDGetFlashFileSupportedAdapterInfo(const char* imagePath,
                                       CVFU_IMAGE_SUPPORTED_ADAPTER_ENTRY* adapterEntries, u32 maxEntries,
                                       u32* entryCount, char* chipRevisionText, u32 chipRevisionTextSize) {
    return traced(__func__, kExitCallRc, [&] {
        if (!imagePath || !adapterEntries || !maxEntries || !entryCount || !chipRevisionText ||
            !chipRevisionTextSize)
            return FAIL(ISCSI_WRONG_MODEL, kChecks,  // an odd status for this, but callers know it
                        "Exit - SDGetFlashFileSupportedAdapterInfo(): One or more NULL Input Parameters.\n");
        return get_supported_adapters(imagePath, {adapterEntries, maxEntries}, *entryCount,
                                      {chipRevisionText, chipRevisionTextSize});
    });
}
