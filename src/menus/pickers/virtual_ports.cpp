#include "menus/pickers/virtual_ports.h"

#include "core/board/board.h"
#include "core/model/port_state.h"
#include "core/model/ports.h"
#include "core/model/qos.h"
#include "core/runtime/prompt.h"
#include "core/runtime/terminal.h"
#include "fc/fabric/virtual/fabrics.h"
#include "fc/fabric/virtual/ports.h"
#include "menus/frame/headers.h"
#include "menus/pickers/ports.h"

namespace menus {
namespace {

constexpr int kMarkAll = 1;  // the code of a row

template <typename Item>
Picker<Item> picker_for(SDMDevice& port, const std::string& title) {
    Picker<Item> picker(title);
    picker.show(fcoe_header(&port, 0)());  // which leaves out the ENode address
    return picker;
}

// The first row has a heading, or an empty line in its place.
std::string row_of(int number, const std::string& heading, int id, int fabric, const base::Wwn& name,
                   SDMDevice& port) {
    return "    " + (number == 1 ? heading + "\n    " : "") + base::format(" %2d: vPort %2d", number, id) +
           (fabric == kNoFabric ? "" : base::format(" Bound VF %d", fabric)) +
           ": WWPN: " + base::to_text(name) + " " + GetAdapterStatus(port);
}

enum class Rows { kWithMarks, kWithHeading };

Picker<SDMDevice*> list(SDMDevice& port, const std::string& title, Rows rows,
                        std::size_t ids = kVirtualPortSlots) {
    auto picker = picker_for<SDMDevice*>(port, title);
    const bool marks = rows == Rows::kWithMarks;
    for (SDMDevice* own : virtual_ports_of(port)) {
        const u16 id = GetVirtualPortID(*own);
        if (id >= ids) continue;
        const std::string row = row_of(picker.next_number(), marks ? "" : model_line(port), id,
                                       own->vSANBound, own->port(), *own);
        picker.offer(own, row + (!marks ? "\n" : own->ConfigStatus ? " [x]\n" : " [ ]\n"));
    }
    return picker;
}

PickedVport ask(const SDMDevice& port, Picker<SDMDevice*> picker,
                const std::vector<std::pair<int, const char*>>& last_rows = {}) {
    if (picker.next_number() == 1) {
        say("Selected HBA " + base::to_text(port.port()) + " does not have any virtual ports\n");
        return {kNoVirtualPorts};
    }
    for (const auto& [code, label] : last_rows) picker.offer_row(code, label);
    picker.offer_return();
    return picker.ask();
}

void edit_name(const SDMDevice& port, std::size_t place) {
    i32& byte = GetVPortWWNArray()[place];
    ask_name_byte(port, base::format(" [%02X]", byte), [&](const std::string& text) {
        const std::optional<u64> typed = base::parse_number(text, 16);
        if (!typed) return false;
        if (*typed > UINT8_MAX || is_reserved_byte(*typed) ||
            !isUniqueValInArray(place, static_cast<int>(*typed))) {
            say(kInvalidName);
            return false;
        }
        byte = static_cast<i32>(*typed);
        return true;
    });
}

}  // namespace

PickedVport MENU_Display_VPorts_Selection(SDMDevice& port, const std::string& title) {
    return ask(port, list(port, title, Rows::kWithMarks));
}

PickedVport MENU_Display_VPorts_Selection_Old(SDMDevice& port, const std::string& title) {
    return ask(port, list(port, title, Rows::kWithHeading));
}

PickedVport MENU_Display_VPorts_QoS_Selection(SDMDevice& port, const std::string& title) {
    return ask(port, list(port, title, Rows::kWithHeading, kVirtualPortsWithQoS),
               {{kApplyQos, "Apply QoS Settings"}});
}

int MENU_Display_MultiVPorts_Selection(SDMDevice& port, const std::string& title) {
    const bool all_marked = all_are_marked(port);
    const auto [code, own] =
        ask(port, list(port, title, Rows::kWithMarks),
            {{kMarkAll, all_marked ? "Deselect All" : "Select All"}, {kProceed, "Proceed"}});
    if (code == kProceed) return CheckAdapterEntryConfigStatusInAdapterList(port) ? kProceed : kNothingMarked;
    if (own)
        own->ConfigStatus = !own->ConfigStatus;
    else
        UpdateAllAdapterEntryNodesInAdapterList(port, code == kMarkAll && !all_marked);
    return code < 0 ? code : kStay;
}

Picked<SDMDevice*> MENU_Display_Select_Virtual_HBA(SDMDevice& port, const std::string& title) {
    auto picker = picker_for<SDMDevice*>(port, title);
    for (const VPORT_INFO& found : read_virtual_ports(port))
        if (SDMDevice* own = FindDeviceInDeviceListByDeviceWWPN(found.wwpn))
            picker.offer(own, row_of(picker.next_number(), model_line(*own), static_cast<int>(found.id),
                                     kNoFabric, own->port(), *own) +
                                  "\n");
    picker.offer_return();
    return picker.ask();
}

int MENU_VPortsDisplayMenu(SDMDevice& port, const std::string& title) {
    const std::span<i32> bytes = GetVPortWWNArray();
    if (bytes.empty()) {
        say(port_is_full(port));
        return kNoVirtualPorts;
    }
    auto picker = picker_for<std::size_t>(port, title);
    for (std::size_t place = 0; place < bytes.size(); ++place)
        picker.offer(place, base::format("     %2d: %s \n", picker.next_number(),
                                         base::to_text(virtual_name(port.port(), bytes[place])).c_str()));
    picker.offer_row(kProceed, "Commit");
    picker.offer_return();
    const auto [code, place] = picker.ask();
    if (code == 0) edit_name(port, place);
    return code ? code : kStay;
}

bool ask_name_byte(const SDMDevice& port, const std::string& behind_question,
                   const std::function<bool(const std::string&)>& take) {
    constexpr int kNothingTyped = -2;
    const u8* name = port.DevicePortProperty.WWN;
    for (;;) {
        say(base::format("Enter the new WWN (%02X-[XX]-%02X-%02x-%02X-%02X-%02X-%02X)%s: ", name[0], name[2],
                         name[3], name[4], name[5], name[6], name[7], behind_question.c_str()));
        std::string text;
        const int status = DKMO_GetStandardUserInput(text, 4);
        if (status != 0 && input_ended()) throw EndOfInput{};
        if (status == 0 && take(text)) return true;
        if (status == kNothingTyped) break;
        if (status != 0) say(kInvalidName);
    }
    say("Save configuration aborted (No changes)!\n");
    return false;
}

std::string port_is_full(const SDMDevice& port) {
    return "Selected HBA " + base::to_text(port.port()) + " already has the max number of vPorts!\n";
}

}  // namespace menus
