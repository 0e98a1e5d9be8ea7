// Switch: information, address and password of one of the fabric's switches.
#include "base/text.h"
#include "core/runtime/prompt.h"
#include "core/runtime/secrets.h"
#include "core/runtime/terminal.h"
#include "fc/fabric/switch/commands.h"
#include "fc/fabric/topology/lists.h"
#include "menus/frame/notices.h"
#include "menus/frame/prompts.h"
#include "menus/pages/fabric/pages.h"
#include "menus/pickers/picker.h"

namespace menus {
namespace {

// Not shown. Empty for Enter alone.
std::string ask_unseen(const char* question) {
    for (;;) {
        std::string typed;
        if (DKMO_GetPasswordString(typed, kLongestSwitchPassword + 1, question) != -1) return typed;
        if (input_ended()) throw EndOfInput{};
    }
}

// Enter alone stands for the installation's, where there is one.
std::string ask_password(const char* question) {
    for (;;) {
        if (std::string typed = ask_unseen(question); !typed.empty()) return typed;
        if (auto stored = read_secret(kDefaultSwitchPassword)) return *stored;
    }
}

SwitchLoginInfo ask_login(const std::string& address, const char* for_account = "\tAccount Login [admin]: ",
                          const char* for_password = "\tPassword [********]: ") {
    const std::string account =
        ask_text(for_account, sizeof SwitchLoginInfo::user).value_or(kSwitchAdministrator);
    return switch_login(address, account, ask_password(for_password));
}

// Enter alone keeps what the switch has told; nothing, when it has told none.
std::optional<Ipv4Address> ask_address(const char* what, const char* current, bool& is_typed) {
    for (;;) {
        const auto typed = ask_text(base::format("\tNew %s [%s]: ", what, current));
        const auto address = switch_address(typed.value_or(current));
        is_typed |= typed && address;
        if (address || !typed) return address;
    }
}

// Nothing when only Enter was typed. What the switch has not told cannot be kept: it would become 0.0.0.0.
std::optional<SwitchAddresses> ask_addresses(const SwitchAttributeRecord& record) {
    bool is_typed = false;  // also what the switch has already: so it can be set once more
    std::optional<Ipv4Address> address, mask, gateway;
    do {
        if (!address) address = ask_address("IP Address", record.ip_address, is_typed);
        if (!mask) mask = ask_address("Subnet Mask", record.network_mask, is_typed);
        if (!gateway) gateway = ask_address("Gateway", record.gateway_address, is_typed);
        if (!is_typed) return std::nullopt;
    } while (!address || !mask || !gateway);
    return SwitchAddresses{*address, *mask, *gateway};
}

std::string ask_new_password() {
    for (;;) {
        const std::string typed = ask_unseen("\n\tNew Password   : ");
        if (typed.empty())
            say("\nThe new password must be different than current password!\n");
        else if (ask_unseen("\n\tVerify Password: ") != typed)
            say("\nThe new password and verify password do not match!\n");
        else
            return typed;
    }
}

void introduce(const char* page, const InterConnectElement& element) {
    say(base::format("%s\n\tSelected Switch: %s (%d ports)\n", page, base::to_text(element.name).c_str(),
                     element.port_count()));
}

void show_configuration(const SwitchAttributeRecord& record) {
    const std::string rule = std::string(48, '=') + "\n";
    say(rule + "Switch IP Configuration\n" + rule +
        base::format("Switch Model      : %s\nSymbolic Name     : %s\nWorld-wide Name   : %s\nCurrent IP "
                     "Address: %s\n",
                     record.model, record.symbolic_name, base::hex_pairs(record.wwn).c_str(),
                     record.ip_address) +
        rule);
}

void MenuDisplayFCSwitchInformation(InterConnectElement& element) {
    introduce("\n\tGet Switch Properties\n", element);
    const std::optional<std::string> address = GetSwitchIP(element);
    if (!address) return say_and_wait("Unable to get switch IP!\n");
    const SwitchLoginInfo login = ask_login(*address);
    say("\nGetting switch information, please wait...\n");
    DisplaySwitchInformation(login);
    wait_for_enter();
}

// Or the next row would knock at the old address.
void follow_address(InterConnectElement& element) {
    rescan_fabric();
    for (const InterConnectElement& now : BuildSwitchOnlyTopology())
        if (now.name == element.name) element = now;
}

void MenuSetFCSwitchIP(InterConnectElement& element) {
    introduce("\tSet Switch IP Address\n", element);
    const auto record = QuerySwitchInfo(ask_login(GetSwitchIP(element).value_or("")));
    if (!record) return;
    show_configuration(*record);
    const auto wanted = ask_addresses(*record);
    if (!wanted) return say_and_wait("No change in IP Configuration.\n");
    if (!ask_yes("\n\tDo you want to apply the changes?")) return;
    if (change_switch_address(base::Wwn(record->wwn), *wanted)) follow_address(element);
    wait_for_enter();
}

void MenuSetFCSwitchPassword(InterConnectElement& element) {
    introduce("\n\tSet Switch Admin Password\n", element);
    std::string address = GetSwitchIP(element).value_or("");
    if (const auto login = stored_login(address))
        if (const SwitchInfoRecord record = GetSwitchAttributes(*login); record.status == kSwitchOk) {
            show_configuration(record);
            if (*record.ip_address) address = record.ip_address;
        }
    const SwitchLoginInfo login =
        switch_login(address, kSwitchAdministrator, ask_password("\n\tOld Password   : "));
    const std::string new_password = ask_new_password();
    if (ask_once("\n\n\tDo you want to set the new admin password?\n\n\t1: Yes\n\t2: Cancel\n\n\t\tEnter "
                 "Selection: ") != 1)
        return;
    SwitchChangeUserPassword(login, new_password);
    wait_for_enter();
}

Picked<InterConnectElement*> MENU_Display_Select_FCSwitch(ElementList& switches) {
    Picker<InterConnectElement*> picker("Select a Switch");
    for (InterConnectElement& element : switches)
        picker.offer(&element, base::format("        %d: %s (%2d ports)\n", picker.next_number(),
                                            base::to_text(element.name).c_str(), element.port_count()));
    return picker.ask(Complaint::kWithoutLineEnd);
}

int switch_menu(InterConnectElement& element) {
    auto opens = [&](void (*page)(InterConnectElement&)) {
        return [&element, page] {
            page(element);
            return kStay;
        };
    };
    const Menu menu = {"Switch Menu",
                       {{"Display Switch Information", opens(MenuDisplayFCSwitchInformation)},
                        {"Set Switch IP Configuration", opens(MenuSetFCSwitchIP)},
                        {"Set Switch Admin Password", opens(MenuSetFCSwitchPassword)},
                        return_row()}};
    return as_subpage([&] { return MENU_Display(menu); });
}

}  // namespace

int SWITCH_MENU_Display() {
    SwitchScan scan;
    if (scan.switches.empty()) {
        say_and_wait("No FC switch found!");
        return scan.status;
    }
    return until_way_back([&] {
        const auto picked = MENU_Display_Select_FCSwitch(scan.switches);
        return picked.item ? switch_menu(*picked.item) : picked.code;
    });
}

int switch_information_by_address() {
    std::optional<std::string> address;
    while (!address || !is_switch_address(*address)) address = ask_text("Switch IP Address: ");
    const int status =
        DisplaySwitchInformation(ask_login(*address, "Account Login (admin): ", "Password (********): "));
    wait_for_enter();
    return status;
}

}  // namespace menus
