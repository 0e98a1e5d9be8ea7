// -xmfgoem: single flash areas from and to files, where adapters are built or serviced. This is the grammar;
// the subjects add their keywords.
#include "cli/commands.h"
#include "core/runtime/log.h"

namespace {

FactoryFamily named_family() {
    if (command.bEnableOrvell) return kFactoryOrvell;
    if (command.bEnableR7V) return kFactoryR7V;
    if (command.bEnableJ9) return kFactoryJ9;
    if (command.bEnableBreska) return kFactoryBreska;
    return command.bEnableTamber ? kFactoryTamber : kNoFactoryFamily;
}

const FactoryKeyword* find_keyword(const std::string& given, bool with_region) {
    for (const Subject* subject : subjects())
        for (const FactoryKeyword& row : subject->factory)
            if (row.takes_region == with_region && is_switch(given, row.word)) return &row;
    return nullptr;
}

// Decimal, or hexadecimal with an "x". Read as far as it goes, "2B" would name region 2 and have it
// overwritten.
std::optional<u64> region_number(std::string text) {
    const int radix = std::erase(text, 'x') ? 16 : 10;
    return base::parse_number(text, radix);
}

Operation operation_of(const FactoryKeyword& row, const FactoryRequest& request) {
    if (typed.all_adapters)
        return {.run =
                    [=] {
                        VTCXLogMessage(kDebug, "%s", row.traced_for_all);
                        return row.all ? row.all(request) : report_disabled();
                    },
                .takes_model = !row.changes};
    return {.port =
                [=](SDMDevice& port) {
                    VTCXLogMessage(kDebug, "%s",
                                   row.traced_for_port ? row.traced_for_port : row.traced_for_all);
                    return row.port ? row.port(port, request) : report_disabled();
                },
            .takes_model = !row.changes};
}

Parsed parse_factory() {
    if (word_count() < 4) return refuse_missing_input();
    if (ParseHBAId(word(2)) || word_count() > 5) return refuse_word(kOptionUnrecognized, word(3));
    const bool with_region = word_count() == 5;
    const FactoryKeyword* row = find_keyword(word(3), with_region);
    if (!row && with_region && !find_keyword(word(3), false)) return {};
    if (!row) return refuse_word(kOptionUnrecognized, word(3));
    const std::optional<u64> region = with_region ? region_number(base::lower(word(4))) : 0;
    if (!region) return refuse_word(kOptionValueUnrecognized, word(4));
    return choose(operation_of(*row, {.file = file_name(word(word_count())),
                                      .family = named_family(),
                                      .region = static_cast<u32>(std::min<u64>(*region, UINT32_MAX)),
                                      .only_primary = typed.only_primary,
                                      .force = typed.force,
                                      .is_oxa = typed.is_oxa}));
}

void DisplayXMFGOEMModeUsage() {
    print_page(R"(XMFG command line option
USAGE:
      tsxadm -xmfgoem <usage mode> <hba instance>|<hba wwpn>|<all> <option>
             <file name>

      Loads one flash area from a file, or saves it to one. For manufacturing
      and service only: a wrong file leaves an adapter that does not start.
      Example:  tsxadm -xmfgoem -orv 0 --cfs board.dat

      Usage mode:  -orv|/orv  94xx adapter family
                   -r7v, -brk, -tmb and -j9 name the other families. A mode
                   that does not fit the HBA changes nothing, and may say
                   nothing.

      Load     Save   Area
      -------  -----  ----------------------------------------------------------
      --sil           Flash image
      --nvl    --nvs  FC NVRAM
      --fnl    --fns  FCoE NVRAM
      --cfl    --cfs  Board configuration of a converged adapter
      --fbl           FC board configuration
      --fcl           Feature configuration
      --rfl    --rfd  Any region, unchecked; its number (0xBA) precedes the file
               --efd  Flash image as it is: back with --rfl 0xFF
               --fbs  FC board configuration as it is: back with --rfl 0xBA
               --fcs  Feature configuration as it is: back with --rfl 0xA6
      --fcfwl         FC firmware; --fefwl: FCoE firmware; --srl: soft ROM
      --fal           Firmware preload table; --fjl: its jump table
      --lsa           FC serdes area
      --fll           Flash layout table
      --uil           User information
      --lac           Active configuration; --ldc: default configuration
      --ipl           iSCSI parameters; --idl: factory defaults; --dxl: DCBX
      --dre           Erases the iSCSI driver parameters; ignores the file name
      --ecl           E-port parameters
      --rsl           Reset sequence
      --mtl           Mini-dump templates
      --pcl           XTB board configuration; --pcld: for all, from a folder
      --pol           XTB soft ROM
)");
}

constexpr Command kCommands[] = {
    {.words = {"-xmfgoem"}, .parse = parse_factory, .page = {Topic::Factory, DisplayXMFGOEMModeUsage}},
};

// Production lines know these, but nothing stands behind them.
constexpr FactoryKeyword kKeywords[] = {
    {"--ifc", "Populating IFCB from iSCSI factory defaults to all HBAs..",
     "Populating IFCB from iSCSI factory defaults to a specific HBA port..."},
    {"--nvfs", "Saving FC NVRAM from Flash to File..."},
    {"--nvc", "Verifying FC NVRAM..."},
    {"--fnc", "Verifying FCOE NVRAM..."},
    {"--fcc", "Verifying Feature Config Area..", "Verifying Feature Config Area..."},
    {"--fbc", "Verifying FC Board Config Data..."},
    {"--flc", "Verifying Flash Layout Table.."},
    {"--ecc", "Verifying Eport Parameters...", "Verifying Eport Parameters.."},
    {"--cdc", "Verifying Default Config..."},
    {"--cac", "Verifying Active Config..."},
    {"--sic", "Verifying Flash image...", "Verifying Flash image ..."},
    {"--rsc", "Verifying Reset Sequence..."},
    {"--uic", "Verifying User Info Region..."},
    {"--mtc", "Verifying Mini Dump Template..."},
    {"--fac", "Verifying FW Preload Table..."},
};

}  // namespace

const Subject kFactoryCommand = {.commands = kCommands, .factory = kKeywords};
