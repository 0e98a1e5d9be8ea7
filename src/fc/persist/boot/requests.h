// The boot devices that a user asks for, and what they make of a port's settings.
#pragma once
#include <vector>

#include "port/nvram/boot_settings.h"

struct BootDeviceEntry {
    base::Wwn TargetNodeName = {}, TargetPortName = {};  // without a port name the slot becomes empty
    i32 TargetNumber = 0, LunID = 0;
    std::size_t Entry = 0;    // its row of kBootSlots
    bool ConfigMode = false;  // a device is set; false: the slot is cleared
};
using BootDeviceList = std::vector<BootDeviceEntry>;

void AddBootDeviceToDeviceList(BootDeviceList& requests, const BootDeviceEntry& entry);
void PrintBootDeviceList(const BootDeviceList& requests);

// What the first request does to the settings.
enum class BootRequest { kSetsDefault, kAlreadyConfigured, kChanges, kClears };
BootRequest SearchBootDeviceEntryList(const HBAParameters& settings, const BootDeviceList& requests);

// Puts the requests into the settings. 0; or kLunNotFound for a LUN that its discovered target lacks, and
// then the settings must not be written. A target that is away or not configured is taken on trust.
int UpdateBootDeviceEntryList(const SDMDevice& port, HBAParameters& settings, const BootDeviceList& requests);

// Both for a port with one boot device, whatever slot is named: the BIOS and selectable boot follow it.
BootRequest SearchBootDeviceEntries(const HBAParameters& settings, const BootDeviceEntry& entry);
int UpdateBootDeviceEntries(const SDMDevice& port, HBAParameters& settings, const BootDeviceList& requests);
