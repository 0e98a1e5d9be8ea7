#include "flash/update/result.h"

#include "base/text.h"
#include "core/board/board.h"
#include "core/runtime/command.h"
#include "core/runtime/console.h"
#include "core/runtime/writing.h"
#include "flash/update/request.h"
#include "port/walk/all_ports.h"
#include "report/report.h"
#include "report/xml.h"

namespace {

using Stage = UpdateResult::Stage;

// Among all adapters each port has a status of its own: in its element once the file has been looked at, else
// behind it.
UpdateResult show_as_section(const SDMDevice& port, const std::function<UpdateResult()>& update) {
    std::optional<XmlPort> element(&port);
    UpdateResult result = update();
    XmlStatus told = {.status = !is_updated(result.status)};
    if (told.status) told.message = result.message;
    if (result.stage != Stage::Adapter) told.reboot.reset();
    if (result.stage != Stage::Update) element.reset();
    xml_status_in_place(told);
    return result;
}

}  // namespace

bool is_updated(int status) { return status == kSuccess || needs_reboot(status); }

flash::multiboot::Progress progress() {
    if (command.xml()) return {};
    return {dkmoDiagnosticsPrint, dkmoPrint};
}

void show_step(const std::string& line) { progress().line(line); }

UpdateResult show_update(const SDMDevice& port, bool among_all, const std::function<UpdateResult()>& update) {
    WritingAdapter writing;
    if (command.xml() && among_all) return show_as_section(port, update);
    XmlDocument document;
    std::optional<XmlPort> element(&port);
    UpdateResult result = update();
    element.reset();
    const bool updated = is_updated(result.status);
    report(updated ? kSuccess : result.status, result.message, updated);
    return result;
}

int check_file(const std::string& file, int (*say)(int, const std::string&)) {
    u32 size;
    const int status = measure_file(file, size);
    if (status == kFileOpenFailed) return say(status, "Unable to open file '" + file + "'!");
    return status ? say(status, "Selected file (" + file + ") appears to be corrupted!") : kSuccess;
}

// Data files always had a second exclamation mark.
std::string unacceptable_file(const std::string& file, const char* kind, const SDMDevice& port) {
    return base::format(
        "%s is not an acceptable flash %s file for this HBA (Instance %u - %s), wrong size and wrong file "
        "for this specific adapter!%s",
        file.c_str(), kind, port.DeviceNumber, model_text(port).c_str(),
        std::string_view(kind) == "data" ? "!" : "");
}

int inform(int status, const std::string& text, bool reboot) {
    if (command.xml())
        xml_status({0, text, reboot});
    else
        dkmoPrint(text.substr(0, 255));
    return status;
}
