#include "fc/nvram/parameters/change.h"

#include "core/board/board.h"
#include "core/model/ports.h"
#include "core/runtime/command.h"
#include "core/runtime/console.h"
#include "core/runtime/log.h"
#include "core/runtime/writing.h"
#include "report/xml.h"

namespace {

// `left_out` gets the message about a setting that the port does not permit, when others were written.
Told set_parameters(SDMDevice& port, const UserParameters& given, std::string& left_out) {
    if (!isAdapterSupported(&port)) return {kHbaNotSupported, about(port, kUpdateNotSupported)};
    HBAParameters record;
    if (GetHBAParamsInfo(port, record) != kSuccess || !held_nvram(port).is_sound())
        return not_to_be_changed(port);
    const Told taken = UpdateUserNVRAMConfig(port, given, record);
    if (taken.status() != kSuccess) return {for_other_hardware(taken.status()), taken.text};
    if (UpdateHBAParameters(port, record, RetrieveValueFromUserNVRAMConfig(given, "LT").has_value()) !=
        SDM_OK)
        return {kNvramUpdateFailed,
                about(port, "Unable to update HBA Parameters of this HBA (Instance %d)!")};
    if (!taken.text.empty()) {
        left_out = taken.text;
        print_unless_xml(left_out);
    }
    return PostVerifyHBAParameter(port) == SDM_OK ? update_complete(port) : written_but_not_read(port);
}

void xml_success(const std::string& left_out, bool reboot) {
    xml_status({0, left_out.empty() ? std::nullopt : std::optional(left_out), reboot});
}

}  // namespace

int SetAdapterNVRAM(SDMDevice& port, const UserParameters& given) {
    const WritingAdapter writing;
    std::string left_out;
    const Told told = set_parameters(port, given, left_out);
    if (command.xml() && told.status() == kSuccess)
        xml_success(left_out, told.reboot);
    else
        report(told);
    VTCXLogMessage(kDebug, "SetAdapterNVRAM: returned %d...", told.status());
    return told.status();
}

int SetAllAdapterNVRAM(const UserParameters& given) {
    std::string left_out;
    int supported = 0;
    const Tally tally = change_all_ports([&](SDMDevice& port) {
        if (isVirtualPortHBA(port) || isFCOeHBA(port))
            return passed_over();  // they have no NVRAM of their own
        supported += isAdapterSupported(&port);
        const Told told = set_parameters(port, given, left_out);
        if (!command.xml()) report(told);
        return told.outcome;
    });
    VTCXLogMessage(kDebug, "SetAllAdapterNVRAM: Updated %d out of %d adapter ports.", tally.done, supported);
    if (!command.xml()) return tally.result();
    if (tally.has_failed())
        return report(tally.result(), base::format("Unable to update all adapter ports (%d out of %d)!",
                                                   tally.done, supported));
    xml_success(left_out, true);  // has always asked for a reboot, needed or not
    return kSuccess;
}
