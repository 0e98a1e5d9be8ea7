// -b and -mbiv: flash images and their versions; and the keywords of -xmfgoem for images and raw regions.
#include "base/text.h"
#include "cli/commands.h"
#include "core/board/board.h"
#include "core/runtime/log.h"
#include "core/runtime/paths.h"
#include "core/runtime/prefs.h"
#include "fc/nvram/images/global.h"
#include "flash/update/dispatch.h"
#include "flash/update/factory.h"
#include "flash/update/result.h"
#include "flash/update/running_set.h"
#include "flash/update/save.h"
#include "flash/update/versions.h"
#include "flash/update/wizard.h"
#include "report/xml.h"

namespace {

// The file behind a switch that may stand anywhere after the adapter; `file` stays when there is none.
Refusal find_file(const char* name, const char* traced, std::string& file) {
    for (std::size_t at = 3; at <= word_count(); ++at) {
        if (!is_switch(word(at), name)) continue;
        if (at == word_count()) return refuse_missing_input();
        u32 size;
        if (measure_file(word(at + 1), size) == kFileOpenFailed)
            return refuse(kFileOpenFailed, "Unable to open file '" + word(at + 1) + "'!");
        file = file_name(word(at + 1));
        VTCXLogMessage(kDebug, traced, file.c_str());
        break;
    }
    return {};
}

Parsed parse_save() {
    if (word_count() != 4) return refuse(kOptionUnrecognized, kUnrecognized);
    auto save = [file = file_name(word(4))](SDMDevice& port) {
        if (!isFCoECNA(port)) return SaveFlashToFile(port, file);
        return report(kHbaFeatureUnsupported, "Option is unsupported with selected HBA (" +
                                                  base::to_text(port.port()) + " - " + model_text(port) +
                                                  ")!");
    };
    return inspect({.port = save, .refuses = kVirtualPorts});
}

Parsed parse_wizard(const std::string& control_file) {
    constexpr FlashMode kModes[] = {FlashMode::ForceWrite, FlashMode::ForceRewrite,
                                    FlashMode::ForceDowngrade};
    if (word_count() != 4 && word_count() != 6) return refuse(kOptionUnrecognized, kUnrecognized);
    if (!is_one_of(word(4), {"0", "1", "2"})) return refuse_word(kOptionUnrecognized, word(4));
    // With a mistyped switch the adapters would be flashed as the default file says.
    if (word_count() == 6 && !is_switch(word(5), "-src")) return refuse_word(kOptionUnrecognized, word(5));
    // The file alone says which adapters are flashed. Whoever names some thinks that the others are safe.
    if (typed.all_adapters && (typed.model != kAnyModel || typed.all_ports))
        return refuse(kOptionUnrecognized, "An update mode cannot be combined with --ports or a model type!");
    const FlashMode mode = kModes[word(4)[0] - '0'];
    const UpdateOptions options = {.only_primary = typed.only_primary};
    return choose(
        {.port =
             [=](SDMDevice& port) { return updateFlashWizardSingleHBA(port, control_file, mode, options); },
         .all = [=] { return updateFlashWizardAllHBAs(control_file, mode, options); },
         .refuses = kVirtualPorts});
}

Refusal request_file(UpdateOptions& request, const std::string& keyword, const std::string& file) {
    const int status = addUserOptionROMRequest(request, keyword, file);
    if (status == kSuccess) return {};
    if (status == kFileOpenFailed)
        return refuse(status, "Unable to open boot/multi-boot image file (" + file + ")!");
    const char* kind = status == kFirmwareFileRefused ? "FW"
                       : status == kBootFileRefused   ? "boot code"
                                                      : "data";
    return refuse(
        status,
        base::format(
            "%s is not an acceptable flash %s file, wrong size and wrong file for this specific adapter!",
            file.c_str(), kind));
}

Refusal check_region_word(const std::string& region) {
    if (is_one_of(region, {"all"})) return {};
    const bool is_boot = is_one_of(region, {"boot"});
    if (!is_boot && !is_one_of(region, {"fw", "fw9400fc", "fw9400fcoe", "fw6800"}))
        return refuse(kFlashRegionReadFailed, "Unknown flash update region!");
    if (VTCXPreferenceGetKeyValue(is_boot ? "node.hba.utility.bootupdate.enable"
                                          : "node.hba.utility.fwupdate.enable"))
        return {};
    return refuse_word(kOptionValueUnrecognized, region);
}

struct ImageUpdate {
    std::string file, global_nvram;
    UpdateOptions options = {
        .model = typed.model, .all_ports = typed.all_ports, .only_primary = typed.only_primary};

