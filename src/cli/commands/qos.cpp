#include "cli/commands/qos.h"

#include <charconv>
#include <cmath>
#include <utility>

#include "base/text.h"
#include "cli/arguments.h"
#include "cli/commands.h"
#include "core/runtime/log.h"
#include "core/runtime/prefs.h"
#include "core/runtime/text.h"
#include "fc/fabric/virtual/fabrics.h"
#include "fc/fabric/virtual/names.h"

namespace {

constexpr char kQosPreference[] = "node.hba.virtual.qos.enable";
constexpr std::size_t kMostGroups = 63;  // further ones are not read

Parsed refuse_value(const std::string& word) { return refuse_word(kOptionValueUnrecognized, word); }
Parsed refuse_name() { return refuse(kVportNameInvalid, "Invalid virtual port WWPN!"); }
Parsed refuse_fabric() { return refuse(kFabricValueInvalid, "Invalid Virtual Fabric number!"); }

Refusal read_priority(const std::string& level, UservPortQoSParameters& request) {
    constexpr std::pair<const char*, i16> kLevels[] = {
        {"low", kLowPriority}, {"medium", kMediumPriority}, {"high", kHighPriority}};
    for (const auto& [name, value] : kLevels) {
        if (!is_one_of(level, {name})) continue;
        request.type = QOS_BY_PRIORITY;
        request.value = value;
        return {};
    }
    return refuse_value(level);
}

// With a point, whatever the user's language.
Refusal read_speed(const std::string& text, UservPortQoSParameters& request) {
    const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), request.value);
    if (error != std::errc() || end != text.data() + text.size() || !std::isfinite(request.value) ||
        request.value == -1)
        return refuse(kOptionValueUnrecognized, "Invalid bandwidth speed value '" + text + "'!");
    VTCXLogMessage(kDebug, "ParsevPortQoSParameters: bandwidthSpeed=%f", request.value);
    request.type = QOS_BY_BANDWIDTH;
    request.bandwidth_type = kAsRate;
    return {};
}

Refusal read_percentage(const std::string& text, UservPortQoSParameters& request) {
    const std::optional<u64> share = base::parse_number(text);
    if (!share || *share > MAX_BW_PERCENTAGE)
        return refuse(kOptionValueUnrecognized, "Invalid bandwidth percentage value '" + text + "'!");
    request.type = QOS_BY_BANDWIDTH;
    request.bandwidth_type = kAsPercent;
    request.value = static_cast<float>(*share);
    return {};
}

template <i16 UservPortQoSParameters::*kFlag>
Refusal read_flag(const std::string& text, UservPortQoSParameters& request) {
    if (text != "0" && text != "1") return refuse_value(text);
    request.*kFlag = text == "1";
    return {};
}

struct Option {
    const char* word;
    Refusal (*read)(const std::string& value, UservPortQoSParameters& request);
    bool is_a_type;  // of which a line has only one
};
constexpr Option kOptions[] = {
    {"--pri", read_priority, true},
    {"--bwspd", read_speed, true},
    {"--bwper", read_percentage, true},
    {"--lock", read_flag<&UservPortQoSParameters::lock>, false},
    {"--enable", read_flag<&UservPortQoSParameters::enable>, false},
};

// The words from one "--vp" up to the next.
Refusal ParsevPortQoSParameters(std::size_t start, std::size_t end, const Option*& type_in_use,
                                std::vector<UservPortQoSParameters>& requests) {
    VTCXLogMessage(kDebug, "ParsevPortQoSParameters: enter... startIndex = %zu", start);
    if (end - start < 4) return refuse_missing_input();
    UservPortQoSParameters request = {{}, kNotGiven, kNotGiven, kNotGiven, kNotGiven, 0, QOS_BW_SPEED_GBPS};
    if (!read_typed_name(word(start + 1), request.WWPN)) return refuse_name();
    for (std::size_t at = start + 2; at < end; at += 2) {
        const Option* option = std::ranges::find_if(
            kOptions, [&](const Option& row) { return is_one_of(word(at), {row.word}); });
        if (option == std::end(kOptions)) return refuse_value(word(at));
        if (option->is_a_type && type_in_use && type_in_use != option)
            return refuse(kOptionUnrecognized, "Detected more than one QoS type in the command line!");
        if (option->is_a_type) type_in_use = option;
        if (auto bad = option->read(word(at + 1), request)) return bad;
        if (option->read == read_speed && is_one_of(word(at + 2), {"Gbps", "Mbps"}))
            request.speed_unit = is_one_of(word(++at + 1), {"Mbps"}) ? QOS_BW_SPEED_MBPS : QOS_BW_SPEED_GBPS;
    }
    requests.push_back(request);
    return {};
}

Parsed parse_virtual_port_groups() {
    const Option* type_in_use = nullptr;
    std::vector<UservPortQoSParameters> requests;
    for (std::size_t start = 3, end; start <= word_count() && requests.size() < kMostGroups; start = end) {
        end = start + 1;
        while (end <= word_count() && !is_one_of(word(end), {"--vp"})) ++end;
        if (auto bad = ParsevPortQoSParameters(start, end, type_in_use, requests)) return *bad;
    }
    return choose({.port = [=](SDMDevice&) { return UpdateVirtualPorts(requests); }});
}

}  // namespace

