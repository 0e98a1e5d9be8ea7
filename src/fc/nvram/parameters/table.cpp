#include "fc/nvram/parameters/table.h"

#include "core/board/board.h"
#include "core/runtime/log.h"

namespace {

// One given value on its way into the record.
struct Change {
    const SDMDevice& port;
    const UserParameters& given;
    HBAParameters& record;
    const char* name;
    i32 value;

    // What another parameter will be when all are taken.
    i32 coming(const char* other, i32 present) const {
        return static_cast<i32>(RetrieveValueFromUserNVRAMConfig(given, other).value_or(present));
    }
};

// A rule's answer to a value. Without an objection it is taken.
struct Objection {
    enum Kind {
        kNone,
        kPassOver,  // leave the value out and say nothing
        kLeaveOut,  // and say so in the end
        kStop,      // take none at all
    } kind = kNone;
    Told why = {};
};

const Objection kIgnored = {Objection::kPassOver};

Objection stop(int status, std::string why) { return {Objection::kStop, {status, std::move(why)}}; }
Objection invalid(const Change& change) {
    return stop(kHbaParameterInvalid,
                base::format("Invalid HBA parameter setting for HBA instance %d (%s=%d)!",
                             change.port.DeviceNumber, change.name, change.value));
}

std::string not_permitted_text(const SDMDevice& port) {
    return about(port, "Unable to apply new settings to HBA instance %d (%s). Change is not permitted!");
}
Objection not_permitted(const Change& change) {
    return {Objection::kLeaveOut, {kHbaParameterRefused, not_permitted_text(change.port)}};
}

template <bool ChipNvram::*kColumn>
Objection valid_if(const Change& change) {
    return chip_of(change.port).nvram.*kColumn ? Objection() : invalid(change);
}
template <bool ChipNvram::*kColumn>
Objection permitted_if(const Change& change) {
    return chip_of(change.port).nvram.*kColumn ? Objection() : not_permitted(change);
}

bool is_early_chip(const SDMDevice& port) { return Get4GbAnd8GbKXPType(port) == 0; }

Objection fast_loop(i32 rate, i32 connection) {
    if (connection != kLoopOnly) return {};
    if (rate == kRate16Gb)
        return stop(kLoopOnly16gRefused,
                    "Connection Option of Loop Only and Data Rate of 16Gbit/s is not supported!");
    if (rate == kRate32Gb)
        return stop(kLoopOnly32gRefused,
                    "Connection Option of Loop Only and Data Rate of 32Gbit/s is not supported!");
    return {};
}

Objection data_rate(const Change& change) {
    if (chip_of(change.port).nvram.fixed_rate) return not_permitted(change);
    if (isPelmarHBA(change.port)) return stop(kHbaParameterInvalid, not_permitted_text(change.port));
    if (!data_rates(change.port).has(change.value)) return invalid(change);
    return fast_loop(change.value, change.coming("CO", change.record.ConnectionOptions));
}

Objection connection(const Change& change) {
    const ChipNvram& chip = chip_of(change.port).nvram;
    if (!chip.link_options) {
        if (!isCrovexAdapter(change.port)) return {};
        return change.value == kLoopOnly ? kIgnored : invalid(change);
    }
    if (change.value > kLoopPreferred) return invalid(change);
    if (chip.fixed_connection || (isCalvorHBA(change.port) && change.value != kPointToPointOnly))
        return not_permitted(change);
    const i32 rate = change.coming("DR", change.record.DataRate);
    return chip.data_rates.has(rate) ? fast_loop(rate, change.value) : Objection();
}

Objection tape(const Change& change) {
    change.record.EnableFibreChannelConfirm = change.value == 1;
    return {};
}

Objection hard_loop_id(const Change& change) {
    if (!chip_of(change.port).nvram.sets_loop) return invalid(change);
    if (change.record.EnableHardLoopId == 1) return {};  // its row has had its turn
    return stop(kHbaParameterInvalid,
                "Unable to modify Hard Loop ID settings (Enable HardLoop ID option is currently disabled)!");
}

Objection lip_reset(const Change& change) {
    return is_early_chip(change.port) ? Objection() : invalid(change);
}

Objection extended_logging(const Change& change) {
    if (is_early_chip(change.port)) return {};
    return stop(kHbaParameterInvalid,
                base::format("Selected HBA parameter %s is only available with 2G HBAs!", change.name));
}

Objection unsupported(const Change& change) {
    return stop(kHbaParameterInvalid,
                base::format("Specify HBA parameter '%s' is unsupported with HBA instance %u (%s)!",
                             change.name, change.port.DeviceNumber, model_text(change.port).c_str()));
}

Objection operation_mode(const Change& change) {
    if (!chip_of(change.port).nvram.sets_interrupts) return not_permitted(change);
    if (change.value == 0) change.record.InterruptDelayTimer = 0;
    return {};
}

Objection interrupt_delay(const Change& change) {
    if (!chip_of(change.port).nvram.sets_interrupts) return not_permitted(change);
    const bool timed = change.record.OperationMode == 5 || change.record.OperationMode == 6;
    if (timed || (change.value == 0 && RetrieveValueFromUserNVRAMConfig(change.given, "OM"))) return {};
    return stop(
        kHbaParameterInvalid,
        base::format("Unable to change Interrupt Delay setting to %d with current Operation Mode set to 0",
                     change.value));
}

Objection out_of_order(const Change& change) { return is_early_chip(change.port) ? kIgnored : Objection(); }

Objection extended_credits(const Change& change) {
    return isCNAWithLROptionEnable(change.port) ? Objection() : not_permitted(change);
}

struct Row {
    Parameter parameter;
    i32 HBAParameters::*field;
    Objection (*rule)(const Change&) = nullptr;
    int entry_boards = 0;  // the highest kind of isDaskenAdapter() that permits it
};

using P = HBAParameters;
using T = ChipNvram;
// Rules look back at rows above their own. Three messages name other ranges than are taken; scripts know
// them.
// clang-format off
const Row kRows[] = {
    {{"DataRate", "DR", 0, 6, "Data Rate value must be from 0-5!"},
     &P::DataRate, data_rate},
    {{"ConnectionOption", "CO", 0, 3, "Connection option value must be 0-3 for 1Gb HBA or 0-2 for other HBAs!"},
     &P::ConnectionOptions, connection},
    {{"EnableFCTape", "EF", 0, 1, "Enable FC Tape Support value must be 0 or 1!"},
     &P::EnableFibreChannelTapeSupport, tape},
    {{"MaximumLunsPerTarget", "ML", 0, 256, "Maximum LUNs Per Target value must be 0,8,16,32,64,128 or 256!",
      {0, 8, 16, 32, 64, 128, 256}},
     &P::MaxLunsPerTarget},
    {{"EnableHardLoopID", "HL", 0, 1, "Enable HardLoop ID value must be 0 or 1!"},
     &P::EnableHardLoopId, valid_if<&T::sets_loop>},
    {{"HardLoopID", "HD", 0, 125, "HardLoop ID value must be 0-125!"},
     &P::HardLoopId, hard_loop_id},
    {{"FrameSize", "FR", 512, 2048, "Frame Size value must be 512, 1024 or 2048!", {512, 1024, 2048}},
     &P::FrameSize},
    {{"EnableLipFullLogin", "FL", 0, 1, "Enable Lip Full Login value must be 0 or 1!"},
     &P::EnableLipFullLogin, valid_if<&T::sets_loop>},
    {{"EnableLipReset", "LP", 0, 1, "Enable Lip Reset value must be 0 or 1!"},
     &P::EnableLipReset, lip_reset},
    {{"EnableTargetReset", "TR", 0, 1, "Enable Target Reset value must be 0 or 1!"},
     &P::EnableTargetReset},
    {{"EnableExtendedLogging", "EL", 0, 1, "Enable Extended Error Logging value must be 0 or 1!"},
     &P::EnableExtendedLogging, extended_logging, 1},
    {{"ResetDelay", "RD", 0, 255, "Loop Reset Delay value must be 0-255!"},
     &P::LoopResetDelay},
    {{"LoginRetryCount", "LR", 0, 255, "Login Retry Count value must be 0-255!"},
     &P::LoginRetryCount},
    {{"LinkDownTimeout", "LT", 0, 240, "Link Down Time Out value must be 0-240!"},
     &P::LinkDownTimeout},
    {{"LinkDownError", "LD", 1, 0, "Parameter 'Link Down Error' is not supported (Driver/OS limitation)!"},
     &P::LinkDownError, unsupported},
    {{"PortDownRetryCount", "PD", 0, 255, "Port Down Retry value must be 0-255!"},
     &P::PortDownRetryCount},
    {{"ExecutionThrottle", "ET", 0, 65535, "Execution Throttle value must be 1-65535!"},
     &P::ExecutionThrottle, valid_if<&T::sets_throttle>},
    {{"FastErrorReporting", "FE", 1, 0, "Parameter 'Fast Error Reporting' is not supported (Driver/OS limitation)!"},
     &P::FastErrorReporting, unsupported},
    {{"OperationMode", "OM", 0, 6, "Operation Mode value must be 0,5 or 6!", {0, 5, 6}},
     &P::OperationMode, operation_mode},
    {{"InterruptDelayTimer", "ID", 0, 255, "Interrupt Delay Timer value must be 0-255!"},
     &P::InterruptDelayTimer, interrupt_delay},
    {{"EnableBIOS", "EB", 0, 1, "Enable BIOS value must be 0 or 1!"},
     &P::DisableBIOS, nullptr, 2},
    {{"EnableReceiveOutOfOrderFrame", "EO", 0, 1, "Enable Receive Out Of Order Frame value must be 0 or 1!"},
     &P::RecvOutOfOrderDataBit, out_of_order},
    {{"DescendingLoopIDSearch", "DS", 0, 1, "Descending LoopID Search value must be 0 or 1!"},
     &P::DescendingLoopIDSearch, permitted_if<&T::sets_loop_search>},
    {{"EnableLR", "EE", 0, 1, "Enable LR value must be 0 or 1!"},
     &P::EnableLRBit, extended_credits},
    {{"EnableSelectableBoot", "ES", 0, 1, "EnableSelectableBoot value must be 0 or 1!"},
     &P::EnableSelectableBoot, nullptr, 2},
    {{"EnableFabricAssignWWN", "FN", 0, 1, "EnableFabricAssignWWN value must be 0 or 1!"},
     &P::EnableFabricAssignWWN, permitted_if<&T::fabric_assigned>},
    {{"EnableFabricAssignBootLun", "FB", 0, 1, "EnableFabricAssignBootLun value must be 0 or 1!"},
     &P::EnableFabricAssignBootLun, permitted_if<&T::fabric_assigned>},
};
// clang-format on

// Whether a difference in this field is worth a write.
bool is_compared(const Row& row, const SDMDevice& port) {
    if (row.rule == unsupported || row.field == &P::EnableSelectableBoot) return false;
    if (const int kind = isDaskenAdapter(port)) return kind <= row.entry_boards;
    if (row.field == &P::EnableExtendedLogging) return !CoreGetKXP4GbType(port);
    if (row.field == &P::InterruptDelayTimer) return chip_of(port).nvram.link_options;
    const bool of_later_chips = row.field == &P::RecvOutOfOrderDataBit ||
                                row.field == &P::EnableFabricAssignWWN ||
                                row.field == &P::EnableFabricAssignBootLun;
    return !of_later_chips || !is_early_chip(port);
}

Told take_all(const SDMDevice& port, const UserParameters& given, HBAParameters& record) {
    bool taken = false;
    Told answer;
    for (std::size_t i = 0; i < std::size(kRows); ++i) {
        if (!given[i]) continue;
        const Row& row = kRows[i];
        const Change change{port, given, record, row.parameter.name, static_cast<i32>(*given[i])};
        VTCXLogMessage(kDebug, "UpdateUserNVRAMConfig: User Param Name=%s Value=%d", change.name,
                       change.value);
        const Objection objection = isDaskenAdapter(port) > row.entry_boards ? not_permitted(change)
                                    : row.rule                               ? row.rule(change)
                                                                             : Objection();
        if (objection.kind == Objection::kStop) return objection.why;
        if (objection.kind == Objection::kLeaveOut) answer = objection.why;
        if (objection.kind != Objection::kNone) continue;
        record.*row.field = change.value;
        taken = true;
    }
    return taken ? Told{kSuccess, answer.text} : answer;
}

}  // namespace

