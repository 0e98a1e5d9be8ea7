#include "flash/update/wizard.h"

#include "base/file.h"
#include "base/text.h"
#include "core/board/board.h"
#include "core/model/board_ports.h"
#include "core/model/ports.h"
#include "core/runtime/command.h"
#include "core/runtime/console.h"
#include "core/runtime/log.h"
#include "flash/update/dispatch.h"
#include "flash/update/result.h"
#include "port/walk/told.h"
#include "report/report.h"
#include "report/xml.h"

using base::format;

namespace {

// What the wizard itself has to say goes to the user or, where nobody attends, to the log.
struct Voice {
    void (*about_port)(bool failed, const std::string& text);
    int (*last_words)(int status, const std::string& text, bool reboot);
    const char* no_entry;

    int at_end(int status, const std::string& text, bool reboot = false) const {
        return last_words(status, text, reboot);
    }
};

constexpr Voice kToUser = {[](bool failed, const std::string& text) {
                               command.xml() ? xml_status_in_place({failed, text}) : dkmoPrint(text);
                           },
                           [](int status, const std::string& text, bool reboot) {
                               if (status == kSuccess || status == kFlashUpdateNotRequired)
                                   return inform(status, text, reboot);
                               return report(status, text, status == kFlashUpdateIncomplete);
                           },
                           "Unable to find matching entry in config file for this HBA (Instance %u - %s)!"};

int log_line(int status, const std::string& text, bool = false) {
    VTCXLogMessage(kDebug, "ZUPupdateFlashWizard: %s", text.c_str());
    return status;
}
constexpr Voice kToLog = {[](bool, const std::string& text) { log_line(0, text); }, log_line,
                          "Skipping HBA instance %u - %s (Entry not found)..."};

constexpr char kIsCurrent[] = "HBA %u (%s) does not need to be upgraded.";

int read_list(const std::string& file, const Voice& voice, std::vector<VersionCtrEntry>& list) {
    VTCXLogMessage(kDebug, "BuildFlashCtrListFromFile: Enter with %s", file.c_str());
    const auto text = base::file::read_text(file);
    if (!text) return voice.at_end(kFlashControlFileMissing, "Unable to open file '" + file + "'!");
    list = BuildFlashCtrListFromFile(*text);
    return kSuccess;
}

int update_all(const std::string& control_file, FlashMode mode, UpdateOptions options, const Voice& voice) {
    XmlDocument document;
    options.among_all = true;
    if (GetMyDeviceList().empty()) return voice.at_end(kHbaNotFound, kNoAdaptersText);
    std::vector<VersionCtrEntry> list;
    if (int status = read_list(control_file, voice, list)) return status;

    std::map<std::string, DataFile> images;
    const auto image_of = [&](const VersionCtrEntry& entry) -> const DataFile& {
        return images.try_emplace(entry.imageFile, entry.imageFile).first->second;
    };
    for (const auto& port : GetMyDeviceList())
        if (const VersionCtrEntry* wanted = GetVersionFromFlashCtrFile(list, *port))
            image_of(*wanted);  // is read before an adapter has the turn to be written

    const Tally tally = change_all_flash([&](SDMDevice& port) {
        if (isVirtualPortHBA(port) || isFCOeHBA(port)) return passed_over();
        const VersionCtrEntry* wanted = GetVersionFromFlashCtrFile(list, port);
        if (!wanted || !GetFlashUpdatePolicy(port, mode, BuildFlashCtrListFromHBA(port), *wanted)) {
            voice.about_port(!wanted, about(port, wanted ? kIsCurrent : voice.no_entry));
            return passed_over();
        }
        // The file names this board, so whatever keeps the image from it is a failure.
        const int status = updateOptionROMSingleHBA(port, image_of(*wanted), options).status;
        const bool shares_chip = CheckAdapterFlashUpdateStatus(&port, false) == UpdatePort::ThroughFirst;
        return status == kUpdateNotNeeded || shares_chip ? passed_over() : Outcome(status);
    });
    const int attempts = tally.done + tally.failed;
    if (attempts == 0) return voice.at_end(kFlashUpdateNotRequired, "Flash update not required.");
    if (tally.failed == 0)
        return voice.at_end(
            kSuccess, format("Flash update completed successfully (%d out of %d).", tally.done, attempts),
            tally.reboot);
    return voice.at_end(kFlashUpdateIncomplete,
                        format("Some HBAs that need to be updated failed to be updated (%d out of %d)!",
                               tally.done, attempts));
}

}  // namespace

int updateFlashWizardSingleHBA(SDMDevice& port, const std::string& control_file, FlashMode mode,
                               const UpdateOptions& options) {
    if (isVirtualPortHBA(port)) return report_virtual_port(port);
    std::vector<VersionCtrEntry> list;
    if (int status = read_list(control_file, kToUser, list)) return status;
    const VersionCtrEntry* wanted = GetVersionFromFlashCtrFile(list, port);
    if (!wanted) return report(kFlashControlNoEntry, about(port, kToUser.no_entry));
    if (!GetFlashUpdatePolicy(port, mode, BuildFlashCtrListFromHBA(port), *wanted))
        return inform(kFlashUpdateNotRequired, about(port, kIsCurrent));
    return updateOptionROMSingleHBA(port, wanted->imageFile, options).status;
}

int updateFlashWizardAllHBAs(const std::string& control_file, FlashMode mode, const UpdateOptions& options) {
    const int status = update_all(control_file, mode, options, kToUser);
    VTCXLogMessage(kDebug, "updateFlashWizardAllHBAs: retStatus=%d", status);
    return status;
}

int update_all_unattended(const std::string& control_file, bool no_reset) {
    return update_all(control_file, FlashMode::ForceWrite, {.no_reset = no_reset}, kToLog);
}