Refusal read_fabric_group(const std::string& vf, const std::string& number, const std::string& pri,
                          const std::string& level, std::vector<FabricPriority>& requests) {
    if (number.empty() || level.empty()) return refuse(kInputMissing, "Invalid/unsupported value!");
    if (!is_one_of(vf, {"--vf"})) return refuse_value(vf);
    const std::optional<int> fabric = parse_fabric_number(number);
    if (!fabric) return refuse_fabric();
    if (!is_one_of(pri, {"--pri"})) return refuse_value(pri);
    const std::optional<u64> priority = base::parse_number(level);
    if (!priority || *priority > kHighestFabricPriority)
        return refuse(kFabricValueInvalid, "Invalid QoS priority value!");
    requests.push_back({*fabric, static_cast<int>(*priority)});
    return {};
}

namespace {

Parsed parse_fabric_groups() {
    if (word_count() % 4 != 2) return refuse_missing_input();
    std::vector<FabricPriority> requests;
    for (std::size_t at = 3; at < word_count(); at += 4)
        if (auto bad = read_fabric_group(word(at), word(at + 1), word(at + 2), word(at + 3), requests))
            return *bad;
    return choose({.port = [=](SDMDevice& port) { return UpdateVirtualFabrics(port, requests); }});
}

Parsed parse_info() {
    const bool of_fabrics = is_one_of(word(4), {"--vf"});
    if (word_count() != 5 && (word_count() != 6 || of_fabrics))
        return refuse(kOptionValueUnrecognized, kUnrecognized);
    if (of_fabrics) {
        const std::optional<int> fabric = parse_fabric_number(word(5));
        if (!fabric && !is_one_of(word(5), {"all"})) return refuse_fabric();
        return inspect({.port = [=](SDMDevice& port) { return show_fabric_qos(port, fabric); }});
    }
    if (!is_one_of(word(4), {"--vp"})) return refuse_value(word(4));
    std::optional<base::Wwn> name;
    if (parse_vport_name(kListVportQos, word(5), name)) return refuse_name();
    if (word_count() == 6 && !is_one_of(word(6), {"--spd", "--per"})) return refuse_value(word(6));
    const i16 view = is_one_of(word(6), {"--spd"}) ? kAsRate : kAsPercent;
    return inspect({.port = [=](SDMDevice& port) { return show_virtual_port_qos(port, name, view); }});
}

Parsed parse_qos() {
    if (word_count() < 3) return refuse_missing_input();
    if (auto bad = parse_one_hba(word(2))) return *bad;
    if (is_one_of(word(3), {"info"})) return parse_info();
    if (is_one_of(word(3), {"--vp"})) return parse_virtual_port_groups();
    return is_one_of(word(3), {"--vf"}) ? parse_fabric_groups() : refuse_value(word(3));
}

constexpr char kVirtualPortPage[] = R"(Virtual Port Quality of Service (QoS)
USAGE:
      tsxadm -qos <hba instance>|<hba wwpn> info --vp <all> [--per|--spd]
      tsxadm -qos <hba instance>|<hba wwpn> info --vp <vport wwpn> [--per|--spd]
      tsxadm -qos <hba instance>|<hba wwpn> {--vp <vport wwpn>
             --pri <priority>|--bwspd <speed> [Gbps|Mbps]|--bwper <percent>|
             --lock <lock op>|--enable <enable op>}

      <priority> is low, medium or high; <speed> is in Gbps by default;
      <lock op> and <enable op> are 0 or 1. One command sets priorities, speeds
      or percentages, not a mix of them. Only lock and enable are stored, and no
      setting reaches the adapter.
)";

constexpr char kVirtualFabricPage[] = R"(
Virtual Fabric Quality of Service (QoS)
USAGE:
      tsxadm -qos <hba instance>|<hba wwpn> info --vf <all>
      tsxadm -qos <hba instance>|<hba wwpn> info --vf <vport wwpn>
      tsxadm -qos <hba instance>|<hba wwpn> {--vf <vf number> --pri <priority>}

      <priority> is 0 to 7. info --vf takes the number of the virtual fabric.
)";

void DisplayQoSUsage() {
    if (!VTCXPreferenceGetKeyValue(kQosPreference))
        return print_page(
            "Quality of Service (QoS)\nUSAGE:\n      This feature is not available on current OS "
            "platform.\n");
    const bool with_fabrics = VTCXPreferenceGetKeyValue("node.hba.virtual.vf.enable");
    print_page(std::string(kVirtualPortPage) + (with_fabrics ? kVirtualFabricPage : ""));
}

constexpr Command kCommands[] = {
    {.words = {"-qos"},
     .gate = {kQosPreference, kPreferenceWithPage},
     .parse = parse_qos,
     .page = {Topic::Qos, DisplayQoSUsage}},
};

}  // namespace

const Subject kQosCommands = {kCommands};
