// Keywords of -cna and -xmfgoem: information, bridging, counters and MPI configuration of converged adapters.
#include "cli/commands.h"
#include "cli/commands/cna.h"
#include "cli/commands/monitors.h"
#include "cna/bridging.h"
#include "cna/factory.h"
#include "cna/general_info.h"
#include "cna/monitor.h"
#include "cna/mpi_table.h"
#include "cna/tlvs.h"

namespace {

constexpr std::size_t kFirstPair = 5;

Parsed refuse_form() { return refuse(kOptionValueUnrecognized, kUnrecognized); }

Parsed parse_information() {
    if (word_count() > 4) return refuse_form();
    return inspect(
        {.port = [](SDMDevice& port) { return DisplayCNAGeneralInfo(port); }, .serves = is_supported});
}

Parsed parse_update() {
    std::string file;
    if (auto bad = cna_existing_file(file)) return *bad;
    return choose({.port = [=](SDMDevice& port) { return UpdateAdapterMpiCfgFromDatFile(port, file); },
                   .all = [=] { return UpdateAllAdaptersWithMpiCfgFile(file); },
                   .serves = is_supported_kallor});
}

Parsed parse_save() {
    std::string file;
    if (auto bad = cna_file(file)) return *bad;
    return inspect({.port = [=](SDMDevice& port) { return SaveAdapterMpiCfgToDatFile(port, file); },
                    .serves = is_supported_kallor});
}

Refusal ParseNicMpiParameterInputs(const std::string& name, const std::string& value, UserParameters& given) {
    if (!read_parameter(name, value, given)) return {};
    return refuse(kOptionValueUnrecognized, "Invalid FCoE parameter setting (" + name + "=" + value + ")!");
}

Parsed parse_bridging() {
    if (base::same_word(word(4), "--info") && word_count() == 4)
        return inspect({.port = [](SDMDevice& port) { return DisplayNicMpiParameters(port); }});
    if (!base::same_word(word(4), "--set")) return refuse_form();
    if (word_count() % 2 != 0) return refuse_missing_input();
    UserParameters given(mpi_parameters());
    if (auto bad = read_pairs(kFirstPair, [&](auto& name, auto& value) {
            return ParseNicMpiParameterInputs(name, value, given);
        }))
        return *bad;
    return choose({.port = [=](SDMDevice& port) { return SetCNADataCenterBridgingParameters(port, given); }});
}

Parsed parse_monitor() {
    if (!base::same_word(word(4), "--dce")) return refuse_form();
    if (word_count() % 2 != 0) return refuse_missing_input();
    if (auto bad = read_monitor_settings(kFirstPair, kDceSettings)) return *bad;
    return inspect({.port = StartGetCnaStatisticsData, .serves = is_supported});
}

Parsed parse_tlvs() {
    if (word_count() < 4) return refuse_form();
    if (!is_one_of(word(4), {"--detail", "--raw"})) return refuse_word(kOptionValueUnrecognized, word(4));
    const TlvForm form = base::same_word(word(4), "--raw") ? TlvForm::Raw : TlvForm::Decoded;
    return inspect({.port = [=](SDMDevice& port) { return GetCnaDcbxParametersInfo(port, form); },
                    .serves = is_supported});
}

constexpr CnaKeyword kCnaKeywords[] = {
    {"--geninfo", parse_information}, {"--updatecfg", parse_update}, {"--savecfg", parse_save},
    {"--dcb", parse_bridging},        {"--mon", parse_monitor},      {"--tlv", parse_tlvs},
};

constexpr FactoryKeyword kFactoryKeywords[] = {
    {"--ecl", "Flashing EPort Parameters to all HBAs..",
     "Flashing EPort Parameters to a specific HBA port...", XMFGUpdateEportParamsFromFileToAllHBAs,
     XMFGUpdateEportParamsFromFileToHBAPort},
    {"--dxl", "Flashing ISCSI DCBX parameters to all HBAs..",
     "Flashing ISCSI DCBX parameters to a specific HBA port...", XMFGUpdateDCBXParametersFromFileToAllR7VHBAs,
     XMFGUpdateDCBXParametersFromFileToR7VHBAPort},
};

}  // namespace

const Subject kConvergedCommands = {.cna = kCnaKeywords, .factory = kFactoryKeywords};
