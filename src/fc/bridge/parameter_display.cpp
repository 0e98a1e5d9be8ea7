// The engine's parameters as text and as XML.
#include "core/runtime/prefs.h"
#include "fc/bridge/engine.h"
#include "fc/bridge/parameters.h"
#include "report/fields.h"

namespace {

struct Shown {
    Value selection, port_type, pause_type, mask_number, mask, format, fc_map, cos, retries, update_time_out,
        time_out;
};

constexpr Field<Shown> kText[] = {
    {"Port Type", &Shown::port_type},
    {"Pause Type", &Shown::pause_type},
    {"Priority Pause Mask", &Shown::mask},
    {"FCoE Config", &Shown::format},
    {"FC MAP", &Shown::fc_map},
    {"FCoE COS", &Shown::cos},
    {"Retry Count", &Shown::retries},
    {"Firmware Update Timeout (100ms)", &Shown::update_time_out},
    {"FCoE Engine Timeout (100ms)", &Shown::time_out},
};

constexpr Field<Shown> kXml[] = {
    {"PortSelection", &Shown::selection},
    {"PortType", &Shown::port_type},
    {"PauseType", &Shown::pause_type},
    {"PriorityPauseMask", &Shown::mask_number},
    {"PriorityPauseBitMask", &Shown::mask},
    {"FCoEConfig", &Shown::format},
    {"FC_MAP", &Shown::fc_map},
    {"RetryCount", &Shown::retries},
    {"FirmwareUpdateTimeout", &Shown::update_time_out},
    {"FCoECOS", &Shown::cos},
    {"VestraTimeout", &Shown::time_out},
};

Value with_key(const char* key, std::string text) {
    return VTCXPreferenceGetKeyValue(key) ? Value(std::move(text)) : std::nullopt;
}

// The two forms spell the flow control differently, and have each their rule for the frame format.
Shown collect(const VestraParams& p, const char* flow_control, bool knows_t11) {
    Shown shown;
    shown.selection = std::to_string(p.PortSelection);
    shown.port_type = p.PortType == 0 ? "Access" : p.PortType == 1 ? "Trunk" : "Unknown";
    shown.pause_type = p.PauseType == kStandardPause ? "Standard Pause" : "Unknown";
    if (p.PauseType == kPriorityFlowControl) {
        shown.pause_type = flow_control;
        shown.mask_number = base::format("0x%x", p.PriorityPauseMask);
        shown.mask = pause_mask_text(p.PriorityPauseMask);
    }
    shown.format = knows_t11 && p.FCoEConfig ? "T11 Rev 0 Frame Format" : "Pre-T11 Frame Format";
    shown.fc_map = with_key(kFcMapKey, fc_map_text(p.FCMap));
    shown.cos = std::to_string(p.FCoECOS);
    shown.retries = with_key(kRetryCountKey, std::to_string(p.RetryCount));
    shown.update_time_out = with_key(kUpdateTimeOutKey, std::to_string(p.FirmwareUpdateTimeOut));
    shown.time_out = with_key(kTimeOutKey, std::to_string(p.VestraTimeOut));
    return shown;
}

}  // namespace

std::string pause_mask_text(u32 mask) {
    std::string text;
    for (int priority = 0; priority < 8; priority++)
        text += base::format(mask >> priority & 1 ? "%d[x] " : "%d[ ] ", priority);
    return text;
}

std::string fc_map_text(u32 map) {
    return base::format("%02X-%02X-%02X", map >> 16 & 0xFF, map >> 8 & 0xFF, map & 0xFF);
}

void PrintVestraParams(const SDMDevice& port, const VestraParams& p, int engine_port) {
    print_title(base::format("FCoE Parameters Port %d", engine_port));
    print_field("Host Name", host_name());
    print_field("HBA Instance", std::to_string(port.DeviceNumber));
    print_model(port);
    print_fields(kText, collect(p, "Priority Flow Control", p.FCoEConfigMin || p.FCoEConfigMax));
}

void XML_EmitVestraParametersSettingInfo(const VestraParams& p) {
    XmlElement engine("Vestra");
    xml_line("<Parameters ");
    xml_fields(kXml, collect(p, "Prioriry Flow Control", p.FCoEConfigMin == 0 && p.FCoEConfigMax == 1), "/>",
               "");
}