    int operator()(SDMDevice& port) const {
        XmlDocument document;
        const int status = DoFlashUpdateAdapterPortFromFile(port, file, options);
        if (!is_updated(status) || global_nvram.empty()) return status;
        return UpdateAdapterGlobalNVRAMFromFile(port, global_nvram);
    }
    int operator()() const {
        XmlDocument document;
        const int status = DoFlashUpdateAllAdaptersFromFile(file, options);
        return status != kSuccess || global_nvram.empty() ? status : DoGlobalNVRAMUpdateAll(global_nvram);
    }
};

// FILE, FILE -gnvl FILE, -rg REGION FILE, or --activate 0|1 FILE.
Refusal read_image_update(ImageUpdate& update) {
    if (word_count() == 3) {
        update.file = file_name(word(3));
        if (auto bad = check_image_file(word(3))) return bad;
        return request_file(update.options, "all", word(3));
    }
    if (word_count() != 5) return refuse(kOptionUnrecognized, kUnrecognized);
    if (auto bad = find_file("-gnvl", "Global nvram file=%s", update.global_nvram)) return bad;
    update.file = file_name(word(update.global_nvram.empty() ? 5 : 3));
    if (!update.global_nvram.empty()) return request_file(update.options, "all", word(3));
    if (is_one_of(word(3), {"-rg"})) {
        if (auto bad = check_region_word(word(4))) return bad;
        return request_file(update.options, word(4), word(5));
    }
    if (!is_one_of(word(3), {"--activate", "-act"}) || !is_one_of(word(4), {"0", "1"}))
        return refuse_word(kOptionUnrecognized, word(3));
    update.options.activate = word(4) == "1";
    addUserOptionROMRequest(update.options, "all", word(5));  // the update says so when it cannot be read
    return {};
}

Parsed parse_flash() {
    if (word_count() < 3) return refuse_missing_input();
    std::string control_file = g_FlashVersionCfgFileName;
    if (auto bad = find_file("-src", "User file=%s", control_file)) return *bad;
    const bool is_save = is_one_of(word(3), {"save", "--save", "/save"});
    if (auto bad = is_save ? parse_one_hba(word(2)) : ParseHBAId(word(2))) return *bad;
    if (is_save) return parse_save();
    if (is_switch(word(3), "-op")) return parse_wizard(control_file);
    ImageUpdate update;
    if (auto bad = read_image_update(update)) return *bad;
    return choose({.port = update,
                   .all = update,
                   .refuses = kVirtualPorts,
                   // Only 66xx adapters have a global NVRAM.
                   .takes_model = update.global_nvram.empty() || typed.model == k66xx,
                   .gate = {"ENABLE_UTILITIES", kStrict}});
}

Parsed parse_versions() {
    if (word_count() < 2) return refuse(kOptionUnrecognized, kUnrecognized);
    if (auto bad = parse_one_hba(word(2))) return *bad;
    if (word_count() > 3) return refuse(kOptionUnrecognized, kUnrecognized);
    const auto display = word_count() == 2                 ? DisplayMBImageVersionFromAdapter
                         : is_switch(word(3), "--crbinit") ? DisplayCRBInitVersionFromAdapter
                         : is_switch(word(3), "--info")    ? DisplayAdapterCurrentFlashStatusRegionInfo
                                                           : nullptr;
    if (display) return inspect({.port = display, .refuses = kVirtualPorts});
    return inspect({.run = [file = file_name(word(3))] { return DisplayMBImageVersionFromFile(file); }});
}

// ---- -xmfgoem ----

// The keyword's own region, or the one that was typed.
template <FlashRegionCode kRegion>
u32 region_of(const FactoryRequest& request) {
    return kRegion != kRegionNone ? kRegion : request.region;
}
template <FlashRegionCode kRegion>
int save_all(const FactoryRequest& request) {
    return XMFGSaveAllAdaptersFlashRegionToFile(region_of<kRegion>(request), request.file);
}
template <FlashRegionCode kRegion>
int save_port(SDMDevice& port, const FactoryRequest& request) {
    return XMFGSaveAdapterFlashRegionToFile(port, region_of<kRegion>(request), request.file);
}
int load_all(const FactoryRequest& request) {
    return XMFGUpdateAllAdaptersFlashRegionFromBinFile(request.region, request.file, request.family);
}
int load_port(SDMDevice& port, const FactoryRequest& request) {
    return XMFGUpdateAdapterFlashRegionFromBinFile(port, request.region, request.file);
}

constexpr FactoryKeyword kKeywords[] = {
    {"--sil", "Flashing Multiboot Image to all HBAs..", "Flashing Multiboot Image to a specific HBA port...",
     XMFGUpdateFlashFromFileToAllHBAs, XMFGUpdateFlashFromFileToHBAPort},
    {"--fcfwl", "Flashing FC Firmware to all HBAs..", "Flashing FC Firmware to a specific HBA port...",
     XMFGUpdateFCFirmwareFromFileToAllHBAs, XMFGUpdateFCFirmwareFromFileToHBAPort},
    {"--fefwl", "Flashing FCoE Firmware to all HBAs..", "Flashing FCoE Firmware to a specific HBA port...",
     XMFGUpdateFCoEFirmwareFromFileToAllHBAs, XMFGUpdateFCoEFirmwareFromFileToHBAPort},
    {"--srl", "Flashing Soft ROM Area to all HBAs..", "Flashing soft ROM Area to a specific HBA port...",
     XMFGUpdateSoftROMFirmwareFromFileToAllHBAs, XMFGUpdateSoftROMFirmwareFromFileToHBAPort},
    only_saving({"--fbs", "Saving FC Board Config to File...", nullptr, save_all<kRegionFcBoardConfig>,
                 save_port<kRegionFcBoardConfig>}),
    only_saving({"--fcs", "Saving feature config from Flash to File...", nullptr,
                 save_all<kRegionFeatureConfig>, save_port<kRegionFeatureConfig>}),
    only_saving({"--efd", "Saving Flash to Files...", "Saving Flash to File...", save_all<kRegionWholeFlash>,
                 save_port<kRegionWholeFlash>}),
    only_saving({"--rfd", "Saving Flash to Files...", "Saving Flash to File...", save_all<kRegionNone>,
                 save_port<kRegionNone>, true}),
    {"--rfl", "Updating Flash to binary file...", nullptr, load_all, load_port, true},
};

// ---- Help ----

constexpr char UtilUsage[] = R"(   -b <hba instance>|<hba wwpn>|<all>  [-rg <all>] <image file>
                     - Updates the flash of the HBA from an image file.
   -b <hba instance>|<hba wwpn>|<all> -op <update mode> [<-src> <template file>]
                     - Updates the flash as a template file prescribes. The
                       default is 'flashcfg.properties' in the installation
                       directory. -b -h explains the update modes.
   -b <hba instance>|<hba wwpn> save <file name>
                     - Saves the flash of the HBA to a file.
                       Flash update is not supported on 2Gb RAVON OEM HBAs.
)";

