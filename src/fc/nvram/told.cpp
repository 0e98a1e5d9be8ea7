#include "fc/nvram/told.h"

#include "base/text.h"
#include "core/board/board.h"
#include "core/runtime/command.h"
#include "core/runtime/console.h"
#include "port/nvram/write.h"
#include "report/xml.h"

int report(const Told& told) { return report(told.status(), told.text, told.reboot); }

void report_in_place(const Told& told) {
    const bool failed = told.status() != kSuccess;
    if (command.xml())
        XML_EmitStatusMessage(failed, failed ? told.text.c_str() : nullptr, told.reboot, false, false);
    else
        report(told);
}

Tally tell_each_port(const std::function<std::optional<Told>(SDMDevice&)>& change) {
    if (command.xml()) XML_EmitMainHeader();
    int last_status = kSuccess;  // of the ports that were meant
    const Tally tally = change_all_ports([&](SDMDevice& port) {
        const std::optional<Told> told = isFCOeHBA(&port) ? std::nullopt : change(port);
        if (!told) return passed_over(last_status);
        const XmlPort element(&port);
        report_in_place(*told);
        last_status = told->status();
        return told->outcome;
    });
    if (command.xml()) XML_EmitMainFooter();
    return tally;
}

std::string about(const SDMDevice& port, const char* pattern) {
    return base::format(pattern, port.DeviceNumber, model_text(port).c_str(),
                        base::to_text(port.port()).c_str());
}

void announce(const SDMDevice& port, const char* pattern) {
    if (!command.xml()) dkmoPrint(about(port, pattern));
}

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

Told update_complete(const SDMDevice& port) {
    if (IsNoRebootRequired()) return {kSuccess, about(port, kUpdateComplete)};
    return {kSuccess,
            about(port,
                  "HBA Parameters update complete. Changes have been saved to HBA instance %u and a reboot "
                  "is required."),
            true};
}

Told written_but_not_read(const SDMDevice& port) {
    return {kNvramReadFailed, about(port, kCannotRetrieve) + " The changes have been saved.",
            !IsNoRebootRequired()};
}

Told ignored_virtual_port(const SDMDevice& port) {
    return {passed_over(kVportUnsupported), "Ignored virtual HBA (" + base::to_text(port.port()) + ")!"};
}
