#include "fc/persist/boot/requests.h"

#include "base/cli_status.h"
#include "base/text.h"
#include "core/runtime/console.h"
#include "core/runtime/log.h"
#include "port/targets/lookup.h"

namespace {

using base::to_text;
using enum BootRequest;

std::string names_of(const BootDeviceEntry& entry) {
    return to_text(entry.TargetNodeName) + " " + to_text(entry.TargetPortName);
}

void log_switches(const char* prefix, const HBAParameters& settings) {
    if (has_efi_boot_layout()) {
        VTCXLogMessage(kDebug, "%s EnableSelectiveLUN=%d", prefix, settings.EnableSelectiveLUN);
        VTCXLogMessage(kDebug, "%s EnableSelectiveLoggin=%d", prefix, settings.EnableSelectiveLogin);
    } else {
        VTCXLogMessage(kDebug, "%s DisableBIOS=%d", prefix, settings.DisableBIOS);
        VTCXLogMessage(kDebug, "%s Selectable Boot=%d", prefix, settings.EnableSelectableBoot);
    }
}

struct Verdict {
    BootRequest request;
    const char* why = nullptr;  // for the log
};

// Neither the slot nor the request has a device.
Verdict about_default(const HBAParameters& settings, const BootDeviceEntry& entry, i32 lun) {
    if (has_efi_boot_layout()) {
        if (!entry.ConfigMode) return {kClears, "Disable EFI boot default."};
        if (settings.EnableSelectiveLogin) return {kSetsDefault, "Set EFI boot default."};
        return {kClears, "Delete EFI boot default."};
    }
    if (!entry.ConfigMode) return {kClears, "Disable BIOS boot default."};
    if (!settings.EnableSelectableBoot)
        return {kSetsDefault, "Boot device added but enable selectable boot is disabled."};
    return {kSetsDefault,
            lun ? "Boot from a specific lun but from any target wwn mode." : "Set BIOS boot default."};
}

Verdict judge(const HBAParameters& settings, const BootDeviceEntry& entry) {
    const BootSlot& slot = kBootSlots[entry.Entry];
    const base::Wwn current = (settings.*slot.port_name).wwn(), wanted = entry.TargetPortName;
    VTCXLogMessage(kDebug, "SearchBootDeviceEntryList: Boot Type(bootDeviceIter->Entry)=%zu", entry.Entry);
    VTCXLogMessage(kDebug, "SearchBootDeviceEntryList: Boot Type(bootDeviceIter->LunID)=%d", entry.LunID);
    VTCXLogMessage(kDebug, "SearchBootDeviceEntryList: Curr Boot WWPN %s", to_text(current).c_str());
    VTCXLogMessage(kDebug, "SearchBootDeviceEntryList: New boot device %s", to_text(wanted).c_str());
    VTCXLogMessage(kDebug, "SearchBootDeviceEntryList: boot device config mode =%d", entry.ConfigMode);

    const bool selectable = settings.EnableSelectableBoot;
    if (current.empty() && wanted.empty()) return about_default(settings, entry, settings.*slot.lun);
    if (current.empty()) return {selectable && !has_efi_boot_layout() ? kChanges : kSetsDefault};
    if (wanted.empty()) return {selectable ? kChanges : kClears};
    if (current != wanted || settings.*slot.lun != entry.LunID) return {kChanges};
    if (entry.ConfigMode) return {kAlreadyConfigured, "Duplicate boot device settings."};
    return {kClears, "Disable current boot device settings."};
}

// Only the LUNs of present targets are known.
bool lacks_lun(const SDMDevice& port, const BootDeviceEntry& entry) {
    SDMTarget* target = FindTargetInTargetListByWWPN(port, entry.TargetPortName);
    return target && is_present(*target) && !find_lun(*target, static_cast<u16>(entry.LunID));
}

void fill_slot(HBAParameters& settings, const BootDeviceEntry& entry) {
    const BootSlot& slot = kBootSlots[entry.Entry];
    settings.*slot.port_name = entry.TargetPortName;
    settings.*slot.lun = entry.LunID;
    if (entry.Entry != 0) return;
    settings.BootNodeName = entry.TargetPortName.empty() ? base::Wwn() : entry.TargetNodeName;
    settings.BootTargetID = entry.TargetNumber;
    if (has_efi_boot_layout()) settings.ForceWorldLogin = 0;
}

}  // namespace

void AddBootDeviceToDeviceList(BootDeviceList& requests, const BootDeviceEntry& entry) {
    VTCXLogMessage(kDebug, "AddBootDeviceToDeviceList: %s target=%d lun=%d boottype=%zu opt=%d",
                   names_of(entry).c_str(), entry.TargetNumber, entry.LunID, entry.Entry, entry.ConfigMode);
    requests.push_back(entry);
}

