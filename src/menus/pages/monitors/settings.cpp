#include "menus/pages/monitors/settings.h"

#include "base/text.h"
#include "core/runtime/text.h"
#include "menus/frame/prompts.h"

namespace menus {
namespace {

// A page has a range of its own, and the monitor's holds too.
struct ValuePage {
    const char *alias, *question;
    int least, most;
    const char *refusal, *done;
};

int ask_and_store(const MonitorSettings& settings, const ValuePage& page) {
    auto refusal = [&](i64 value) -> std::optional<std::string> {
        if (value < page.least || value > page.most) return page.refusal;
        std::string message;
        if (settings.check(settings.index(page.alias), static_cast<u32>(value), message))
            return message + "\n";
        return std::nullopt;
    };
    const int current = settings.get(page.alias);
    settings.set(
        page.alias,
        std::to_string(ask_number({base::format("%s (%d): ", page.question, current), current, 6, refusal})));
    say(page.done);
    return kStay;
}

}  // namespace

int AutoPollSettings(const MonitorSettings& settings, const char* title) {
    auto automatic = [&] {
        settings.set("AP", "0");
        say("Successfully updated auto polling mode.\n");
        return kStay;
    };
    auto manual = [&] {
        return ask_and_store(settings,
                             {"AP", "Manual Poll iteration [1-256]", 1, 256, "Invalid/Unsupported value!\n",
                              "Successfully updated to manual polling mode.\n"});
    };
    Menu menu = {title, {{"Auto Poll", automatic}, {"Manual Poll", manual}, return_row(kStay)}};
    menu.items[settings.get("AP") != 0].label += " (Current)";
    return MENU_StandardDisplay(menu);
}

int SamplingRateSettings(const MonitorSettings& settings) {
    return ask_and_store(
        settings, {"SR", "Sampling Rate (Seconds) [5-30]", 5, 30, "Sampling rate must be from 5 to 30!\n\n\n",
                   "Successfully updated Sampling Rate value.\n"});
}

int LowAlarmTriggerSettings() {
    return ask_and_store(kTemperatureSettings, {"LO", "Low Alarm Threshold Value (Celsius) [0-70]", 1, 70,
                                                "Low alarm value must be from 0 to 70!\n\n\n",
                                                "Successfully updated Low Alarm value.\n"});
}

int HighAlarmTriggerSettings() {
    return ask_and_store(kTemperatureSettings, {"HI", "High Alarm Threshold Value (Celsius) [70-150]", 71,
                                                150, "High alarm value must be from 70 to 150!\n\n\n",
                                                "Successfully updated High Alarm value.\n"});
}

int LogFileSettings(const MonitorSettings& settings) {
    if (const auto typed = ask_file_name(512)) {
        const std::string name = with_extension(*typed, "csv");
        settings.set("LF", name);
        say("Statistics will be saved to file '" + name + "'\n");
    }
    return kStay;
}

}  // namespace menus
