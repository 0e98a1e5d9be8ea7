#include "menus/pickers/target_rows.h"

#include "menus/frame/headers.h"
#include "port/targets/lookup.h"

namespace menus {
namespace {

std::string line_of(const SDMTarget& target, Detail detail) {
    constexpr std::size_t kLongestSerial = 63;
    switch (detail) {
        case Detail::Vendor:
            return detail_line("Vendor", base::field_text(target.TargetVendorID));
        case Detail::Product:
            return detail_line("Product ID", base::field_text(target.TargetProductID));
        case Detail::Revision:
            return detail_line("Product Rev", base::field_text(target.TargetRevision));
        case Detail::Serial:
            return detail_line("Serial Number", target.SerialNumber.substr(0, kLongestSerial));
        case Detail::NodeName:
            return detail_line("Node Name", base::to_text(target.node()));
        case Detail::PortName:
            return detail_line("Port Name", base::to_text(target.port()));
        case Detail::PortId:
            break;
    }
    return detail_line("Port ID", base::to_text(target.port_id()));
}

}  // namespace

std::string type_word(const SDMTarget& target) {
    constexpr std::pair<u32, const char*> kWords[] = {
        {0, "Disk"}, {12, "Disk"}, {1, "Tape"}, {8, "Changer"}, {13, "SAF-TE"}};
    for (const auto& [type, word] : kWords)
        if (type == target.TargetType) return word;
    return "Device";
}

std::string detail_line(const char* name, const std::string& value) {
    return base::format("\n\t   %-29s: %s", name, value.c_str());
}

std::string details(const SDMTarget& target, std::initializer_list<Detail> lines) {
    std::string text;
    for (const Detail detail : lines) text += line_of(target, detail);
    return text;
}

std::string identity_lines(const SDMTarget& target) {
    return details(target, {Detail::Vendor, Detail::Product, Detail::PortName, Detail::PortId});
}

Picked<SDMTarget*> pick_target(SDMDevice& port, const std::string& title, const TargetLabel& label,
                               const std::vector<MenuItem>& last_rows) {
    ItemMenu<SDMTarget*> menu(title);
    for (std::size_t i = 0; i < port.Targets->size(); ++i) {
        refresh_target(port, i);
        SDMTarget& target = *(*port.Targets)[i];
        menu.offer(&target, label(target));
    }
    return menu.ask(last_rows, port_header(&port));
}

Picked<SDMLun*> pick_lun(SDMTarget& target, const std::string& title, const LunLabel& label,
                         const std::vector<MenuItem>& last_rows, const std::function<std::string()>& header) {
    ItemMenu<SDMLun*> menu(title);
    for (SDMLun& lun : target.LunList) menu.offer(&lun, label(lun));
    return menu.ask(last_rows, header);
}

}  // namespace menus
