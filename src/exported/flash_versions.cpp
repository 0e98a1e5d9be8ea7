// Versions as lines of text.
#include "hbacli/flash.h"

#include "core/board/board.h"
#include "core/model/host_info.h"
#include "core/model/version_gates.h"
#include "core/runtime/at_work.h"
#include "core/runtime/text.h"
#include "flash/update/versions.h"
#include "port/info/port_text.h"
#include "report/fields.h"

using base::format;

namespace {

void print_adapter_versions(const SDMDevice& port) {
    constexpr u32 kFirmwareKnown = 1, kEfiKnown = 2, kFcodeKnown = 4;
    const DEVICENODEPROPERTY& node = port.DeviceNodeProperty;
    const Chip& chip = chip_of(port);
    std::string boot_code = CleanStr(base::field_text(node.OptionRomVersion));
    if (boot_code.find_first_of("123456789") == boot_code.npos) boot_code = "N/A";
    const std::string efi = node.BIValid & kEfiKnown ? two_parts(node.BIEfiVersion) : "N/A";

    const bool is_itanium = isHostSystemType("ia64");
    if (is_itanium && chip.update_class() > 0)
        print_field("EFI Version", efi);
    else
        print_field(!is_itanium && isFcodeVersion(boot_code) ? "FCode Version" : "BIOS Version", boot_code);
    print_field("Running Firmware Version", running_firmware(port));
    if (chip.flash_versions != FlashVersions::Told) return;
    print_field("Flash BIOS Version", boot_code);
    print_field("Flash FCode Version",
                node.BIValid & kFcodeKnown
                    ? (chip.update_class() > 0 ? two_parts : three_parts)(node.BIFCodeVersion)
                    : "N/A");
    print_field("Flash EFI Version", efi);
    if (!chip.loop_era)
        print_field("Flash Firmware Version",
                    node.BIValid & kFirmwareKnown ? three_parts(node.BIFwVersion) : "N/A");
}

void print_new_versions(const MultibootVersions& v) {
    auto two = [](const char* name, u8 major, u8 minor) {
        dkmoPrint(format("%-34s: %d.%02d", name, major, minor));
    };
    auto three = [](const char* name, u8 major, u8 minor, u8 sub) {
        dkmoPrint(format("%-34s: %d.%02d.%02d", name, major, minor, sub));
    };
    two("BIOS Version", v.NewBiosVersionMajor, v.NewBiosVersionMinor);
    two("FCode Version", v.NewFCodeVersionMajor, v.NewFCodeVersionMinor);
    two("UEFI Version", v.NewEFIVersionMajor, v.NewEFIVersionMinor);
    three("Firmware Version", v.NewRiscFwVersionMajor, v.NewRiscFwVersionMinor, v.NewRiscFwVersionSubMinor);
    two("PXE Boot Version", v.NewPxeBootVersionMajor, v.NewPxeBootVersionMinor);
    two("NIC FCode Version", v.NewNicFCodeVersionMajor, v.NewNicFCodeVersionMinor);
    two("NIC EFI Version", v.NewNicEfiVersionMajor, v.NewNicEfiVersionMinor);
    three("MPI Version", v.NewMpiFwVersionMajor, v.NewMpiFwVersionMinor, v.NewMpiFwVersionSubMinor);
    three("EDC Version", v.NewEdcFwVersionMajor, v.NewEdcFwVersionMinor, v.NewEdcFwVersionSubMinor);
}

void print_image_version(const SDMDevice& port) {
    dkmoPrint("\n    Flash Image (CNA): ");
    MultibootVersions found = {};
    if (chip_of(port).flash.method != FlashUpdateMethod::Kallor)
        dkmoPrint("\tCurrent Version: N/A\n");
    else if (GetExistingCNAFlashImageVersions(port, found) != 0)
        dkmoPrint("N/A\n");
    else
        dkmoPrint(format("\tCurrent Version: v%02d%02d%02d\n", found.ExistingMultibootVersionMajor,
                         found.ExistingMultibootVersionMinor, found.ExistingMultibootVersionSubMinor));
}

template <typename Subject>
int print_if_given(const Subject* subject, void (*print)(const Subject&)) {
    return at_work([=] {
        if (subject) print(*subject);
        return 0;
    });
}

}  // namespace

int DisplayAdapterFlashComponentVersions(SDMDevice* port) {
    return print_if_given(port, print_adapter_versions);
}
void PrintCNAFlashImageVersionFromAdapter(SDMDevice* port) { print_if_given(port, print_image_version); }
int DisplayFlashComponentVersions(const MultibootVersions* versions) {
    return print_if_given(versions, print_new_versions);
}
int DisplayCNAR7VFlashComponentVersions(const MultibootVersions* versions) {
    return DisplayFlashComponentVersions(versions);
}
