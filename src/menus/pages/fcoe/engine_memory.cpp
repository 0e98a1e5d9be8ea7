// The bridge engine's memory: a range is read, edited byte by byte, and written back.
#include "base/text.h"
#include "fc/bridge/memory.h"
#include "menus/frame/headers.h"
#include "menus/frame/notices.h"
#include "menus/frame/prompts.h"
#include "menus/pages/fcoe/engine.h"

namespace menus {
namespace {

constexpr u32 kLargestRange = 32768;
constexpr char kOutOfRange[] = "Offset is out of range!";

UserConfig settings;  // outlast a visit, as those of the monitors do

u32 ask_hex(const char* question, u32 current, std::size_t limit,
            const decltype(NumberPrompt::refusal)& refusal) {
    return static_cast<u32>(
        ask_number({base::format("%s [0x%x]: 0x", question, current), current, limit, refusal, true}));
}

class MemoryPage {
  public:
    explicit MemoryPage(SDMDevice& port) : port_(port) {}

    int show() {
        const Menu menu = {"Diagnostics Menu",
                           {{"Settings", [&] { return main_menu_or_stay(edit()); }},
                            {"Read", shows([&] { read(); })},
                            {"Write", shows([&] {
                                 if (kept_ || read()) VestraWriteMemory(port_, *kept_);
                             })},
                            return_row()}};
        return until_way_back([&] { return MENU_DisplayMenuWithHBA(&port_, menu); });
    }

  private:
    int edit() {
        const Menu menu = {"Diagnostics",
                           {{"Edit Address ", [&] { return VestraPromptAddressMenu(); }},
                            {"Edit Size", [&] { return VestraPromptDataSizeMenu(); }},
                            {"Edit Buffer", [&] { return VestraModifyMemoryBufferMenu(); }},
                            return_row()}};
        return until_way_back([&] { return MENU_DisplayMenuWithHBA(&port_, menu); });
    }

    bool read() {
        if (VestraReadMemory(port_, settings.address, settings.size, kept_.emplace())) kept_.reset();
        return kept_.has_value();
    }

    int set_range(u32& setting, u32 value) {
        if (std::exchange(setting, value) != value) kept_.reset();
        return kStay;
    }

    int VestraPromptAddressMenu() {
        auto refusal = [](i64 value) {
            return value < 0
                       ? std::optional(base::format("Invalid address (0x%x)!\n", static_cast<u32>(value)))
                       : std::nullopt;
        };
        return set_range(settings.address, ask_hex("Enter Address ", settings.address, 9, refusal));
    }

    int VestraPromptDataSizeMenu() {
        const i64 size = ask_in_range("Enter Size (0-32768) ", settings.size, 0, kLargestRange,
                                      "Data size value must be 0-32768!\n");
        return set_range(settings.size, static_cast<u32>(size));
    }

    int VestraModifyMemoryBufferMenu() {
        if (!kept_ && !read()) return shows([] {})();
        // The prompt takes no offset 0, so a shorter range would never let the user go.
        if (settings.size < 2) return shows([] { say(kOutOfRange); })();
        do {
            settings.value = ask_hex("Modify Data (hexadecimal) ", settings.value, 3, [](i64 value) {
                return value < 0 ? std::optional<std::string>("Please enter a 2 bytes hexadecimal!")
                                 : std::nullopt;
            });
            settings.offset =
                ask_hex("Go to offset (hexadecimal) ", settings.offset, 9,
                        [](i64 offset) -> std::optional<std::string> {
                            if (offset >= 0 && offset < settings.size) return std::nullopt;
                            return std::string(offset < 0 ? "" : kOutOfRange) + "Invalid offset!";
                        });
            ModifyVestraMemoryBuf(*kept_, settings.value, settings.offset);
        } while (ask_once("\n\tContinue to edit buffer?\n\n\t1: Yes\n\t2: No\n\n\t\tEnter Selection: ") !=
                 kNo);
        return kStay;
    }

    SDMDevice& port_;
    std::optional<EngineMemory> kept_;  // with the user's edits; of the range that the settings name
};

}  // namespace

int VestraDiagnosticsMenu(SDMDevice& port) { return MemoryPage(port).show(); }

}  // namespace menus
