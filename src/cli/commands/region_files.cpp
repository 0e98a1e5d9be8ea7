// -u, -sp, -pcl, and keywords of -cna and -xmfgoem: parameter regions of the flash, to and from files.
#include "cli/commands/cna.h"
#include "cli/commands/factory.h"
#include "core/runtime/writing.h"
#include "flash/regions/areas/iscsi.h"
#include "flash/regions/areas/xtb.h"
#include "flash/regions/factory.h"
#include "flash/regions/tables/load.h"
#include "flash/regions/tables/save.h"
#include "flash/regions/tables/versions.h"

namespace {

// The three commands have the same forms.
struct TableForms {
    Operation (*load)(const std::string& file);
    Operation (*save)(const std::string& file);
    Operation version;
};

Parsed parse_table(const TableForms& forms) {
    if (word_count() < 3) return refuse_missing_input();
    const bool save = base::same_word(word(3), "save");
    if (auto bad = save ? parse_one_hba(word(2)) : ParseHBAId(word(2))) return *bad;
    if (word_count() == 3 && base::same_word(word(3), "/version")) return inspect(forms.version);
    if (word_count() == 3) return choose(forms.load(file_name(word(3))));
    if (word_count() > 4) return refuse(kOptionUnrecognized, kUnrecognized);
    return save ? inspect(forms.save(dat_file_name(word(4))))
                : refuse(kOptionValueUnrecognized, kUnrecognized);
}

Parsed parse_preload() {
    if (word_count() == 4 && base::same_word(word(3), "debug"))
        return ParseHBAId(word(2)).value_or(inspect({.run = report_disabled}));
    return parse_table({
        [](const std::string& file) -> Operation {
            return {
                .port = [=](SDMDevice& port) { return UpdateAdapterFirmwareTableFromFile(port, file); },
                .all = [=] { return UpdateFirmwareTableFromFileToAllAdapters(kRegionPreloadTable, file); }};
        },
        [](const std::string& file) -> Operation {
            return {.port = [=](SDMDevice& port) { return SaveAdapterFirmwareTableToFile(port, file); }};
        },
        {.port = DisplayAdapterFwPreloadTablesVersion},
    });
}

Parsed parse_serdes() {
    return parse_table({
        [](const std::string& file) -> Operation {
            return {.port = [=](SDMDevice& port) { return UpdateAdapterSerdesRegionFromFile(port, file); },
                    .all = [=] { return UpdateSerdesTableToAllHBAsFromFile(file); }};
        },
        [](const std::string& file) -> Operation {
            return {.port = [=](SDMDevice& port) { return SaveAdapterSerdesRegionToFile(port, file); }};
        },
        {.port = DisplayAdapterSerdesTablesVersion},
    });
}

Parsed parse_xtb() {
    static constexpr auto not_there = [](auto&...) { return tell({kOptionDisabled}); };
    return parse_table({
        [](const std::string& file) -> Operation {
            const bool force = typed.force;
            return {
                .port =
                    [=](SDMDevice& port) { return UpdateAdapterXTBBoardConfigFromFile(port, file, force); },
                .all = [=] { return UpdateXTBBoardConfigFromFileCmdLineToAllHBAs(file, force); },
                .refuses = kVirtualPorts};
        },
        [](const std::string&) -> Operation { return {.port = not_there, .refuses = kVirtualPorts}; },
        {.port = DisplayXTBBrdCfgVersionFromAdapter, .all = not_there, .refuses = kVirtualPorts},
    });
}

constexpr char FirmwarePreloadTableUsage[] = R"(   -u <hba instance>|<hba wwpn> <file name>
                     - Loads the firmware preload table from a file.
   -u <hba instance>|<hba wwpn> save <file name>
                     - Saves the firmware preload table to a file.
   -u <hba instance>|<hba wwpn> /version
                     - Displays the version of the table. It needs an 8Gb/16Gb
                       HBA.
)";

