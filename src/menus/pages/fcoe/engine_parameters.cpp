// The bridge engine's parameters, shown and changed. Nothing reaches the engine before "Save Changes".
#include <bitset>

#include "core/model/ports.h"
#include "core/runtime/prefs.h"
#include "core/runtime/text.h"
#include "core/runtime/writing.h"
#include "fc/bridge/parameters.h"
#include "menus/frame/headers.h"
#include "menus/frame/notices.h"
#include "menus/frame/prompts.h"
#include "menus/pages/fcoe/engine.h"

namespace menus {
namespace {

constexpr char kTitle[] = "FCoE Parameters Menu";
constexpr u32 kDefaultFcMap = 0x0EFF00;

struct EngineEdits {
    SDMDevice& port;
    int engine_port;
    VestraParams read = {};
    UserParameters pending = InitializeVestraParamTable();

    u32 current(EngineParameter row) const { return pending[row].value_or(engine_parameter(read, row)); }
};

// 0 when a value was chosen.
int choose(EngineEdits& edits, const char* title, EngineParameter row, const std::vector<Choice>& choices,
           u32 current) {
    const Chosen chosen =
        choose_value(title, choices, static_cast<int>(current), fcoe_header(&edits.port, edits.engine_port));
    if (chosen.code == 0) edits.pending[row] = chosen.value;
    return chosen.code == kToPreviousMenu ? kStay : chosen.code;
}

int enter(EngineEdits& edits, EngineParameter row, const char* question, const char* refusal) {
    const Parameter& range = edits.pending.table()[row];
    edits.pending[row] = ask_in_range(question, edits.current(row), range.least, range.most, refusal);
    return kStay;
}

int VestraPortTypeMenu(EngineEdits& edits) {
    return choose(edits, "FCoE Port Type Menu", kEnginePortType, {{"Access", 0}, {"Trunk", 1}},
                  edits.current(kEnginePortType));
}

int VestraPriorityPauseMaskMenu(EngineEdits& edits) {
    auto show = [](u32 mask) {
        const std::string rule = std::string(41, '=') + "\n";
        say("Priority Flow Control Mask\n" + rule + pause_mask_text(mask) + "\n" + rule);
    };
    u32 mask = edits.current(kEnginePauseMask);
    show(mask);
    say(base::format("Enter new Flow Control Mask in binary sequence [%s]: ",
                     std::bitset<8>(mask).to_string().c_str()));
    if (const auto flags = ask_flags()) {
        say("New Priority Flow Control(binary sequence): " + *flags + "\n");
        mask = static_cast<u32>(std::bitset<8>(*flags).to_ulong());
    }
    show(mask);
    edits.pending[kEnginePauseMask] = mask;
    return kStay;
}

int VestraPauseTypeMenu(EngineEdits& edits) {
    const int code =
        choose(edits, "FCoE Pause Type Menu", kEnginePauseType,
               {{"Standard Pause", kStandardPause}, {"Priority Flow Control", kPriorityFlowControl}},
               edits.current(kEnginePauseType));
    return code == 0 && edits.current(kEnginePauseType) == kPriorityFlowControl
               ? VestraPriorityPauseMaskMenu(edits)
               : code;
}

int VestraFCoECOSMenu(EngineEdits& edits) {
    return enter(edits, kEngineCos, "Enter FCoE COS value [0-7]", "FCoE COS value must be 0-7\n");
}
int VestraRetryCountMenu(EngineEdits& edits) {
    return enter(edits, kEngineRetryCount, "Enter Retry Count value [0-255]",
                 "FCoE Retry Count value must be 0-255\n");
}
int VestraTimeOutMenu(EngineEdits& edits) {
    return enter(edits, kEngineTimeOut, "Enter Vestra Timeout value [0-65535]",
                 "FCoE Timeout value must be 0-65535\n");
}
int VestraFwUpdateTimeOutMenu(EngineEdits& edits) {
    return enter(edits, kEngineUpdateTimeOut, "Enter Firmware Update Timeout value [0-65535]",
                 "FCoE Firmware Update Timeout value must be 0-65535\n");
}

int VestraFCoEConfigMenu(EngineEdits& edits) {
    std::vector<Choice> formats = {{"Pre-T11 Frame Format", 0}};
    u32 current = edits.current(kEngineFrameFormat);
    if (edits.read.FCoEConfigEnable)
        formats.push_back({"T11 Rev 0 Frame Format", 1});
    else if (current == 1)
        current = 0;  // all that such an engine speaks
    return choose(edits, "FCoE FCOE Config Menu", kEngineFrameFormat, formats, current);
}

std::optional<u32> ask_fc_map(u32 current) {
    const auto text =
        ask_text_once("Enter FC Map Address [" + fc_map_text(current) + "]: ", 9, fc_map_text(current));
    u8 bytes[3];
    if (!text || !read_typed_name(*text, bytes)) return std::nullopt;
    return bytes[0] << 16 | bytes[1] << 8 | bytes[2];
}

int VestraFCMapMenu(EngineEdits& edits) {
    std::optional<u32> map;
    while (!(map = ask_fc_map(edits.current(kEngineFcMap)))) say("Invalid FC Map address!\n");
    if (map == 0u) {
        map = kDefaultFcMap;
        say("Reversed to default FC Map " + fc_map_text(*map) + "\n");
    }
    edits.pending[kEngineFcMap] = map;
    return kStay;
}

// The edits go into the parameters as they are now: the page may have been open for long.
void save(const EngineEdits& edits) {
    constexpr char kFailed[] = "Failed to apply new Vestra settings!";
    const WritingAdapter writing;
    VestraParams now;
    if (GetVestraParams(edits.port, now, edits.engine_port)) return say(kFailed);
    if (!IsVestraConfigChanged(edits.pending, now)) return say(kNoChanges);
    if (UpdateUserVestraParamsConfig(edits.port, edits.pending, now)) return;
    say(UpdateVestraParams(edits.port, now, edits.engine_port)
            ? kFailed
            : "Vestra Configuration updated successfully!");
}

int VestraApplyChangesMenu(EngineEdits& edits) {
    save(edits);
    wait_for_enter();
    return kToPreviousMenu;
}

int leave(EngineEdits&) { return kToPreviousMenu; }

struct Row {
    const char* label;
    int (*open)(EngineEdits& edits);
    const char* preference = nullptr;  // without which the row is not shown
};
constexpr Row kRows[] = {
    {"Port Type", VestraPortTypeMenu},
    {"Pause Type", VestraPauseTypeMenu},
    {"FCoE COS", VestraFCoECOSMenu},
    {"Retry Count", VestraRetryCountMenu, kRetryCountKey},
    {"Firmware Update Timeout (100ms)", VestraFwUpdateTimeOutMenu, kUpdateTimeOutKey},
    {"Vestra Timeout (100ms)", VestraTimeOutMenu, kTimeOutKey},
    {"FCoE Config", VestraFCoEConfigMenu, "node.vestra.params.fcoeconfig.enable"},
    {"FC Map", VestraFCMapMenu, kFcMapKey},
    {"Save Changes", VestraApplyChangesMenu},
    {"Return to Previous Menu", leave},
};
// Of the page that only host programs open.
constexpr Row kActionRows[] = {
    {"Port Type", VestraPortTypeMenu},
    {"Pause Type", VestraPauseTypeMenu},
    {"FCoE COS", VestraFCoECOSMenu},
    {"FCoE Config", VestraFCoEConfigMenu},
    {"Retry Count", VestraRetryCountMenu},
    {"Firmware Update Timeout (100ms)", VestraFwUpdateTimeOutMenu},
    {"Vestra Timeout (100ms)", VestraTimeOutMenu},
    {"Save Changes", VestraApplyChangesMenu},
    {"Abort Changes", leave},
};

int ConfigVestraParametersMenu(SDMDevice& port, int engine_port, std::span<const Row> rows) {
    if (!isAdapterSupported(&port)) {
        say(kCurrentHbaUnsupported);
        return kToPreviousMenu;
    }
    EngineEdits edits{port, engine_port};
    if (GetVestraParams(port, edits.read, engine_port)) {
        say_and_wait(
            base::format("Unable to retrieve current FCoE Engine parameters of this HBA (Instance %u)!\n",
                         port.DeviceNumber));
        return kToPreviousMenu;
    }
    Menu menu = {kTitle, {}};
    for (const Row& row : rows)
        if (!row.preference || VTCXPreferenceGetKeyValue(row.preference))
            menu.items.push_back({row.label, [&] { return row.open(edits); }});
    return until_way_back([&] { return MENU_DisplayMenuWithFCoE(&port, menu, engine_port); });
}

// The page for either port of the engine, until the user has had enough of both.
int VestraPortSelectionTypeMenu(SDMDevice& port, const std::function<int(int engine_port)>& page) {
    const Menu menu = {kEnginePortTitle,
                       {{"Port 0", [&] { return page(0); }},
                        {"Port 1", [&] { return page(1); }},
                        return_row(kToSecondLevel)}};
    return until_second_level([&] { return MENU_DisplayMenuWithHBA(&port, menu); }) == kToMainMenu
               ? kToMainMenu
               : kStay;
}

}  // namespace

int MENU_Vestra_Parameters(SDMDevice& port) {
    auto display = [&](int engine_port) {
        return shows([&] { DisplayVestraParameters(port, engine_port); })();
    };
    auto configure = [&](int engine_port) { return ConfigVestraParametersMenu(port, engine_port, kRows); };
    Menu menu = {kTitle,
                 {{"Display FCoE Parameters", [&] { return VestraPortSelectionTypeMenu(port, display); }}}};
    if (isAdapterSupported(&port))
        menu.items.push_back(
            {"Configure FCoE Parameters", [&] { return VestraPortSelectionTypeMenu(port, configure); }});
    menu.items.push_back(return_row(kToSecondLevel));
    return until_second_level([&] { return MENU_DisplayMenuWithHBA(&port, menu); });
}

int VestraParamsActionMenu(SDMDevice& port, int engine_port) {
    return ConfigVestraParametersMenu(port, engine_port, kActionRows);
}

}  // namespace menus