void DisplayFirmwareUpdateUsage() {
    print_page(R"(Flash Update/Save
USAGE:
      tsxadm -b <all>|<hba instance>|<hba wwpn> [-rg <all>] <image file> 
             [<model type>] [--ports]
      tsxadm -b <all>|<hba instance>|<hba wwpn> <-op> <update mode>
             [-src <template file>]
      tsxadm -b <hba instance>|<hba wwpn> save <image file>

      Update mode:  0  Override: update every adapter that the template names.
                    1  Update adapters at or below the template's revision.
                    2  Bring all adapters to the template's revision, newer ones
                       too.
      Model type:   --65xx --66xx --92xx --93xx --67xx --94xx --675x --68xx
                    Only adapters of this type are updated.
      --ports       Repeats the update on the other ports of the adapter.
      -rg           Also takes boot or fw, for the boot code or firmware alone.

      The file is checked first, and a refused one changes nothing. Not every
      damage shows: compare its checksum with the maker's. An update may reset
      the HBA: one of 8Gb or less even when the host boots from it.
      When an update fails, repeat it before the host restarts. An interrupt
      waits until the HBA is finished; a second one does not.
      save is for FC HBAs of 8Gb or less.
)");
}

void DisplayGetAdapterFlashRegionVersionUsage() {
    print_page(R"(Display Adapter Flash Region Version Option
USAGE:
      tsxadm -mbiv <hba instance>|<hba wwpn> [<option>]

      No option:    the multiboot version in the adapter's flash.
      --crbinit     the CRBinit version.
      --info        which of two image sets is active; with one set, status 255.
      <image file>  the multiboot version of that file.
)");
}

constexpr Command kCommands[] = {
    {.words = {"-b"}, .parse = parse_flash, .page = {Topic::FlashUpdate, DisplayFirmwareUpdateUsage}},
    {.words = {"-mbiv"},
     .parse = parse_versions,
     .page = {Topic::FlashVersions, DisplayGetAdapterFlashRegionVersionUsage}},
};
constexpr UsageLines kUsage[] = {{Listed::Utilities, UtilUsage, "ENABLE_UTILITIES"}};

}  // namespace

const Subject kFlashCommands = {.commands = kCommands, .usage = kUsage, .factory = kKeywords};
