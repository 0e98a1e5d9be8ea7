#include "report/report.h"

#include "base/text.h"
#include "core/board/board.h"
#include "core/runtime/command.h"
#include "core/runtime/console.h"
#include "report/xml.h"

int report(int status, const std::string& text, bool reboot) {
    if (command.xml())
        XML_EmitStatusMessage(status != 0, status ? text.c_str() : nullptr, reboot, true, true);
    else
        dkmoPrint(text.substr(0, 255));
    return status;
}

int report_no_such_port() { return report(kHbaNotFound, "Unable to locate the specified HBA!"); }
int report_no_adapters() { return report(kHbaNotFound, "No compatible HBA(s) found in current system !"); }
int report_disabled() { return report(kOptionDisabled, "Option is currently disabled!"); }

int report_virtual_port(const SDMDevice& port) {
    return report(kVportUnsupported,
                  "Option is not available with virtual port HBA (" + base::to_text(port.port()) + ")!");
}

std::string unsupported_feature(const SDMDevice& port) {
    return base::format("This feature is not supported on this HBA (Instance %u - %s)!", port.DeviceNumber,
                        model_text(port).c_str());
}

int report_unsupported_feature(const SDMDevice& port, int status) {
    return report(status, unsupported_feature(port));
}

int report_unsupported_option(const SDMDevice& port, int status) {
    return report(status, base::format("Option is unsupported with selected HBA (Instance %u - %s)!",
                                       port.DeviceNumber, model_text(port).c_str()));
}
