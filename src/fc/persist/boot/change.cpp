#include "fc/persist/boot/change.h"

#include "core/board/board.h"
#include "core/model/model.h"
#include "core/model/ports.h"
#include "core/runtime/log.h"
#include "core/runtime/writing.h"
#include "fc/nvram/parameters/table.h"
#include "fc/nvram/told.h"
#include "port/targets/lookup.h"

namespace {

// Nothing is to be done. XML says so as a failure, whose text alone it would show.
int report_no_change(const SDMDevice& port, const char* pattern) {
    report(kUnknownError, about(port, pattern));
    return kSuccess;
}

int save(SDMDevice& port, const HBAParameters& settings,
         const char* failure = "Unable to update HBA Parameters of this HBA (Instance %d)!") {
    const int status = SetBootDeviceInfo(port, settings);
    if (status != kSuccess && status != kNvramReadFailed) return report(status, about(port, failure));
    const bool is_read = status == kSuccess && PostVerifyHBAParameter(port) == SDM_OK;
    return report(is_read ? update_complete(port) : written_but_not_read(port));
}

// 0 with the port's settings; else the user has been told.
int check_and_read(SDMDevice& port, HBAParameters& settings) {
    // A virtual port has no NVRAM of its own: the write would go to the port that carries it.
    if (isVirtualPortHBA(port)) return report_virtual_port(port);
    if (!isAdapterSupported(&port)) return report(kHbaNotSupported, unsupported_adapter(port));
    const auto status = static_cast<int>(GetBootDeviceInfo(port, settings));
    if (status != kSuccess) return report(status, parameters_unreadable(port));
    return held_nvram(port).is_sound() ? kSuccess : report(not_to_be_changed(port));
}

// The names of a target are easily swapped, and no BIOS would find it. One that is away is taken as it is
// named.
bool has_swapped_names(const SDMDevice& port, const BootDeviceEntry& request) {
    return request.TargetNodeName != request.TargetPortName &&
           port.Targets->find(request.TargetPortName, request.TargetNodeName);
}

}  // namespace

std::string unsupported_adapter(const SDMDevice& port) {
    return about(port, "Unsupported HBA (Instance %u - %s)!");
}

std::string parameters_unreadable(const SDMDevice& port) {
    return about(port, "Unable to retrieve HBA parameters of HBA instance %d!");
}

int SetAdapterBootDevices(SDMDevice& port, const BootDeviceList& requests) {
    VTCXLogMessage(kDebug, "SetAdapterBootDevices: enter...");
    const WritingAdapter writing;
    HBAParameters settings;
    if (const int status = check_and_read(port, settings)) return status;
    for (const BootDeviceEntry& request : requests)
        if (has_swapped_names(port, request))
            return report(kTargetNotFound, target_not_found(request.TargetPortName));
    if (SearchBootDeviceEntryList(settings, requests) == BootRequest::kAlreadyConfigured)
        return report_no_change(
            port, "Selected device is already configured as current boot device of HBA instance %u");
    if (const int status = UpdateBootDeviceEntryList(port, settings, requests))
        return report(status, "Configuration aborted. Invalid LUN number!");
    return save(port, settings);
}

int SetAutoBootDevices(SDMDevice& port) {
    if (g_bIsIA64Host) return report(kHostTypeUnsupported, "Option is unsupported with selected HBA!");
    const WritingAdapter writing;
    HBAParameters settings;
    if (const int status = check_and_read(port, settings)) return status;
    if (settings.BootPortName.wwn().empty() && !settings.DisableBIOS && settings.EnableSelectableBoot == 1)
        return report_no_change(port,
                                "Current HBA already configured with BIOS boot default (HBA instance %u).");
    UpdateBootDeviceEntryList(port, settings, {BootDeviceEntry()});
    settings.EnableSelectableBoot = 1;  // a BIOS that is switched off stays so: that is `-n`'s to change
    return save(port, settings, "Unable to set the BIOS boot default on HBA instance %u!");
}

int SetSelectableBootOption(SDMDevice& port, const UserParameters& given) {
    const WritingAdapter writing;
    HBAParameters settings;
    if (const int status = check_and_read(port, settings)) return status;
    if (const Told told = UpdateUserNVRAMConfig(port, given, settings); told.status() != kSuccess)
        return report(told);
    if (RetrieveValueFromUserNVRAMConfig(given, "FB") && !has_fabric_boot_lun(port))
        return report_unsupported_feature(port);  // its chip could, but the board does not store it
    return save(port, settings);
}
