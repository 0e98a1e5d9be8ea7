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

Operation operation_of(const FactoryKeyword& row, const FactoryRequest& request) {
    if (command.bAllHBA)
        return {.run = [=] {
            VTCXLogMessage(kDebug, "%s", row.traced_for_all);
            return row.all ? row.all(request) : report_disabled();
        }};
    return {.port = [=](SDMDevice& port) {
        VTCXLogMessage(kDebug, "%s", row.traced_for_port ? row.traced_for_port : row.traced_for_all);
        return row.port ? row.port(port, request) : report_disabled();
    }};
}

Parsed parse_factory() {
    if (word_count() < 4) return refuse_missing_input();
    if (ParseHBAId(word(2)) || word_count() > 5) return refuse_word(kOptionUnrecognized, word(3));
    const bool with_region = word_count() == 5;
    const FactoryKeyword* row = find_keyword(word(3), with_region);
    if (!row) return with_region ? Parsed{} : refuse_word(kOptionUnrecognized, word(3));
    return choose(
        operation_of(*row, {file_name(word(word_count())), named_family(), with_region ? word(4) : ""}));
}

void DisplayXMFGOEMModeUsage() {
    print_page(R"(XMFG command line option
USAGE:
      tsxadm -xmfgoem <usage mode> <option> <hba instance> |<hba wwpn> | <all>        <file name>

      Loads one flash area from a file, or saves it to one. For manufacturing
      and service only: a wrong file leaves an adapter that does not start.
      The adapter stands before the option:  tsxadm -xmfgoem -orv 0 --cfs board.dat
      Usage mode:  -orv|/orv  94xx adapter family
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
