#include "fc/nvram/parameters/display.h"

#include "core/board/board.h"
#include "core/model/host_info.h"
#include "core/model/ports.h"
#include "core/model/version_gates.h"
#include "core/runtime/command.h"
#include "core/runtime/prompt.h"
#include "core/runtime/text.h"
#include "fc/nvram/told.h"
#include "port/info/port_text.h"
#include "report/fields.h"

namespace {

using Port = const SDMDevice&;

// --- Which lines a port has. The three forms have always differed a little. ---

bool is_text() { return !command.xml(); }
bool is_first_schema() { return command.xml() && !command.bXmlOutPut2; }

bool always(Port) { return true; }
bool small_image(Port port) { return chip_of(port).nvram_size == kSmallNvram; }
bool has_rate(Port port) { return !is_text() || chip_of(port).nvram.link_options; }
bool has_loop(Port port) { return !is_text() || !isFCoECNA(port); }
bool has_loop_id(Port port) { return has_loop(port) && !isDaskenAdapter(port); }
bool has_frame_order(Port port) { return !small_image(port) && !is_first_schema(); }
bool has_long_range(Port port) { return isCNAWithLROptionEnable(port); }

bool has_bios(Port port) {
    return !isFcodeVersion(CleanStr(base::field_text(port.DeviceNodeProperty.OptionRomVersion))) &&
           (small_image(port) || !isHostSystemType("ia64"));
}
bool has_interrupts(Port port) {
    if (command.bXmlOutPut2) return chip_of(port).nvram.schema2_interrupts;
    return chip_of(port).nvram.shows_interrupts && !isDaskenAdapter(port);
}
bool has_throttle(Port port) {
    if (is_first_schema()) return chip_of(port).nvram.family != kFactoryOrvell;
    return !is_text() || chip_of(port).nvram.shows_throttle;
}

// --- Values in words ---

std::string number(Port, i32 value) { return std::to_string(value); }
std::string enabled(Port, i32 value) { return value == 1 ? "Enabled" : "Disabled"; }

std::string connection(Port, i32 value) {
    constexpr const char* kWords[] = {"0 - Loop Only.", "1 - Point-to-Point Only",
                                      "2 - Loop Preferred, Otherwise Point-to-Point",
                                      "3 - Point-to-Point, Otherwise Loop"};
    return static_cast<u32>(value) < std::size(kWords) ? kWords[value] : "";
}

std::string rate(Port port, i32 value) {
    constexpr const char* kWords[] = {"1 Gbps", "2 Gbps", "Auto", "4 Gbps", "8 Gbps", "16 Gbps", "32 Gbps"};
    if (value == kRate16Gb && isFCoECNA(port)) return "10 Gbps";
    return static_cast<u32>(value) < std::size(kWords) ? kWords[value] : "Unknown";
}

std::string mode(Port, i32 value) {
    if (value == 5) return "5 - Interrupt when Interrupt Delay Timer expires";
    if (value == 6) return "6 - Interrupt when Interrupt Delay Timer expires\n\t\t\t\tor no active I/O";
    return "0 - Interrupt for every I/O completion";
}

bool lacks_fabric_features(Port port) {
    return chip_of(port).nvram.fabric_assigned && isMelvaneFeatureUnSupportedAdapters(port);
}
std::string assigned(Port port, i32 value) {
    const bool known =
        chip_of(port).nvram.fabric_assigned && !lacks_fabric_features(port) && (value == 0 || value == 1);
    return known ? enabled(port, value) : "N/A";
}

using P = HBAParameters;
constexpr struct Line {
    const char *label, *attribute;
    i32 P::*field;
    bool (*shown)(Port);
    std::string (*words)(Port, i32);  // XML has the number
} kLines[] = {
    // clang-format off
    {"Connection Options",            "ConnectionOption",            &P::ConnectionOptions,     always,          connection},
    {"Data Rate",                     "DataRate",                    &P::DataRate,              has_rate,        rate},
    {"Frame Size",                    "FrameSize",                   &P::FrameSize,             always,          number},
    {"Hard Loop ID",                  "HardLoopID",                  &P::HardLoopId,            has_loop_id,     number},
    {"Loop Reset Delay (seconds)",    "LoopResetDelay",              &P::LoopResetDelay,        always,          number},
    {"Enable Host HBA BIOS",          "EnableHostAdapterBIOS",       &P::DisableBIOS,           has_bios,        enabled},
    {"Enable Hard Loop ID",           "EnableHardLoopId",            &P::EnableHardLoopId,      has_loop_id,     enabled},
    {"Enable FC Tape Support",        "FibreChannelTapeSupport",     &P::EnableFibreChannelTapeSupport, always,  enabled},
    {"Operation Mode",                "OperationMode",               &P::OperationMode,         has_interrupts,  mode},
    {"Interrupt Delay Timer (100us)", "IntDelayTimer",               &P::InterruptDelayTimer,   has_interrupts,  number},
    {"Execution Throttle",            "ExecutionThrottle",           &P::ExecutionThrottle,     has_throttle,    number},
    {"Enable Extended Error Logging", "EnableExtendedLogging",       &P::EnableExtendedLogging, small_image,     enabled},
    {"Login Retry Count",             "LoginRetryCount",             &P::LoginRetryCount,       always,          number},
    {"Enable LIP Reset",              "EnableLipReset",              &P::EnableLipReset,        small_image,     enabled},
    {"Port Down Retry Count",         "PortDownRetryCount",          &P::PortDownRetryCount,    always,          number},
    {"Enable LIP Full Login",         "EnableLipFulllogin",          &P::EnableLipFullLogin,    has_loop,        enabled},
    {"Link Down Timeout (seconds)",   "LinkDownTimeout",             &P::LinkDownTimeout,       always,          number},
    {"Enable Target Reset",           "EnableTargetReset",           &P::EnableTargetReset,     always,          enabled},
    {"LUNs Per Target",               "LUNsPerTarget",               &P::MaxLunsPerTarget,      always,          number},
    {"Out Of Order Frame Assembly",   "EnableRecvOutOfOrderDataBit", &P::RecvOutOfOrderDataBit, has_frame_order, enabled},
    {"Enable LR",                     "EnableLR",                    &P::EnableLRBit,           has_long_range,  enabled},
    {"Enable Fabric Assigned WWN",    "EnableFabricAssignedWWN",     &P::EnableFabricAssignWWN, always,          assigned},
    // clang-format on
};

// Some boards run in one way, whatever their NVRAM says.
HBAParameters as_shown(Port port, HBAParameters record) {
    record.DisableBIOS = !record.DisableBIOS;  // users are told the opposite
    if (const int kind = isDaskenAdapter(port)) {
        record.ConnectionOptions = kLoopPreferred;
        record.DataRate = kind == 1 ? kRate2Gb : kRateAuto;
        record.FrameSize = 2048;
    }
    if (isJesmontHBA(port)) record.DataRate = kRate4Gb;
    if (is_text() && isCrovexAdapter(port)) record.ConnectionOptions = kLoopOnly;
    if (is_text() && (isJesmontHBA(port) || isFCoECNA(port))) record.ConnectionOptions = kPointToPointOnly;
    return record;
}

bool show(SDMDevice& port) {
    HBAParameters record;
    if (GetHBAParamsInfo(port, record) != kSuccess) return false;
    const XmlPort element(&port);
    if (command.xml())
        XML_EmitHbaParametersSettingInfo(port, record);
    else
        PrintHBAParamsInfo(port, record);
    return true;
}

int show_one(SDMDevice& port, const Told& failure) {
    const XmlDocument document;
    return show(port) ? kSuccess : report(failure);
}

}  // namespace

