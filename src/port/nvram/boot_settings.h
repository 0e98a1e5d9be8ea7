// Where a port's NVRAM tells what the host boots from. EFI hosts have options of their own and one boot
// device, BIOS hosts have four.
#pragma once
#include "port/nvram/parameters.h"

// A boot device's place in the record. It is empty when its port name is zero.
struct BootSlot {
    const char* label;
    RecordName HBAParameters::*port_name;
    i32 HBAParameters::*lun;
    NvramVariable name_variable, lun_variable;
};
inline constexpr BootSlot kBootSlots[] = {
    {"Prim", &HBAParameters::BootPortName, &HBAParameters::BootLunNumber, NvramVariable::BootName,
     NvramVariable::BootLun},
    {"Alt1", &HBAParameters::Alt1BootPortName, &HBAParameters::Alt1BootLunNumber, NvramVariable::Alt1BootName,
     NvramVariable::Alt1BootLun},
    {"Alt2", &HBAParameters::Alt2BootPortName, &HBAParameters::Alt2BootLunNumber, NvramVariable::Alt2BootName,
     NvramVariable::Alt2BootLun},
    {"Alt3", &HBAParameters::Alt3BootPortName, &HBAParameters::Alt3BootLunNumber, NvramVariable::Alt3BootName,
     NvramVariable::Alt3BootLun},
};

bool has_efi_boot_layout();                       // of this host
bool has_fabric_boot_lun(const SDMDevice& port);  // the board can take its boot LUN from the fabric

// Fills the boot fields of the record. The library's status; after a failed read they come from the image
// that the port's record held.
u32 GetBootDeviceInfo(SDMDevice& port, HBAParameters& parameters, NvramSet which = NvramSet::Current);
// For a board that may be managed, else kHbaNotSupported. It then answers 90, whether the read succeeded or
// not.
int GetAdapterBootDeviceInfo(SDMDevice& port, HBAParameters& parameters);

int SetBootDeviceInfo(SDMDevice& port, const HBAParameters& parameters);  // answers as updateNVRam()

void PrintStructBootParamsInfo(const SDMDevice& port, const HBAParameters& parameters);  // to the log
void log_boot_slots(const char* prefix, const HBAParameters& parameters);

// Parts of the record, from any image.
void load_efi_boot_settings(const NvramImage& image, HBAParameters& parameters);
void load_alternate_boot_devices(const NvramImage& image, HBAParameters& parameters);
