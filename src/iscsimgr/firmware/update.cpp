#include "iscsimgr/firmware/update.h"

#include "iscsimgr/firmware/boot_rom.h"
#include "iscsimgr/firmware/converged.h"
#include "iscsimgr/firmware/first_generation.h"
#include "iscsimgr/ground/features.h"
#include "iscsimgr/port/portal.h"
#include "iscsimgr/route/flash_layout.h"

namespace iscsi {

namespace {
constexpr u32 MinRunningFirmware9320 = 416051;  // 4.16.51

Status may_update(const Slot& port) {
    const ModelTraits model = traits_of(port.hbaModel);
    if (model.update_bit && !feature2(model.update_bit))
        return FAIL(ISCSI_WRONG_MODEL, kDetails,
                    "Exit: SDUpdateiSCSIFW - disabled for 0x%x, featureMask=0x%x\n", model.code,
                    g_ISDApiFeatures.FeatureMask2.load());
    if (model.code != ISCSI_MODEL_9320 || feature2(ISCSI_FEATURE2_UPDATE_OLD_FIRMWARE)) return ISCSI_OK;

    const auto [major, minor, patch, build] = running_firmware(port);
    if (major * 100000 + minor * 1000 + patch >= MinRunningFirmware9320) return ISCSI_OK;
    return FAIL(ISCSI_WRONG_FIRMWARE, kDetails,
                "Exit: SDUpdateiSCSIFW - Cancelled update, running FW Version on card < v4.16.51\n");
}

Status cvutil_flashCorvaneFW(Slot& port, std::vector<u8>& image, u16 option, IscsiUpdateProgress progress) {
    if (option == ISCSI_UPDATE_BOOT_CODE) return update_boot_code(port, image);
    if (!port.converged()) return update_both_firmware_images(port, image);

    const Status status = update_converged(port, image, progress);
    for (Slot& any : globalDevice()) forget_layout(any);  // the card's other ports have the same flash
    if (status != ISCSI_OK)
        TRACE(kErrors, "cvutil_flashCorvaneFW Flash Update Error: %s, rc = %x\n", status_text(status),
              status);
    return status;
}
}  // namespace

Status update(Slot& port, const ImageFile& file, u16 option, IscsiUpdateProgress progress) {
    if (Status refusal = may_update(port)) return refusal;
    if (option == ISCSI_UPDATE_BOOT_ROM) return cvutil_UpdateiSCSIROM(port, file);
    if (!file.content)
        return FAIL(ISCSI_FILE_ERROR, kChecks, "Exit: SDUpdateiSCSIFW: Could not open image %s !\n",
                    file.path);
    std::vector<u8> image = *file.content;
    return cvutil_flashCorvaneFW(port, image, option, progress);
}

Status reset(Slot& port, u32 option) {
    Slot* const other = cvutil_GetOtherPortDevice(port);
    u32 request[2] = {option, 0};
    const Status status = ask(port, both_ways(INT_CC_HBA_RESET, 0, request), tdr::HBAReset, request);
    if (status != ISCSI_OK) return status;
    // With new settings they may have new addresses, and are still the same ports.
    for (Slot* restarted : {&port, other})
        if (base::Mac present; restarted && read_address(*restarted, present) == ISCSI_OK && !present.empty())
            restarted->mac_addr = present;
    return ISCSI_OK;
}

const char* update_step_text(u32 step) {
    constexpr const char* kSteps[] = {
        "",
        "Validating Flash Image File...",
        "Updating Adapter FCoE Boot Code...",
        "Updating Adapter iSCSI Boot Code...",
        "Updating Adapter NIC Boot Code...",
        "Updating Adapter CRBInit...",
        "Updating Adapter BootLoader...",
        "Updating Adapter PEGTune...",
        "Updating Adapter CNA FW...",
        "Updating Adapter VPD...",
        "Adapter Update Complete",
        "Updating Adapter FC Boot Code...",
        "Updating Adapter FCoE FW...",
        "Updating Adapter FC FW...",
        "Updating Adapter FC VPD 0...",
        "Updating Adapter FC VPD 1...",
        "Updating Adapter Minidump Template...",
        "Updating Adapter Reset Sequence...",
    };
    return step < std::size(kSteps) ? kSteps[step] : "";
}

}  // namespace iscsi