std::span<const Parameter> hba_parameters() {
    static const auto parameters = [] {
        std::vector<Parameter> all;
        for (const Row& row : kRows) all.push_back(row.parameter);
        return all;
    }();
    return parameters;
}

const Parameter& hba_parameter_row(std::string_view name) {
    return kRows[find_parameter(hba_parameters(), name).value()].parameter;
}

i32 hba_parameter(const HBAParameters& record, std::string_view name) {
    return record.*kRows[find_parameter(hba_parameters(), name).value()].field;
}

void AddUserNVRAMConfig(UserParameters& given, std::string_view name, u32 value) {
    given[find_parameter(hba_parameters(), name).value()] = value;
    VTCXLogMessage(kDebug, "AddUserNVRAMConfig: Added %s=%d", std::string(name).c_str(), value);
}

std::optional<u32> RetrieveValueFromUserNVRAMConfig(const UserParameters& given, std::string_view name) {
    return given[find_parameter(hba_parameters(), name).value()];
}

i32 SearchUserNVRAMConfig(const UserParameters& given, std::string_view word) {
    const auto row = find_parameter(hba_parameters(), word);
    return row && given[*row] ? static_cast<i32>(*given[*row]) : -1;
}

Told UpdateUserNVRAMConfig(const SDMDevice& port, const UserParameters& given, HBAParameters& record) {
    VTCXLogMessage(kDebug, "UpdateUserNVRAMConfig: Enter...");
    VTCXLogMessage(kDebug, "UpdateUserNVRAMConfig: pSize=%zu", std::size(kRows));
    Told answer = take_all(port, given, record);
    VTCXLogMessage(kDebug, "UpdateUserNVRAMConfig: iValidate=%d", answer.status());
    return answer;
}

bool IsConfigChanged(const SDMDevice& port, const UserParameters& given, const HBAParameters& record) {
    for (std::size_t i = 0; i < std::size(kRows); ++i)
        if (given[i] && is_compared(kRows[i], port) && static_cast<i32>(*given[i]) != record.*kRows[i].field)
            return true;
    return false;
}

bool CheckForRebootMsg(const UserParameters& given) {
    VTCXLogMessage(kDebug, "CheckForRebootMsg: Enter....\n");
    bool reboot = false;
    for (std::size_t i = 0; i < std::size(kRows); ++i)
        reboot |= given[i] && kRows[i].field != &P::ExecutionThrottle;
    VTCXLogMessage(kDebug, "CheckForRebootMsg: returns %d....\n", reboot);
    return reboot;
}
