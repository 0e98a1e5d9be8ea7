#include "iscsimgr/firmware/versions.h"

#include <cstdlib>

#include "iscsimgr/firmware/flash_host.h"
#include "iscsimgr/firmware/image_file.h"
#include "iscsimgr/records/download_header.h"
#include "iscsimgr/route/flash_areas.h"

namespace iscsi {

namespace {
struct Component {
    const char* name;
    char (CVFU_FW_IMAGE_VERSIONS::*from)[24];
    char (SubcomponentVersions::*to)[32];
};
#define COMPONENT(name) \
    { #name "=", &CVFU_FW_IMAGE_VERSIONS::name, &SubcomponentVersions::name }
constexpr Component kComponents[] = {
    COMPONENT(MultiBootVersion),
    COMPONENT(MultiBootVersionF2),
    COMPONENT(FCFirmwareVersion),
    COMPONENT(FCoEFirmwareVersion),
    COMPONENT(NICFirmwareVersion),
    COMPONENT(NicBiosBoot),
    COMPONENT(NicFCodeBoot),
    COMPONENT(NicEFIBoot),
    COMPONENT(FCBiosBoot),
    COMPONENT(FCFCodeBoot),
    COMPONENT(FCEFIBoot),
    COMPONENT(FCoEBiosBoot),
    COMPONENT(FCoEFCodeBoot),
    COMPONENT(FCoEEFIBoot),
    COMPONENT(iSCSIBiosBoot),
    COMPONENT(iSCSIFCodeBoot),
    COMPONENT(iSCSIEFIBoot),
    COMPONENT(CRBInit),
    COMPONENT(PegTune),
    COMPONENT(BootLoader),
};

void xferCvfuVerToIscsiMgrVer(const CVFU_FW_IMAGE_VERSIONS& found, SubcomponentVersions& versions) {
    TRACE(kDetails, "\n");
    TRACE(kDetails, "iscsiMgrAPI Output Subcomponent Versions:\n");
    for (const auto& [name, from, to] : kComponents) {
        base::set_field(versions.*to, base::field_text(found.*from).substr(0, 23));
        TRACE(kDetails, "    %-21s%s\n", name, versions.*to);
    }
}

Status show_version(const Slot& port, FlashArea area, char (&text)[128]) {
    std::vector<u8> head;
    if (Status status = cvutil_GetFLASH(port, area, head))
        return FAIL(status, kErrors, "Exit: SDGetHbaDeviceFirmwarePropertyiSCSI, GetFlash failed, rc = %d\n",
                    status);
    base::set_field(text, shown_firmware_version(port.hbaModel, head));
    return ISCSI_OK;
}
}  // namespace

Status get_firmware_property(const Slot& port, HbaFirmwareProperty& firmware) {
    firmware = {};
    if (Status status = show_version(port, FlashArea::PrimaryFirmware, firmware.PrimaryVersion))
        return status;
    return show_version(port, FlashArea::SecondaryFirmware, firmware.SecondaryVersion);
}

Status get_card_versions(Slot& port, SubcomponentVersions& versions) {
    CVFU_FW_IMAGE_VERSIONS found{};
    FlashPortId id(port);
    const CVFU_STATUS status =
        cvfuGetFlashVersions(id, port.DeviceID, chip_revision(port, "SDGetCNACardVersions"), &found);
    xferCvfuVerToIscsiMgrVer(found, versions);
    return static_cast<Status>(status);
}

Status get_image_versions(base::Bytes image, SubcomponentVersions& versions) {
    CVFU_FW_IMAGE_VERSIONS found{};
    const CVFU_STATUS status =
        cvfuGetFirmwareImageVersion(&found, static_cast<int>(image.size()), image.data());
    xferCvfuVerToIscsiMgrVer(found, versions);
    return static_cast<Status>(status);
}

Status get_image_model(const char* path, IscsiImageModel& result) {
    std::vector<u8> file;
    if (Status status =
            read_image_file(path, file, ISCSI_BAD_FILE_NAME, "SDGetImageModel: bad filename = %s\n", kChecks))
        return status;
    const auto header = read_download_header(file);
    if (!header || header->model == 0)
        return FAIL(ISCSI_WRONG_IMAGE, kChecks, "SDGetImageModel: bad image\n");
    result.model = header->model;
    give_text(result.version, header->version.size() + 1, header->version);
    return ISCSI_OK;
}

Status get_file_version(u32 model, const char* path, std::span<char, 32> version) {
    std::vector<u8> file;
    if (Status status = read_image_file(path, file)) return status;
    if (is_converged(model)) {
        CVFU_FW_IMAGE_VERSIONS found{};
        const CVFU_STATUS status =
            cvfuGetFirmwareImageVersion(&found, static_cast<int>(file.size()), file.data());
        std::copy_n(found.MultiBootVersion, 16, version.begin());
        return static_cast<Status>(status);
    }
    if (!is_first_generation(model)) return ISCSI_INVALID_PARAMETER;
    const auto release = release_version(model, file);
    if (!release) return ISCSI_WRONG_IMAGE;
    std::ranges::fill(version.last(16), '0');
    std::ranges::copy(*release, version.last(16).begin());
    return ISCSI_OK;
}

Status get_supported_adapters(const char* path, std::span<CVFU_IMAGE_SUPPORTED_ADAPTER_ENTRY> entries,
                              u32& count, std::span<char> chip_revisions) {
    count = 0;
    std::vector<u8> file;
    if (Status status = read_image_file(path, file)) return status;
    cvfuISCSIInit();
    CVFU_IMAGE_SUPPORTED_ADAPTER_ENTRY* list = nullptr;
    char* text = nullptr;
    const CVFU_STATUS status = cvfuGetFirmwareImageSupportedAdaptersV3(&list, &count, &text, file.data(),
                                                                       static_cast<u32>(file.size()));
    TRACE(kDetails, "SDGetFlashFileSupportedAdapterInfo(), *pCardCount=%d\n", count);

    count = list ? static_cast<u32>(std::min<std::size_t>(count, entries.size())) : 0;
    std::copy_n(list, count, entries.begin());
    give_text(chip_revisions.data(), std::min<std::size_t>(chip_revisions.size(), 24), text ? text : "");
    std::free(list);
    std::free(text);
    return cnaCVFUStatusToIscsiMgrStatus(status);
}

}  // namespace iscsi
