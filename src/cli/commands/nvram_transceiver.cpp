// -dm: what a transceiver measures; -sfp: the PHY before it.
#include "cli/commands.h"
#include "core/runtime/log.h"
#include "fc/nvram/phy/firmware.h"
#include "fc/nvram/phy/hex_file.h"
#include "fc/nvram/phy/settings.h"
#include "fc/nvram/transceiver/display.h"

namespace {

Parsed parse_diagnostics() {
    if (word_count() != 3) return refuse(kOptionValueUnrecognized, kUnrecognized);
    if (auto bad = ParseHBAId(word(2))) return *bad;
    const bool details = is_one_of(word(3), {"det", "details"});
    if (!details && !is_one_of(word(3), {"gen", "general"}))
        return refuse_word(kOptionValueUnrecognized, word(3));
    return inspect(
        {.port =
             [=](SDMDevice& port) { return details ? DisplayDMIDetailsHBA(port) : DisplayDMIGenHBA(port); },
         .all = details ? DisplayDMIDetailsAllHBAs : DisplayDMIGenAllHBAs,
         .refuses = kIoctlDriver,
         .only_shows = true});
}

struct EdcInputs {
    enum { kNone, kLoad, kVersion, kStatus, kSettings } task = kNone;
    u16 address = kFirstPhyAddress;
    std::string file;
    bool gated = true;  // --info runs whatever the preferences say
    bool shows = false;
};

Refusal read_address(const std::string& value, EdcInputs& inputs) {
    std::string digits = base::lower(value.substr(0, 8));
    std::erase(digits, 'x');
    const u64 address = base::parse_number(digits, 16).value_or(0);
    VTCXLogMessage(kDebug, "parseUserEdcInputs: uValue=0x%x", static_cast<u32>(address));
    if (address != kFirstPhyAddress && address != kSecondPhyAddress)
        return refuse(kOptionValueUnrecognized, "Device Address must be 0xA0 or 0xA2!");
    inputs.address = static_cast<u16>(address);
    return {};
}

Refusal read_firmware_file(const std::string& value, EdcInputs& inputs) {
    if (auto bad = check_image_file(value))
        return bad->status == kFileOpenFailed
                   ? refuse(kFileOpenFailed, "Unable to open file '" + value + "'!")
                   : bad;
    if (checkVitessEdcHexFile(value) == kEdcFileUnsupported)
        return refuse(kEdcFileUnsupported, "Incorrect file, please use non-BAV edc firmware file!");
    inputs.task = EdcInputs::kLoad;
    inputs.file = file_name(value);
    return {};
}

Refusal parseUserEdcInputs(const std::string& option, const std::string& value, EdcInputs& inputs) {
    VTCXLogMessage(kDebug, "Param Name=%s Value=%s", option.c_str(), value.c_str());
    VTCXLogMessage(kDebug, "parseUserEdcInputs: %s %s", option.c_str(), value.c_str());
    if (base::same_word(option, "--devaddr")) return read_address(value, inputs);
    if (base::same_word(option, "--load")) return read_firmware_file(value, inputs);
    if (base::same_word(option, "--save")) {  // the PHY cannot be read out: its status is all there is
        inputs.task = EdcInputs::kStatus;
        inputs.shows = true;
        return {};
    }
    if (!base::same_word(option, "--info") || !is_one_of(value, {"version", "status", "config"}))
        return refuse(kOptionValueUnrecognized, kUnrecognized);
    inputs.task = base::same_word(value, "version")  ? EdcInputs::kVersion
                  : base::same_word(value, "status") ? EdcInputs::kStatus
                                                     : EdcInputs::kSettings;
    inputs.gated = false;
    inputs.shows = true;
    return {};
}

Operation operation_of(const EdcInputs& inputs) {
    const u16 address = inputs.address;
    switch (inputs.task) {
        case EdcInputs::kLoad:
            return {
                .port = [=](SDMDevice& port) { return UpdateAdapterEDCChipset(port, address, inputs.file); },
                .all = [=] { return UpdateEDCChipsetAllHBAs(address, inputs.file); }};
        case EdcInputs::kVersion:
            return {.port = [=](SDMDevice& port) { return DisplayAdapterEDCChipsetVersion(port, address); },
                    .all = [=] { return DisplayEDCChipsetVersiontAllHBAs(address); }};
        case EdcInputs::kStatus:
            return {.port = [=](SDMDevice& port) { return DisplayAdapterEDCChipsetStatus(port, address); },
                    .all = [=] { return DisplayEDCChipsetStatusAllHBAs(address); }};
        case EdcInputs::kSettings:
            return {.port = DisplayAdapterEDCSettings, .all = DisplayAllAdapterEDCSettings};
        case EdcInputs::kNone:
            break;
    }
    if (word_count() == 3) return {.run = report_disabled};
    return {.run = [] { return report(kOptionDisabled, "Option is unsupported with selected HBA!"); }};
}

Parsed parse_phy() {
    VTCXLogMessage(kDebug, "argumentCount=%zu", word_count());
    if (word_count() < 3) return refuse_missing_input();
    if (auto bad = ParseHBAId(word(2))) return *bad;
    EdcInputs inputs;
    if (auto bad = read_pairs(
            3, [&](auto& option, auto& value) { return parseUserEdcInputs(option, value, inputs); }))
        return *bad;
    // A last --info may lack its value.
    if ((inputs.shows || is_one_of(word(word_count()), {"--info"})) && !inputs.file.empty())
        return refuse(kOptionUnrecognized, kUnrecognized);
    Operation operation = operation_of(inputs);
    operation.takes_model = inputs.task != EdcInputs::kLoad;
    if (inputs.gated) operation.gate = {"node.hba.utility.edc.enable", {kOffWithPage, kOffWithPage}};
    return choose(operation);
}

constexpr char DMIUsage[] = R"(   -dm <hba instance>|<hba wwpn>|<all> general|gen|details|det
                     - Displays the diagnostics data of the transceiver.
                       Not supported on 2Gb HBAs or with the distributions' own
                       drivers.
)";

void DisplayDMIUsage() {
    print_page(R"(Tranceiver Diagnostics (SFF/SFP DMI)
USAGE:
      tsxadm -dm <hba instance>|<hba wwpn>|<all> gen|general
      tsxadm -dm <hba instance>|<hba wwpn>|<all> det|details

      general displays the module, its readings and their thresholds; details
      displays every field of its memory.
)");
}

void DisplaySFPFirmwareUpdateUsage() {
    print_page(R"(EDC Firmware Options
USAGE:
      tsxadm -sfp <hba instance>|<hba wwpn> --load <file> [--devaddr <address>]
      tsxadm -sfp <hba instance>|<hba wwpn> --info version [--devaddr <address>]
      tsxadm -sfp <hba instance>|<hba wwpn> --info status [--devaddr <address>]
      tsxadm -sfp <hba instance>|<hba wwpn> --info config

      The firmware file is in Intel Hex form. The address is 0xA0 (default) or
      0xA2. The word all may stand for the HBA.
      An update that stops half-way leaves the chip without firmware: run it
      again.
)");
}

constexpr Command kCommands[] = {
    {.words = {"-dm"}, .parse = parse_diagnostics, .page = {Topic::Transceiver, DisplayDMIUsage}},
    {.words = {"-sfp"}, .parse = parse_phy, .page = {Topic::PhyFirmware, DisplaySFPFirmwareUpdateUsage}},
};
constexpr UsageLines kUsage[] = {{Listed::Transceiver, DMIUsage}};

}  // namespace

const Subject kTransceiverCommands = {kCommands, kUsage};