constexpr char FirmwareSerdesTableUsage[] = R"(   -sp <hba instance>|<hba wwpn> <file name>
                     - Loads the firmware serdes table from a file.
   -sp <hba instance>|<hba wwpn> save <file name>
                     - Saves the firmware serdes table to a file.
   -sp <hba instance>|<hba wwpn> /version
                     - Displays the version of the table. It applies to 8Gb/16Gb
                       mezzanine and blade adapters.
)";

void DisplayFirmwareTableUsage() {
    print_page(R"(Firmware Preload Table Update/Save
USAGE:
      tsxadm -u <hba instance>|<hba wwpn>|<all> <file name>
      tsxadm -u <hba instance>|<hba wwpn> save <file name>
      tsxadm -u <hba instance>|<hba wwpn> /version

      A file is loaded only when its checksum line is right for its values. The
      HBA is then reset. A saved file ends in .dat.
)");
}

void DisplayFirmwareSerdesTableCmdUsage() {
    print_page(R"(Firmware Serdes Table Options
USAGE:
      tsxadm -sp <hba instance>|<hba wwpn> <file name>
      tsxadm -sp <hba instance>|<hba wwpn> save <file name>
      tsxadm -sp <hba instance>|<hba wwpn> /version

      A new table takes effect at the next reboot. With all in place of the HBA
      it goes to each HBA that it fits. A saved file ends in .dat.
)");
}

void DisplayAdapterXTBBrdCfgUsage() {
    print_page(R"(XTB board config usage
USAGE:
      tsxadm -pcl <hba instance>|<hba wwpn>|<all> <file name>
      tsxadm -pcl <hba instance>|<hba wwpn> save <file name>
      tsxadm -pcl <hba instance>|<hba wwpn> /version

      For 676x/68xx HBAs only. Without --force, only a file of a newer version
      is loaded.
      save is not available: it writes nothing and ends with 136.
)");
}

constexpr Command kCommands[] = {
    {.words = {"-u"},
     .gate = {"node.hba.utility.fwtable.enable", kPreferenceWithPage},
     .parse = parse_preload,
     .page = {Topic::PreloadTable, DisplayFirmwareTableUsage}},
    {.words = {"-sp"},
     .parse = parse_serdes,
     .page = {Topic::SerdesTable, DisplayFirmwareSerdesTableCmdUsage}},
    {.words = {"-pcl"}, .parse = parse_xtb, .page = {Topic::XtbConfiguration, DisplayAdapterXTBBrdCfgUsage}},
};
constexpr UsageLines kUsage[] = {{Listed::PreloadTable, FirmwarePreloadTableUsage},
                                 {Listed::SerdesTable, FirmwareSerdesTableUsage}};

template <auto kRead, auto kOperation>
Parsed parse_for_r7v() {
    std::string file;
    if (auto bad = kRead(file)) return *bad;
    return choose({.port = [=](SDMDevice& port) { return kOperation(port, file); },
                   .serves = is_supported_r7v,
                   .takes_model = kRead != cna_existing_file});
}

template <auto kLoad>
int telling(const SDMDevice& port, const DataFile& file) {
    const WritingAdapter writing;
    return tell(kLoad(port, file));
}

constexpr CnaKeyword kCnaKeywords[] = {
    {"--savebrdcfg", parse_for_r7v<cna_file, SaveAdapterBrdCfgToDatFile>},
    {"--updatebrdcfg", parse_for_r7v<cna_existing_file, UpdateAdapterBrdCfgFromDatFile>},
    {"--updateiscsifd",
     parse_for_r7v<cna_existing_file, telling<UpdateAdapterIscsiFactoryDefaultsFromDatFile>>},
    {"--updateiscsipara", parse_for_r7v<cna_existing_file, telling<UpdateAdapterIscsiParametersFromDatFile>>},
};

constexpr char kXtbForAll[] = "Flashing XTB Board Config to all HBAs..";
constexpr char kXtbForPort[] = "Flashing XTB Board Config to a specific HBA port...";

