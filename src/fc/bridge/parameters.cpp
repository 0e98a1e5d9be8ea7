#include "fc/bridge/parameters.h"

#include <array>

#include "core/board/board.h"
#include "core/model/ports.h"
#include "core/runtime/command.h"
#include "core/runtime/prefs.h"
#include "core/runtime/writing.h"
#include "fc/bridge/engine.h"
#include "port/bridge/access.h"
#include "report/report.h"
#include "report/xml.h"

namespace {

constexpr char kNoFormat[] = "FCoE Config value must be 0 or 1!";
constexpr char kNoPauseType[] = "Pause Type value must be 1 (Standard Pause) or 2 (Priority Flow Control)!";

// clang-format off
using P = VestraParams;
constexpr struct {
    EngineParameter number;
    u32 P::*field;
    Parameter given;
} kRows[] = {
    {kEnginePortSelection, &P::PortSelection,     {"PortSelection", "PS", 0, 1, "Port Selection must be 0 or 1!"}},
    {kEnginePortType,      &P::PortType,          {"PortType", "AT", 0, 1, "Port type value must be 0 (Access) or 1 (Trunk)!"}},
    {kEnginePauseType,     &P::PauseType,         {"PauseType", "PT", 1, 2, kNoPauseType}},
    {kEngineCos,           &P::FCoECOS,           {"COS", "CS", 0, 7, "FCoE COS value must be 0-7!"}},
    {kEngineRetryCount,    &P::RetryCount,        {"RetryCount", "RC", 0, 255, "Retry Count value must be 0-255!", {}, kRetryCountKey}},
    {kEngineUpdateTimeOut, &P::FirmwareUpdateTimeOut,
                           {"FwUpdateTimeOut", "UT", 0, 65535, "Firmware Update Timeout value must be 0-65535!", {}, kUpdateTimeOutKey}},
    {kEngineTimeOut,       &P::VestraTimeOut,     {"VestraTimeOut", "MT", 0, 65535, "FCoE Timeout value must be 0-65535!", {}, kTimeOutKey}},
    {kEnginePauseMask,     &P::PriorityPauseMask, {"PriorityPauseMask", "PM", 0, 255}},
    {kEngineFrameFormat,   &P::FCoEConfig,        {"FCoEConfig", "FC", 0, 1, kNoFormat}},
    {kEngineLeastFormat,   &P::FCoEConfigMin,     {"FCoEConfigMin", "FI", 0, 1, kNoFormat}},
    {kEngineMostFormat,    &P::FCoEConfigMax,     {"FCoEConfigMax", "FA", 0, 1, kNoFormat}},
    {kEngineFormatEnable,  &P::FCoEConfigEnable,  {"FCoEConfigEnable", "FE", 0, 1, "FCoE Config Enable value must be 0 or 1!"}},
    {kEngineFcMap,         &P::FCMap,             {"FCMap", "FM", 0, 0xFFFFFF}},
};
// clang-format on
static_assert(std::ranges::is_sorted(kRows, std::less_equal(), [](const auto& row) { return row.number; }));
constexpr auto User_VestraParam_Entry = [] {
    std::array<Parameter, std::size(kRows)> entries{};
    std::ranges::transform(kRows, entries.begin(), [](const auto& row) { return row.given; });
    return entries;
}();

// Places in the engine's reply. Those in pairs are of its ports 0 and 1.
constexpr u64 kCosAt[] = {4, 5}, kPauseTypeAt[] = {6, 7}, kPauseMaskAt[] = {8, 9}, kPortTypeAt[] = {12, 16};
constexpr u64 kTimeOutAt = 148, kUpdateTimeOutAt = 152, kRetryCountAt = 156, kFcMapAt = 157, kFormatAt = 160,
              kMostFormatAt = 161, kLeastFormatAt = 162;
constexpr std::size_t kReplyWithFormat =
    168;  // an engine with a shorter one takes no frame format and no FC-MAP
constexpr u32 kDefaultFcMap = 0x0EFF00;

std::vector<u8> read_parameters(const SDMDevice& port) {
    return engine_information(port, kVestraParameters).Data;
}

std::vector<VestraConfig> requests_for(const VestraParams& p, bool with_format) {
    std::vector<VestraConfig> requests = {{kVestraPortType, p.PortType, 0},
                                          {kVestraPause, p.PortType, p.PauseType | p.PriorityPauseMask << 8}};
    if (with_format) requests.push_back({kVestraFrameFormat, p.FCMap << 8 | p.FCoEConfig, 0});
    requests.push_back({kVestraCos, 0, p.FCoECOS});
    requests.push_back({kVestraTimeouts, p.RetryCount, p.VestraTimeOut | p.FirmwareUpdateTimeOut << 16});
    return requests;
}

int report_unread(int status, const SDMDevice& port) {
    return report_about_engine(status, "Error getting parameter settings of", port);
}

}  // namespace

UserParameters InitializeVestraParamTable() { return UserParameters(User_VestraParam_Entry); }

u32 engine_parameter(const VestraParams& parameters, EngineParameter row) {
    return parameters.*kRows[row].field;
}

std::optional<u32> GetVestraPauseBitMask(std::string_view priorities) {
    u32 mask = 0;
    for (std::string_view word : base::tokens(priorities, "=,\n\r\t")) {
        const auto priority = base::parse_number(base::trim(word));
        if (!priority || *priority > 7) return std::nullopt;
        mask |= 1u << *priority;
    }
    return mask;
}

