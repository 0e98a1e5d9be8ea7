#include "flash/update/dispatch.h"

#include "base/text.h"
#include "core/model/board_ports.h"
#include "core/model/host_info.h"
#include "core/runtime/command.h"
#include "core/runtime/log.h"
#include "core/runtime/prefs.h"
#include "core/runtime/writing.h"
#include "flash/update/methods.h"
#include "flash/update/option_rom.h"
#include "port/nvram/san_boot.h"
#include "port/regions/factory_forms.h"
#include "port/templates/builders.h"
#include "port/walk/told.h"
#include "report/report.h"
#include "report/xml.h"

using base::format;
using Method = FlashUpdateMethod;

namespace {

constexpr char kDisabledHere[] = "Option is currently disabled with this OS/driver!";

// A port on which nothing is written, and why.
Outcome refuse(const SDMDevice& port, const UpdateOptions& options, const Told& why) {
    show_update(port, options.among_all, [&] {
        return UpdateResult{why.status(), why.text, UpdateResult::Stage::File};
    });
    return passed_over(why.status());
}

Told never_flashed(const SDMDevice& port) {
    return {kFlashUpdateUnsupported, about(port, kNoUpdateOfAdapter)};
}

Told not_flashed(const SDMDevice& port) {
    return {kFlashOptionUnsupported,
            about(port, "Flash update/save option is unsupported with this HBA (Instance %u - %s)!")};
}

std::optional<Told> refuse_method(const SDMDevice& port, Method method) {
    if (method == Method::WrongHost) return Told{kFlashOsUnsupported, kDisabledHere};
    if (method == Method::WrongDriver) return not_flashed(port);
    if (method == Method::UnknownChip) {
        const SubsystemIds ids(port);
        return Told{kHbaTypeUnknown, format("Unknown HBA type (Instance %u SSVID=0x%04x SSDID=0x%04x)!",
                                            port.DeviceNumber, ids.vendor, ids.device)};
    }
    if (method == Method::Unsupported ||
        (method == Method::Breska && VTCXPreferenceGetKeyValue("node.hba.utility.flash.enable") != 1))
        return never_flashed(port);
    return {};
}

bool is_never_updated(UpdatePort role) { return role >= UpdatePort::WrongHost; }

// A port that does not carry its adapter's update.
Told refuse_role(const SDMDevice& port, Method method, UpdatePort role, bool among_all) {
    if (chip_of(port).loop_era && role == UpdatePort::WrongHost)
        return {kFlashOsUnsupported, "Flash update/save is unsupported on this OS!"};
    if (chip_of(port).loop_era || (is_never_updated(role) && method != Method::Regions))
        return never_flashed(port);
    return {kUpdateNotNeeded,
            about(port, among_all
                            ? "HBA instance %u - %s does not need to be upgraded (Already at latest version)."
                            : "Flash update is not supported with selected HBA port instance %u (%s)!")};
}

bool carries_update(const SDMDevice& port, Method method, UpdatePort role, const UpdateOptions& options) {
    if (holds_board_flash(port)) return true;
    if (options.among_all && !options.all_ports) return false;
    if (method == Method::Tamber && options.region == kRegionFcFirmware) return true;
    const bool holds_flash = role == UpdatePort::Yes || role == UpdatePort::SecondPair;
    if (command.bMenu || method == Method::ExpressRegions) return holds_flash;
    if (options.all_ports) return !is_never_updated(role);
    return method == Method::Tamber ? role == UpdatePort::Yes : holds_flash;
}

// The port that writes the board's second chip. Among all adapters it has its own turn.
SDMDevice* partner_of(const SDMDevice& port) {
    constexpr int kFirstOfSecondChip = 3;
    if (GetPortIndex(&port) >= kFirstOfSecondChip) return nullptr;
    for (SDMDevice* other : physical_ports_of(port))
        if (GetPortIndex(other) >= kFirstOfSecondChip && holds_board_flash(*other)) return other;
    return nullptr;
}

bool is_reset_left_out(SDMDevice& port, const UpdateOptions& options) {
    if (options.activate) return false;
    return options.no_reset || (chip_of(port).flash.spares_san && may_boot_from_san(port));
}

Outcome update_chip(Method method, SDMDevice& port, const DataFile& file, const UpdateOptions& options) {
    if (!port.HasAnswered)
        return refuse(port, options, not_flashed(port));  // another port of the board was named
    const UpdateResult result = run_method(method, port, file, options);
    if (is_updated(result.status)) UpdateHBADeviceNodeProperty(&port);
    return result.is_for_other_hardware ? for_other_hardware(result.status) : Outcome(result.status);
}

Outcome update_model(SDMDevice& port, const DataFile& file, const UpdateOptions& options) {
    if (isVirtualPortHBA(port)) {
        if (options.among_all) XmlPort empty(&port);
        return passed_over(kFlashUpdateUnsupported);
    }
    VTCXLogMessage(kDebug, "DoFlashUpdateAdapterPortFromFile: HBA model type=%d", options.model);
    if (options.model == kAnyModel || std::ranges::count(chip_of(port).flash.model_types, options.model))
        return updateOptionROMSingleHBA(port, file, options);
    const std::string text =
        format("Skipping flash update on HBA %u - %s. MBI file does not match with hardware type!",
               port.DeviceNumber, model_text(port).c_str());
    if (!options.among_all) return passed_over(report(kFlashUpdateUnsupported, text));
    show_update(port, true, [&] { return UpdateResult{kFlashUpdateUnsupported, text}; });
    return passed_over(kFlashUpdateUnsupported);
}

// The last status of a document about all adapters. As text, each port has said its own.
void sum_up(bool failed, int completed, int total, bool reboot) {
    if (command.xml())
        report(failed, format("Unable to update Flash to all HBAs (%d of %d completed)!", completed, total),
               reboot);
}

}  // namespace

