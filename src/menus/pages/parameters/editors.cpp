#include "menus/pages/parameters/editors.h"

#include "menus/frame/notices.h"
#include "menus/frame/prompts.h"

namespace menus {
namespace {

using Choices = std::vector<Choice>;
using PortRule = bool (*)(const SDMDevice& port);

bool never(const SDMDevice&) { return false; }
bool on_entry_boards(const SDMDevice& port) { return isDaskenAdapter(port) > 0; }
bool on_later_entry_boards(const SDMDevice& port) { return isDaskenAdapter(port) == 2; }
bool without_loop(const SDMDevice& port) { return on_entry_boards(port) || !chip_of(port).nvram.sets_loop; }
bool without_throttle(const SDMDevice& port) {
    return on_entry_boards(port) || !chip_of(port).nvram.sets_throttle;
}
bool without_credits(const SDMDevice& port) { return !isCNAWithLROptionEnable(port); }

int current(const ParameterEdits& edits, const char* alias) {
    const auto pending = RetrieveValueFromUserNVRAMConfig(edits.pending, alias);
    return pending ? static_cast<int>(*pending) : hba_parameter(edits.record, alias);
}

// ---- Pages of choices

constexpr char kBack[] = "Return to HBA Parameter Menu";

int choose(ParameterEdits& edits, const char* title, const char* alias, const Choices& choices,
           Complaint complaint = Complaint::kWithoutLineEnd) {
    const Chosen chosen = choose_value(title, choices, current(edits, alias), {}, complaint, kBack);
    if (chosen.code == 0) AddUserNVRAMConfig(edits.pending, alias, static_cast<u32>(chosen.value));
    return main_menu_or_stay(chosen.code);
}

// A value that this port keeps is the only row. What the user hears who chooses it:
enum class Notice { kNone, kReadOnly, kUnsupported };

int show_fixed(const char* title, const std::string& label, Notice notice = Notice::kNone,
               Complaint complaint = Complaint::kWithoutLineEnd) {
    for (;;) {
        const int code = choose_value(title, {{label, 0}}, 0, {}, complaint, kBack).code;
        if (code == kToMainMenu) return code;
        if (code == 0 && notice == Notice::kReadOnly)
            say_and_wait(base::format("%s settings: %s\n", title, "Read Only"));
        if (code != 0 || notice != Notice::kUnsupported) return kStay;
        say_and_wait("Option is not supported!\n");
    }
}

std::string label_of(const Choices& choices, int value, const std::string& otherwise) {
    const auto found = std::ranges::find(choices, value, &Choice::value);
    return found == choices.end() ? otherwise : found->label;
}

int ConnectionOptionsMenu(ParameterEdits& edits) {
    constexpr char kTitle[] = "Connection Options";
    Choices choices = {{"0-Loop Only", kLoopOnly},
                       {"1-Point to Point Only", kPointToPointOnly},
                       {"2-Loop Preferred, Otherwise Point-to-Point", kLoopPreferred}};
    auto fixed = [&](int value) {
        return show_fixed(kTitle, label_of(choices, value, ""), Notice::kNone, Complaint::kWithLineEnd);
    };
    const SDMDevice* port = &edits.port;
    if (chip_of(*port).nvram.prefers_point_to_point)
        choices.push_back({"3-Point-to-Point, Otherwise Loop (VKA63xx HBA only)", kPointToPointPreferred});
    else if (on_entry_boards(*port))
        return fixed(kLoopPreferred);
    else if (isCrovexAdapter(*port))
        return fixed(kLoopOnly);
    else if (isJesmontHBA(*port) || isFCoECNA(*port))
        return fixed(kPointToPointOnly);
    return choose(edits, kTitle, "CO", choices, Complaint::kWithLineEnd);
}

int DataRateMenu(ParameterEdits& edits) {
    constexpr char kTitle[] = "Data Rate";
    const Choices all = {{"Auto", kRateAuto},   {"1  Gbps", kRate1Gb}, {"2  Gbps", kRate2Gb},
                         {"4  Gbps", kRate4Gb}, {"8  Gbps", kRate8Gb}, {"16 Gbps", kRate16Gb},
                         {"32 Gbps", kRate32Gb}};
    const SDMDevice& port = edits.port;
    if (on_entry_boards(port))
        return show_fixed(kTitle, label_of(all, on_later_entry_boards(port) ? kRateAuto : kRate2Gb, ""),
                          Notice::kReadOnly);
    if (isJesmontHBA(port)) return show_fixed(kTitle, label_of(all, kRate4Gb, ""));
    if (isFCoECNA(port)) return show_fixed(kTitle, "10 Gbps");

    Choices offered;
    std::ranges::copy_if(all, std::back_inserter(offered), [&](const Choice& rate) {
        // On two mezzanine boards the command takes one rate more.
        if (rate.value == kRate8Gb && isOXA8GMezzHBA(port) == 1) return false;
        if (rate.value == kRate4Gb && isZunderMezzHBA(port)) return false;
        return data_rates(port).has(rate.value);
    });
    return offered.empty() ? show_fixed(kTitle, label_of(all, current(edits, "DR"), "Unknown"))
                           : choose(edits, kTitle, "DR", offered);
}

int FrameSizeMenu(ParameterEdits& edits) {
    constexpr char kTitle[] = "Frame Size";
    const Choices choices = {
        {"Frame Size: 512", 512}, {"Frame Size: 1024", 1024}, {"Frame Size: 2048", 2048}};
    if (!on_entry_boards(edits.port)) return choose(edits, kTitle, "FR", choices);
    return show_fixed(kTitle, label_of(choices, current(edits, "FR"), choices.back().label));
}

int MaxLunsPerTargetMenu(ParameterEdits& edits) {
    constexpr char kTitle[] = "LUNs Per Target";
    auto label = [](int luns) { return base::format("%-3d LUN%c per Target", luns, luns ? 's' : ' '); };
    if (on_entry_boards(edits.port)) return show_fixed(kTitle, label(current(edits, "ML")));
    Choices choices;
    for (const u32 luns : hba_parameter_row("ML").only)
        choices.push_back({label(static_cast<int>(luns)), static_cast<int>(luns)});
    return choose(edits, kTitle, "ML", choices);
}

int OperationModeMenu(ParameterEdits& edits) {
    return choose(edits, "Operation Mode", "OM",
                  {{"Interrupt for every I/O Completion", 0},
                   {"Interrupt when Interrupt Delay Timer expires", 5},
                   {"Interrupt when Interrupt Delay Timer expires or no active I/O", 6}});
}

// The NVRAM holds whether the BIOS is off.
int EnableHostAdapterBIOSMenu(ParameterEdits& edits) {
    return choose(edits, "Enable/Disable HBA Port BIOS", "EB", {{"Enable", 0}, {"Disable", 1}});
}

// ---- Switches

struct Switch {
    const char *title, *alias;
    PortRule fixed;
    Notice notice = Notice::kNone;
};

template <const Switch& kPage>
int flip(ParameterEdits& edits) {
    if (!kPage.fixed(edits.port))
        return choose(edits, kPage.title, kPage.alias, {{"Enable", 1}, {"Disable", 0}});
    return show_fixed(kPage.title, current(edits, kPage.alias) == 1 ? "Enable" : "Disable", kPage.notice);
}

// clang-format off
constexpr Switch
    EnableHardLoopIDMenu             = {"Enable Hard Loop ID",               "HL", never},
    EnableFCTapeSupportMenu          = {"Enable Fibre Channel Tape Support", "EF", on_entry_boards, Notice::kReadOnly},
    EnableExtendedLoggingMenu        = {"Enable Extended Error Logging",     "EL", on_later_entry_boards},
    EnableLipResetMenu               = {"Enable LIP Reset",                  "LP", on_entry_boards},
    EnableLIPFullLoginMenu           = {"Enable LIP Full Login",             "FL", without_loop},
    EnableTargetResetMenu            = {"Enable Target Reset",               "TR", on_entry_boards},
    EnableReceiveOutOfOrderFrameMenu = {"Enable Receive Out Of Order Frame", "EO", on_entry_boards},
    EnableLRMenu                     = {"Enable LR",                         "EE", without_credits, Notice::kUnsupported},
    LoopIDSearchMenu                 = {"Descending Loop ID Search",         "DS", on_entry_boards, Notice::kUnsupported};
// clang-format on

// ---- Numbers

struct Number {
    const char *alias, *question, *refusal;
    PortRule fixed = never;
    const char* fixed_label = "";
    const char* needs = nullptr;  // another parameter, which must not be 0
    const char* without_it = "";
    int least = 0;
};

template <const Number& kPage>
int enter(ParameterEdits& edits) {
    const int value = current(edits, kPage.alias);
    if (kPage.needs && current(edits, kPage.needs) == 0) {
        say_and_wait(kPage.without_it);
    } else if (kPage.fixed(edits.port)) {
        say_and_wait(base::format("%s: %d (%s)\n", kPage.fixed_label, value, "Read Only"));
    } else {
        const i64 entered = ask_in_range(kPage.question, value, kPage.least,
                                         hba_parameter_row(kPage.alias).most, kPage.refusal);
        AddUserNVRAMConfig(edits.pending, kPage.alias, static_cast<u32>(entered));
    }
    return kStay;
}

// clang-format off
constexpr Number
    HardLoopIDMenu = {"HD", "Please Enter a Valid Hard Loop ID 0-125", "HardLoop ID must be from 0 to 125.\n", never, "",
        "HL", "Unable to set Hardloop ID. Please turn on Enable Hardloop ID parameter first.\n"},
    ResetDelayMenu = {"RD", "Enter Reset Delay (seconds) [0-255]", "Loop Reset Delay must be from 0 to 255.\n",
        on_entry_boards, "Loop Reset Delay (seconds)"},
    LoginRetryCountMenu = {"LR", "Enter Login Retry Count [0-255]", "Login Retry Count must be from 0 to 255.\n",
        on_entry_boards, "Login Retry Count"},
    LinkDownTimeoutMenu = {"LT", "Enter Link Down Timeout [0-240]", "Link Down Time Out must be from 0 to 240.\n",
        on_entry_boards, "Link Down Timeout (seconds)"},
    PortDownRetryCountMenu = {"PD", "Enter Port Down Retry Count [0-255]", "Port Down Retry must be from 0 to 255.\n",
        on_entry_boards, "Port Down Retry Count"},
    ExecutionThrottleMenu = {"ET", "Enter Execution Throttle [1-65535]", "Execution Throttle must be from 1 to 65535.\n",
        without_throttle, "Execution Throttle", nullptr, "", 1},
    InterruptDelayTimerMenu = {"ID", "Enter Interrupt Delay Timer [0-255]", "Interrupt Delay Timer must be from 0-255.\n",
        on_entry_boards, "Interrupt Delay Timer (100 microseconds)",
        "OM", "Unable to set Interrupt Delay Timer.  Please change the Operation mode parameter first.\n"};

constexpr bool o = false, X = true;
constexpr ParameterEditor kEditors[] = {
    //                                            6310     6510     R7V      Breska
    //                                            |  6410  |  6610  |  Orvell FC, CNA
    //                                            |  |  310|  |  925X  |  |  |  Tamber
    {"Connection Options",                       {X, X, X, X, X, X, X, X, X, X, X}, ConnectionOptionsMenu},
    {"Data Rate",                                {o, X, X, X, X, X, X, X, X, X, X}, DataRateMenu},
    {"Frame Size",                               {X, X, X, X, X, X, X, X, X, X, X}, FrameSizeMenu},
    {"Enable HBA Hard Loop ID",                  {X, X, o, X, X, o, o, X, o, o, X}, flip<EnableHardLoopIDMenu>},
    {"Hard Loop ID",                             {X, X, o, X, X, o, o, X, o, o, X}, enter<HardLoopIDMenu>},
    {"Loop Reset Delay (seconds)",               {X, X, X, X, X, X, X, X, X, X, X}, enter<ResetDelayMenu>},
    {"Enable BIOS",                              {X, X, X, X, X, X, X, X, X, X, X}, EnableHostAdapterBIOSMenu},
    {"Enable Fibre Channel Tape Support",        {X, X, X, X, X, X, X, X, X, X, X}, flip<EnableFCTapeSupportMenu>},
    {"Operation Mode",                           {o, X, o, X, X, X, o, X, X, o, X}, OperationModeMenu},
    {"Interrupt Delay Timer (100 microseconds)", {o, X, o, X, X, X, o, X, X, o, X}, enter<InterruptDelayTimerMenu>},
    {"Execution Throttle",                       {X, X, X, X, X, X, X, X, o, X, X}, enter<ExecutionThrottleMenu>},
    {"Enable Extended Error Logging",            {X, X, X, o, o, o, o, o, o, o, o}, flip<EnableExtendedLoggingMenu>},
    {"Login Retry Count",                        {X, X, X, X, X, X, X, X, X, X, X}, enter<LoginRetryCountMenu>},
    {"Enable LIP Reset",                         {X, X, X, o, o, o, o, o, o, o, o}, flip<EnableLipResetMenu>},
    {"Port Down Retry Count",                    {X, X, X, X, X, X, X, X, X, X, X}, enter<PortDownRetryCountMenu>},
    {"Enable LIP Full Login",                    {X, X, X, X, X, o, o, X, o, o, X}, flip<EnableLIPFullLoginMenu>},
    {"Link Down Timeout (seconds)",              {X, X, X, X, X, X, X, X, X, X, X}, enter<LinkDownTimeoutMenu>},
    {"Enable Target Reset",                      {X, X, X, X, X, X, X, X, X, X, X}, flip<EnableTargetResetMenu>},
    {"LUNs per Target",                          {X, X, X, X, X, X, X, X, X, X, X}, MaxLunsPerTargetMenu},
    {"Enable Receive Out Of Order Frame",        {o, o, o, X, X, X, X, X, X, X, X}, flip<EnableReceiveOutOfOrderFrameMenu>},
    {"Enable LR",                                {o, o, o, o, X, X, o, X, X, o, o}, flip<EnableLRMenu>},
};
// clang-format on

}  // namespace

std::span<const ParameterEditor> parameter_editors() { return kEditors; }

int edit_loop_search(ParameterEdits& edits) { return flip<LoopIDSearchMenu>(edits); }

}  // namespace menus