void PrintBootDeviceList(const BootDeviceList& requests) {
    VTCXLogMessage(kDebug, "PrintBootDeviceList: Enter...");
    for (const BootDeviceEntry& entry : requests)
        dkmoPrint(base::format("Boot Cfg Type %zu: %s TargetId %d LunId %x", entry.Entry,
                               names_of(entry).c_str(), entry.TargetNumber, entry.LunID));
    VTCXLogMessage(kDebug, "PrintBootDeviceList: Exit...");
}

BootRequest SearchBootDeviceEntryList(const HBAParameters& settings, const BootDeviceList& requests) {
    log_switches("SearchBootDeviceEntryList: HBAParam", settings);
    VTCXLogMessage(kDebug, "SearchBootDeviceEntryList: HBAParam Boot LUN Id=%d", settings.BootLunNumber);
    const Verdict verdict = requests.empty() ? Verdict{kClears} : judge(settings, requests.front());
    if (verdict.why) VTCXLogMessage(kDebug, "SearchBootDeviceEntryList: %s", verdict.why);
    VTCXLogMessage(kDebug, "SearchBootDeviceEntryList: returned %d", static_cast<int>(verdict.request));
    return verdict.request;
}

int UpdateBootDeviceEntryList(const SDMDevice& port, HBAParameters& settings,
                              const BootDeviceList& requests) {
    for (const BootDeviceEntry& entry : requests) {
        VTCXLogMessage(kDebug, "UpdateBootDeviceEntryList %s TID=%d LID=%d BType=%zu",
                       names_of(entry).c_str(), entry.TargetNumber, entry.LunID, entry.Entry);
        if (entry.TargetPortName.empty()) {
            VTCXLogMessage(kDebug, "UpdateBootDeviceEntryList: EnableSelectableBoot=%d BType=%zu",
                           settings.EnableSelectableBoot, entry.Entry);
            fill_slot(settings, has_efi_boot_layout() ? BootDeviceEntry{.Entry = entry.Entry} : entry);
            continue;
        }
        if (lacks_lun(port, entry)) return kLunNotFound;
        VTCXLogMessage(kDebug, "UpdateBootDeviceEntryList:Copying %s", to_text(entry.TargetPortName).c_str());
        fill_slot(settings, entry);
        if (has_efi_boot_layout()) {
            settings.EnableSelectiveLogin = settings.EnableSelectiveLUN = 1;
            settings.ForceWorldLogin = 0;
        } else {
            VTCXLogMessage(kDebug, "UpdateBootDeviceEntryList:DisableBIOS=%d EnableSelectableBoot=%d",
                           settings.DisableBIOS, settings.EnableSelectableBoot);
        }
    }
    return kSuccess;
}

BootRequest SearchBootDeviceEntries(const HBAParameters& settings, const BootDeviceEntry& entry) {
    log_switches("SearchBootDeviceEntries:", settings);
    VTCXLogMessage(kDebug, "SearchBootDeviceEntries: %zu - %s target id=%d lun=%d", entry.Entry,
                   names_of(entry).c_str(), entry.TargetNumber, entry.LunID);
    VTCXLogMessage(kDebug, "SearchBootDeviceEntries: new Boot Port Name %s",
                   to_text(entry.TargetPortName).c_str());
    const bool efi = has_efi_boot_layout();
    const base::Wwn current = settings.BootPortName.wwn();
    if (current.empty() && entry.TargetPortName.empty()) {
        const bool on = efi ? settings.EnableSelectiveLogin : settings.EnableSelectableBoot;
        VTCXLogMessage(kDebug, "SearchBootDeviceEntries: %s %s boot default.", on ? "Set" : "Delete",
                       efi ? "EFI" : "BIOS");
        return on ? kSetsDefault : kClears;
    }
    if (current.empty()) return efi ? kSetsDefault : settings.EnableSelectableBoot ? kChanges : kClears;
    const bool same = current == entry.TargetPortName && settings.BootTargetID == entry.TargetNumber &&
                      settings.BootLunNumber == entry.LunID;
    return same ? kAlreadyConfigured : kChanges;
}

int UpdateBootDeviceEntries(const SDMDevice& port, HBAParameters& settings, const BootDeviceList& requests) {
    for (BootDeviceEntry entry : requests) {
        VTCXLogMessage(kDebug, "UpdateBootDeviceEntries: %zx %s %d %d", entry.Entry, names_of(entry).c_str(),
                       entry.TargetNumber, entry.LunID);
        const bool named = !entry.TargetPortName.empty();
        if (named && lacks_lun(port, entry)) return kLunNotFound;
        if (named)
            VTCXLogMessage(kDebug, "UpdateBootDeviceEntries::Copying %s",
                           to_text(entry.TargetPortName).c_str());
        if (!named || has_efi_boot_layout()) entry.TargetNumber = entry.LunID = 0;
        entry.Entry = 0;
        fill_slot(settings, entry);
        if (has_efi_boot_layout()) continue;
        settings.EnableSelectableBoot = named || settings.EnableSelectableBoot;
        settings.DisableBIOS = !settings.EnableSelectableBoot;
    }
    return kSuccess;
}