// clang-format off
constexpr FactoryKeyword kFactoryKeywords[] = {
    form_keyword<XMFGUpdateCNABoardConfigRegionFromFile>("--cfl",
        "Flashing Board Config to all HBAs...", "Flashing Board Config to a specific HBA port..."),
    only_saving(form_keyword<kSaveCnaBoardConfig>("--cfs",
        "Saving CNA Board Config to files..", "Saving CNA Board Config to a file...")),
    form_keyword<XMFGUpdateFirmwarePreloadTableFromFile>("--fal",
        "Flashing Firmware Preload table to all HBAs..", "Flashing Firmware Preload table to a specific HBA port..."),
    form_keyword<XMFGUpdatePreloadTableJumpAreaFromFile>("--fjl",
        "Flashing FW Jump Table to all HBAs..", "Flashing FW Jump Table to a specific HBA port..."),
    form_keyword<XMFGUpdateFeatureConfigAreaFromFile>("--fcl",
        "Flashing Feature Config area to all HBAs..", "Flashing Feature Config area to a specific HBA port.."),
    form_keyword<XMFGUpdateFCBoardConfigFromFile>("--fbl",
        "Flashing FC board config table to all HBAs..", "Flashing FC board config table to a specific HBA port..."),
    form_keyword<XMFGUpdateFlashLayoutTableFromFile>("--fll",
        "Flashing Flash Layout Table to all HBAs..", "Flashing Flash Layout Table to a specific HBA port..."),
    form_keyword<XMFGUpdateUserInfoRegionFromFile>("--uil",
        "Flashing User Info region to all HBAs..", "Flashing User Info region to a specific HBA port..."),
    form_keyword<XMFGUpdateDefaultCfgFromFile>("--ldc",
        "Flashing Default Config to all HBAs..", "Flashing Default Config to a specific HBA port..."),
    form_keyword<XMFGUpdateActiveCfgFromFile>("--lac",
        "Flashing Active Config to all HBAs..", "Flashing Active Config to a specific HBA port..."),
    form_keyword<XMFGUpdateFCSerdesAreaFromFile>("--lsa",
        "Flashing FC Serdes Area to all HBAs..", "Flashing FC Serdes Area to a specific HBA port..."),
    form_keyword<XMFGUpdateiSCSIFactoryDefaultsFromFile>("--idl",
        "Flashing iSCSI factory defaults to all HBAs..", "Flashing iSCSI factory defaults to a specific HBA port..."),
    form_keyword<XMFGUpdateiSCSIParametersFromFile>("--ipl",
        "Flashing iSCSI parameters to all HBAs..", "Flashing iSCSI parameters to a specific HBA port..."),
    form_keyword<XMFGEraseiSCSIDriverRegion>("--dre",
        "Erasing IFCB iSCSI Driver Parameters of all HBAs..",
        "Erasing IFCB iSCSI Driver Parameters of a specific HBA port..."),
    form_keyword<kResetSequenceFromFile>("--rsl",
        "Flashing Reset Sequence to all HBAs..", "Flashing Reset Sequence to a specific HBA port..."),
    form_keyword<kMinidumpTemplatesFromFile>("--mtl",
        "Flashing Mini Dump Templates to all HBAs..", "Flashing Mini Dump Templates to a specific HBA port..."),
    form_keyword<kXtbSoftRomFromFile>("--pol",
        "Flashing XTB SoftROM  to all HBAs..", "Flashing XTB Soft ROM to a specific HBA port..."),
    form_keyword<XMFGUpdateXTBBoardConfigFromFile>("--pcl", kXtbForAll, kXtbForPort),
    // For all adapters the word names a folder, for one port a file.
    {"--pcld", kXtbForAll, kXtbForPort,
     [](const FactoryRequest& request) {
         return UpdateXTBBoardConfigFromFileToAllHBAs(request.file, request.family, request.force);
     },
     [](SDMDevice& port, const FactoryRequest& request) {
         return run_factory_form(XMFGUpdateXTBBoardConfigFromFile, port, request);
     }},
};
// clang-format on

}  // namespace

const Subject kRegionFileCommands = {kCommands, kUsage, kCnaKeywords, kFactoryKeywords};