Outcome updateOptionROMSingleHBA(SDMDevice& named, const DataFile& file, UpdateOptions options) {
    if (isVirtualPortHBA(named)) return passed_over(report_virtual_port(named));
    SDMDevice& port = options.all_ports ? FindSDMDeviceToUpdateFlash(named) : named;
    // Written again, a Tamber chip would lose the image set that still runs.
    if (options.among_all && &port != &named && chip_of(port).flash.method == Method::Tamber)
        return passed_over();
    if (chip_of(port).flash.in_box != ChipFlash::kAllWorks && has_vmware_inbox_driver(port))
        return refuse(port, options, {kDriverUnsupported, kDisabledHere});
    const UpdatePort role = CheckAdapterFlashUpdateStatus(&port, false);
    if (!command.bMenu && is_never_updated(role)) return refuse(port, options, not_flashed(port));
    const Method method = doKXPCheckForOptionROM(port);
    if (auto why = refuse_method(port, method)) return refuse(port, options, *why);
    if (!carries_update(port, method, role, options))
        return refuse(port, options, refuse_role(port, method, role, options.among_all));

    WritingAdapter writing;
    options.no_reset = is_reset_left_out(port, options);
    std::optional<XmlDocument> both_chips;
    if (!options.among_all) both_chips.emplace();
    const Outcome first = update_chip(method, port, file, options);
    SDMDevice* partner = method == Method::Tamber || options.among_all ? nullptr : partner_of(port);
    if (first.kind != Outcome::kDone || !partner) return first;
    return update_chip(method, *partner, file, options).status;
}

int updateOptionROMAllHBAs(const DataFile& file, UpdateOptions options) {
    if (GetMyDeviceList().empty()) return report_no_adapters();
    options.among_all = true;
    XmlDocument document;
    int total = 0;
    const Tally tally = change_all_flash([&](SDMDevice& port) {
        if (isVirtualPortHBA(port) || isFCOeHBA(port)) return passed_over();
        ++total;
        const bool takes_part = &FindSDMDeviceToUpdateFlash(port) == &port;
        return takes_part ? updateOptionROMSingleHBA(port, file, options) : passed_over();
    });
    const bool failed = tally.has_failed() || tally.done == 0;
    sum_up(failed, tally.done, total, true);
    return failed ? kFlashUpdateFailed : kSuccess;
}

int DoFlashUpdateAdapterPortFromFile(SDMDevice& port, const DataFile& file, const UpdateOptions& options) {
    return update_model(port, file, options).status;
}

int DoFlashUpdateAllAdaptersFromFile(const DataFile& file, UpdateOptions options) {
    if (GetMyDeviceList().empty()) return report_no_adapters();
    options.among_all = true;
    if (int status =
            check_file(file.path(), [](int status, const std::string& text) { return report(status, text); }))
        return status;
    XmlDocument document;
    const Tally tally = change_all_flash([&](SDMDevice& port) { return update_model(port, file, options); });
    const bool failed = tally.has_failed() || tally.done == 0;
    sum_up(failed, tally.done, tally.done + tally.failed + tally.for_other_hardware, tally.done > 0);
    return failed ? kFlashUpdateFailed : kSuccess;
}

int UpdateFlashtoAdapterOtherPorts(const SDMDevice& port, const DataFile& file) {
    if (!chip_of(port).loop_era) return kSuccess;
    if (isHostSystemType("IA64") || isHostSystemType("ia64")) return kUpdateNotNeeded;
    Tally tally;
    tally.add(passed_over(kUpdateNotNeeded));
    for (SDMDevice* other : ports_of_board(&port))
        if (!isVirtualPortHBA(*other) && other->node() != port.node() && other->port() != port.port() &&
            CheckAdapterFlashUpdateStatus(other, false) == UpdatePort::Yes)
            tally.add(update_chip(Method::Bios, *other, file, {}).status);
    return tally.result();
}
