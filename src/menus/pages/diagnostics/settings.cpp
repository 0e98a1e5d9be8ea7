/*
 * Lets the user change the settings of a diagnostics run, for a loopback or a read/write buffer
 * test. CustomizeVariables() builds the menu for the kind of test, and its rows call the prompts.
 * Most prompts read the value in force from the user's diagnostics data by a short alias, show it
 * as current and store the new one under the same alias. Count and increment are tied together
 * there, and a count of 0 means continuous mode.
 */
#include "menus/pages/diagnostics/settings.h"

#include "core/board/board.h"
#include "core/runtime/log.h"
#include "core/runtime/prefs.h"
#include "fc/diag/exclusions.h"
#include "menus/frame/headers.h"
#include "menus/frame/prompts.h"
#include "menus/pickers/targets.h"
#include "port/info/port_query.h"

namespace menus {
namespace {

constexpr char kStartModeTitle[] = "Diagnostics Start Mode";

void store(const char* alias, i64 value) { AddUserDiagnosticsData(alias, std::to_string(value)); }
int most_tests(const DiagTest& test) { return test.is_loopback() ? 65535 : 10000; }
bool increment_exceeds_count() { return CompareUserDiagParamValue("tc", "ti") > 0; }

int choose(const DiagTest& test, const char* title, const char* alias, const std::vector<Choice>& choices) {
    const Chosen chosen = choose_value(title, choices, GetUserDiagParamValue(alias), port_header(&test.port));
    if (chosen.code == 0) store(alias, chosen.value);
    // The row back becomes kStay, so that it ends at the settings menu and not at the one above
    // it.
    return main_menu_or_stay(chosen.code);
}

bool take_custom_pattern() {
    // Eight pairs of digits and seven dashes: 8 * 2 + 7 = 23 characters.
    constexpr std::size_t kLongest = 23;
    const std::string text =
        ask_text_once("Enter Hex Pattern (xx-xx-xx-xx-xx-xx-xx-xx) : ", kLongest + 1, "").value_or("");
    // This text serves for an empty answer, which comes from Enter alone as well as from a line
    // that is too long; ParseDataPattern() is not called then. A true answer from that function is
    // a refusal.
    std::string message = "Unrecognized data pattern!\n";
    if (text.empty() || ParseDataPattern(text, message)) {
        say(message + "\n");
        return false;
    }
    AddUserDiagnosticsData("DP", text);  // one of those that have a word stays under it
    // PromptDataPattern() compares the stored word with its table, so this word is what marks the
    // user's own pattern as the current row.
    if (user_pattern_type() == kCustomPattern) AddUserDiagnosticsData("DP", "Custom");
    return true;
}

int PromptDataPattern(const DiagTest& test) {
    static constexpr struct {
        const char *label, *word;
    } kPatterns[] = {{"CRPAT", "CRPAT"},          {"CJTPAT", "CJTPAT"},    {"CSPAT", "CSPAT"},
                     {"55 - 01010101", "55"},     {"5A - 01011010", "5A"}, {"A5 - 10100101", "A5"},
                     {"AA - 10101010", "AA"},     {"FF - 11111111", "FF"}, {"User Defined Pattern", "Custom"},
                     {"Random Pattern", "Random"}};
    // Positions in kPatterns: the first row after the three named patterns, and the row that lets
    // the user type one. Both must follow when rows are added or moved.
    constexpr int kNamed = 3, kCustom = 8;
    std::vector<Choice> choices;
    int current = -1;
    // The three named patterns are offered only for loopback on chips without plain_patterns. A
    // choice carries its table position, so where the list begins with 55, its first row gives 3
    // and still finds the right word.
    for (int row = test.is_loopback() && !chip_of(test.port).menus.plain_patterns ? 0 : kNamed;
         row < std::ssize(kPatterns); row++) {
        choices.push_back({kPatterns[row].label, row});
        if (base::same_word(GetUserDiagParamValueStr("DP"), kPatterns[row].word)) current = row;
    }
    for (;;) {
        const Chosen chosen =
            choose_value("Diagnostics Data Pattern", choices, current, port_header(&test.port));
        if (chosen.code != 0) return main_menu_or_stay(chosen.code);
        if (chosen.value != kCustom) {
            std::string unused;
            ParseDataPattern(kPatterns[chosen.value].word, unused);  // forgets a custom one
            AddUserDiagnosticsData("DP", kPatterns[chosen.value].word);
            return kStay;
        }
        if (take_custom_pattern()) return kStay;
    }
}

// A port that cannot be asked, and so answers a status in place of its mode, counts as one on a loop.
bool is_on_loop_now(const SDMDevice& port) {
    constexpr u32 kLoop = 2, kLargestMode = 0xFF;
    const u32 mode = GetAdapterConnectionMode(port);
    return mode == kLoop || mode > kLargestMode;
}

int PromptDataSize(const DiagTest& test) {
    const bool on_loop = is_on_loop_now(test.port);
    const bool large =
        test.is_loopback() &&
        (on_loop || (is_point_to_point_now(test.port) && chip_of(test.port).menus.plain_patterns));
    const bool extended =
        large && on_loop && VTCXPreferenceGetKeyValue("node.hba.diagnostics.extended.enable");
    // From 8 up, 128 makes five rows, 2048 nine, 65536 fourteen and 2097152 nineteen.
    const int largest = extended ? 2097152 : large ? 65536 : test.is_loopback() ? 2048 : 128;
    std::vector<Choice> choices;
    for (int power = 8; power <= largest; power *= 2) {
        // Only the offered size becomes 65535; the loop goes on from 65536, so the next row of an
        // extended list is 131072.
        const int size = power == 65536 ? 65535 : power;
        choices.push_back({std::to_string(size) + " bytes", size});
    }
    return choose(test, "Diagnostics Data Size", "DS", choices);
}

// Count and increment are asked for until they go together.
int ask_count(const DiagTest& test, const char* alias, const char* what, const std::string& refusal,
              const char* unreadable) {
    for (;;) {
        const int current = GetUserDiagParamValue(alias), most = most_tests(test);
        auto check = [&](i64 value) -> std::optional<std::string> {
            if (value >= 1 && value <= most) return std::nullopt;
            return (value < 0 ? unreadable : "") + refusal + " must be from 1 to " + std::to_string(most) +
                   "!\n";
        };
        // Stored before the comparison, which reads the stored values. With a count of 10, an
        // increment of 20 is stored, refused, and shown as the current value in the next question.
        // The limit of 6 leaves five digits, enough for 65535.
        store(alias, ask_number({base::format("Enter Number of %s [1-%d] (%d): ", what, most, current),
                                 current, 6, check}));
        if (!increment_exceeds_count()) return kStay;
        say(base::format("Test increment (%d) must be lesser than or equal to the test count (%d)!\n",
                         GetUserDiagParamValue("TI"), GetUserDiagParamValue("TC")));
    }
}

int PromptTestCount(const DiagTest& test) {
    // A count of 0 is continuous mode, and storing another number would end it, so none is asked
    // for.
    if (GetUserDiagParamValue("TC") == 0) {
        VTCXLogMessage(kDebug,
                       "Cannot set the number of iterations when continuously mode is currently enable!");
        return kToPreviousMenu;
    }
    ask_count(test, "TC", "Test(s)", "Test count", "Invalid input!\n");
    say("Test count updated successfully.\n");
    return kStay;
}

int PromptTestIncrement(const DiagTest& test) {
    ask_count(test, "TI", "Test Increment(s)", "Test increment(s)", "");
    say("Test increment updated successfully.\n");
    return kStay;
}

int PromptOnErrorPolicy(const DiagTest& test) {
    return choose(test, "Diagnostics On Error Handler", "OE",
                  {{"Ignore on Error", 0}, {"Stop on Error", 1}, {"Loop on Error", 2}});
}

int EnableDisableTestContinuousMode(const DiagTest& test) {
    // The bools become 1 and 0, so the test for a count of 0 marks the Enable row as current when
    // it holds.
    const Chosen chosen =
        choose_value(kStartModeTitle, {{"Enable Continuous Mode", true}, {"Disable Continuous Mode", false}},
                     GetUserDiagParamValue("TC") == 0, port_header(&test.port));
    if (chosen.code != 0) return main_menu_or_stay(chosen.code);
    // Switching continuous mode off does not bring back the earlier count: it sets the most that
    // the test allows, 65535 for loopback and 10000 for the read/write buffer.
    store("TC", chosen.value ? 0 : most_tests(test));
    if (chosen.value) store("TI", test.is_loopback() ? 1000 : 1);
    if (increment_exceeds_count()) {
        say(base::format("Error: Test count must be greater than or equal to the test increment (%d) !",
                         GetUserDiagParamValue("TI")));
        store("TI", 1);
    }
    say(chosen.value ? "Continuous Mode has been enabled.\n\n" : "Continuous Mode has been disabled.\n\n");
    return kStay;
}

int SelectLoopbackTypeMenu(const DiagTest& test) {
    const ChipMenus& menus = chip_of(test.port).menus;
    const bool allowed = VTCXPreferenceGetKeyValue(kConvergedLoopbackKey) == 1;
    // External and echo loopback exclude each other, as echoes decides between them. Where the
    // chip has echo ByPreference, neither is offered without the preference; a chip with No for
    // echo keeps the external one.
    const bool leaves_port = menus.echo != Offered::ByPreference || allowed;
    const bool echoes = menus.echo != Offered::No && is_point_to_point_now(test.port);
    const std::pair<Choice, bool> types[] = {
        {{"10 bit Internal Loopback", kInternal10Bit}, menus.serial_loopbacks},
        {{"1 bit Serial Internal Loopback", kInternalSerial}, menus.serial_loopbacks},
        {{"Internal Loopback", kInternal},
         menus.internal_loopback == Offered::Yes ||
             (menus.internal_loopback == Offered::ByPreference && allowed &&
              VTCXPreferenceGetKeyValue("node.cna.diag.intloopback.enable") == 1)},
        {{"External Loopback", kExternal}, leaves_port && !echoes},
        {{"Special Echo FCoE Loopback", kExternalEcho}, leaves_port && echoes},
        {{"Max BiDi Loopback", kMaxIo},
         menus.max_io_loopback && VTCXPreferenceGetKeyValue("node.hba.diagnostics.maxio.enable")},
    };
    std::vector<Choice> choices;
    for (const auto& [choice, offered] : types)
        if (offered) choices.push_back(choice);
    return choose(test, kStartModeTitle, "LT", choices);
}

int SelectDevicesForReadWriteBufferTest(const DiagTest& test) {
    for (;;) {
        const auto [code, target] = MENU_Display_Select_Targets_to_Diagnostics_For_HBA(test.port, true);
        if (code != 0) return main_menu_or_stay(code);
        // The list holds the targets that are left out, so picking one that is on it brings it
        // back into the test, and picking another excludes it.
        const bool left_out = FindDeviceInDisableDiagList(target->port());
        VTCXLogMessage(kDebug, left_out ? "Removing device:%s\n" : "Adding device:%s\n",
                       base::to_text(target->port()).c_str());
        left_out ? DeleteDeviceFromDisableDiagList(target->port())
                 : AddDeviceToDisableList(target->port(), CountDisableDiagDeviceList());
    }
}

}  // namespace

bool is_point_to_point_now(const SDMDevice& port) { return GetAdapterConnectionMode(port) == 1; }

int CustomizeVariables(const DiagTest& test) {
    Menu menu = {test.is_loopback() ? "Diagnostic Menu (Loopback)" : "Diagnostic Menu (R/W Buffer)", {}};
    auto add = [&](const char* label, int (*prompt)(const DiagTest&)) {
        // The handler keeps test by reference, which holds because the menu is gone when this
        // function returns; prompt is copied, since it ends with the call of add.
        menu.items.push_back({label, [&test, prompt] { return prompt(test); }});
    };
    add("Data Pattern", PromptDataPattern);
    add("Data Size", PromptDataSize);
    add("Number of Test(s)", PromptTestCount);
    add("Test Increment(s)", PromptTestIncrement);
    add("On Error Policy", PromptOnErrorPolicy);
    add("Enable/Disable Test Continuously", EnableDisableTestContinuousMode);
    // The last setting depends on the test: targets to leave out for the read/write buffer, the
    // loopback type only where the update class is above 3.
    if (!test.is_loopback())
        add("Enable/Disable Device(s)", SelectDevicesForReadWriteBufferTest);
    else if (Get4GbAnd8GbKXPType(test.port) > 3)
        add("Loopback Type", SelectLoopbackTypeMenu);
    menu.items.push_back(return_row());
    const int code = until_way_back([&] { return MENU_DisplayMenuWithHBA(&test.port, menu); });
    VTCXLogMessage(kDebug, "CustomizeVariables: return %d\n", code);
    // The row back becomes kStay for the caller's menu; kToMainMenu passes through.
    return main_menu_or_stay(code);
}

}  // namespace menus
