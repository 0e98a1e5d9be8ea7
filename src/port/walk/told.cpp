#include "port/walk/told.h"

#include "base/text.h"
#include "core/board/board.h"
#include "core/runtime/command.h"
#include "core/runtime/console.h"

int report(const Told& told) { return report(told.status(), told.text, told.reboot); }

int tell(const Told& told) {
    if (!told.text.empty()) return report(told);
    xml_status({told.status() != kSuccess, {}, told.reboot});
    return told.status();
}

void report_in_place(const Told& told) {
    const bool failed = told.status() != kSuccess, has_why = failed && !told.text.empty();
    if (command.xml())
        xml_status_in_place({failed, has_why ? std::optional(told.text) : std::nullopt, told.reboot});
    else
        report(told);
}

Outcome PortBlocks::add(const SDMDevice* named, const Told& told) const {
    const XmlPort element(named);
    if (command.xml() || !told.text.empty()) report_in_place(told);
    return told.outcome;
}

Tally tell_each_port(const std::function<std::optional<Told>(SDMDevice&)>& change,
                     Tally (*walk)(const Change&, const TellUnanswered&)) {
    const PortBlocks document;
    int last_status = kSuccess;  // of the ports that were meant
    auto tell_one = [](const SDMDevice& port, const Told& told) {
        const XmlPort element(&port);
        report_in_place(told);
    };
    return walk(
        [&](SDMDevice& port) {
            const std::optional<Told> told = isFCOeHBA(port) ? std::nullopt : change(port);
            if (!told) return passed_over(last_status);
            tell_one(port, *told);
            last_status = told->status();
            return told->outcome;
        },
        [&](const SDMDevice& port) {
            tell_one(port, {kHbaNotSupported, unsupported_option(port)});
        });
}

std::string about(const SDMDevice& port, const char* pattern) {
    return base::format(pattern, port.DeviceNumber, model_text(port).c_str(),
                        base::to_text(port.port()).c_str());
}

void announce(const SDMDevice& port, const char* pattern) { print_unless_xml(about(port, pattern)); }

const Message* find_message(std::span<const Message> table, int status) {
    auto found = std::ranges::find_if(
        table, [&](auto& row) { return row.status == status || row.status == kAnyOther; });
    return found == table.end() ? nullptr : &*found;
}

Told told_by(std::span<const Message> table, int status, const SDMDevice& port, const std::string& file) {
    const Message& message = *find_message(table, status);
    return {status, message.names == Message::kFile ? base::format(message.pattern, file.c_str())
                                                    : about(port, message.pattern)};
}

Told ignored_virtual_port(const SDMDevice& port) {
    return {passed_over(kVportUnsupported), "Ignored virtual HBA (" + base::to_text(port.port()) + ")!"};
}
