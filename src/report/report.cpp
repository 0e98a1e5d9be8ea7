#include "report/report.h"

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