void PrintHBAParamsInfo(SDMDevice& port, const HBAParameters& record) {
    if (isVirtualPortHBA(port)) return dkmoPrint(ignored_virtual_port(port).text);
    PrintHBAHeader(port);
    const HBAParameters values = as_shown(port, record);
    for (const Line& line : kLines)
        if (line.shown(port)) print_field(line.label, line.words(port, values.*line.field));
}

int XML_EmitHbaParametersSettingInfo(const SDMDevice& port, const HBAParameters& record) {
    if (isVirtualPortHBA(port)) {
        report_in_place(ignored_virtual_port(port));
        return kVportUnsupported;
    }
    const HBAParameters values = as_shown(port, record);
    xml_line("<Param ");
    for (const Line& line : kLines) {
        if (!line.shown(port)) continue;
        const bool last = line.words == assigned;
        const std::string value =
            last && lacks_fabric_features(port) ? "N/A" : number(port, values.*line.field);
        xml_line(last ? "%s=\"%s\" />" : "%s=\"%s\"", line.attribute, value.c_str());
    }
    return kSuccess;
}

int DisplayHBAParamsInfoByDevNum(SDMDevice& port) {
    return show_one(port, {kNvramReadFailed, about(port, kCannotRetrieve)});
}

int DisplayHBAParamsInfoByDevWWPN(SDMDevice& port) {
    return show_one(port, {kHbaParameterReadFailed, "Unable to retrieve HBA parameters of HBA WWPN " +
                                                        base::to_text(port.port()) + "!"});
}

int DisplayAllHBAParamsInfo() {
    const XmlDocument document;
    int status = kSuccess;
    for (const auto& port : GetMyDeviceList()) {
        if (isVirtualPortHBA(*port) || isFCOeHBA(*port) || isKXP6530(*port)) continue;
        if (is_text()) dkmoPrint(kRule);
        if (!show(*port)) {
            status = kNvramReadFailed;
            report_in_place(
                {status, about(*port, "Option is unsupported with selected HBA (Instance %d - %s)!")});
        }
        if (command.bMenu) press_enter_to_continue();
    }
    if (status != kSuccess && command.xml()) report(status, "Warning: Command completed with errors");
    return status;
}