VestraParams UpdateVestraLocalParams(base::Bytes reply, int engine_port) {
    auto number = [&](u64 at, u64 size = 1) {
        u32 value = 0;
        while (base::holds(reply, at, size) && size > 0) value = value << 8 | reply[at + --size];
        return value;
    };
    const bool second = engine_port != 0;
    VestraParams p;
    p.reply_size = reply.size();
    p.PortSelection = static_cast<u32>(engine_port);
    p.PortType = number(kPortTypeAt[second]);
    p.PauseType = number(kPauseTypeAt[second]);
    p.FCoECOS = number(kCosAt[second]);
    p.PriorityPauseMask = number(kPauseMaskAt[second]);
    p.RetryCount = number(kRetryCountAt);
    p.FirmwareUpdateTimeOut = number(kUpdateTimeOutAt, 2);
    p.VestraTimeOut = number(kTimeOutAt, 2);
    p.FCoEConfig = number(kFormatAt);
    p.FCoEConfigMin = number(kLeastFormatAt);
    p.FCoEConfigMax = number(kMostFormatAt);
    p.FCoEConfigEnable = p.FCoEConfigMin || p.FCoEConfigMax;
    p.FCMap = number(kFcMapAt, 3) ? number(kFcMapAt, 3) : kDefaultFcMap;
    return p;
}

int GetVestraParams(const SDMDevice& port, VestraParams& parameters, int engine_port) {
    if (engine_port != 0 && engine_port != 1) return kEngineParameterReadFailed;
    const SDMDevice* way = port_to_ask_engine(port, engine_port);
    if (!way) return kHbaNotFound;
    const std::vector<u8> reply = read_parameters(*way);
    if (reply.empty()) return kEngineParameterReadFailed;
    parameters = UpdateVestraLocalParams(reply, engine_port);
    return kSuccess;
}

bool IsVestraConfigChanged(const UserParameters& given, const VestraParams& parameters) {
    for (std::size_t row = kEnginePortType; row < kEngineFcMap; row++)
        if (given[row] && *given[row] != parameters.*kRows[row].field) return true;
    return given[kEngineFcMap].has_value();
}

int UpdateUserVestraParamsConfig(const SDMDevice& port, const UserParameters& given,
                                 VestraParams& parameters) {
    for (std::size_t row = 0; row < std::size(kRows); row++) {
        if (!given[row]) continue;
        const Parameter& parameter = kRows[row].given;
        auto refuse = [&](int status, const char* why) {
            return report(status, base::format("%s FCoE parameter settings (%s=%u) %s!", why, parameter.name,
                                               *given[row], instance_and_model(port).c_str()));
        };
        if (parameter.preference && !VTCXPreferenceGetKeyValue(parameter.preference))
            return refuse(kEngineParameterDisabled, "Unsupported");
        if (!parameter.takes(*given[row])) return refuse(kEngineParameterInvalid, "Invalid");
        parameters.*kRows[row].field = *given[row];
    }
    return kSuccess;
}

int UpdateVestraParams(const SDMDevice& port, const VestraParams& parameters, int engine_port) {
    const SDMDevice* way = port_to_engine_port(port, engine_port != 0);
    if (!way || !way->HasAnswered) return kHbaNotFound;
    const std::vector<u8> reply = read_parameters(*way);
    // All are sent each time: what a cut reply, this or the caller's, leaves out would be set to 0.
    if (reply.size() <= kRetryCountAt || reply.size() != parameters.reply_size)
        return kEngineParameterReadFailed;
    const bool takes_format = reply.size() >= kReplyWithFormat;
    const VestraParams old = UpdateVestraLocalParams(reply, engine_port);
    if (!takes_format && (old.FCMap != parameters.FCMap || old.FCoEConfig != parameters.FCoEConfig))
        return kEngineParameterSetFailed;

    WritingAdapter writing;
    if (VestraManage_V2(*way, requests_for(parameters, takes_format)).Status)
        return kEngineParameterSetFailed;
    return engine_information(port, kVestraParameters).Status ? kEngineParameterReadFailed : kSuccess;
}

int DisplayVestraParameters(SDMDevice& port, int engine_port) {
    if (!isFCOeHBA(port)) return report_no_engine(port);
    VestraParams parameters;
    if (const int status = GetVestraParams(port, parameters, engine_port)) return report_unread(status, port);
    XmlDocument document;
    XmlPort element(&port);
    command.xml() ? XML_EmitVestraParametersSettingInfo(parameters)
                  : PrintVestraParams(port, parameters, engine_port);
    return kSuccess;
}

int SetVestraParameters(SDMDevice& port, int engine_port, const UserParameters& given) {
    if (!isAdapterSupported(&port))
        return report(kEngineUnsupported,
                      "Selected FCoE engine is unsupported " + instance_and_model(port) + "!");
    WritingAdapter writing;
    VestraParams parameters;
    if (GetVestraParams(port, parameters, engine_port))
        return report_unread(kEngineParameterReadFailed, port);
    if (const int status = UpdateUserVestraParamsConfig(port, given, parameters)) return status;
    if (UpdateVestraParams(port, parameters, engine_port))
        return report_about_engine(kEngineParameterSetFailed, "Unable to save new settings on", port);
    return report(kSuccess,
                  "Parameter settings have been saved to the FCoE device " + instance_and_model(port) + ".");
}
