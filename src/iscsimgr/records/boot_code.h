// Boot code: a chain of PCI expansion ROM images. A file is checked and made fit for its adapter in memory.
#pragma once
#include <vector>

#include "base/bytes.h"
#include "iscsimgr/firmware.h"
#include "iscsimgr/ground/status.h"

namespace iscsi {

constexpr u32 kBootHeaderSize = 120;  // of an image, what holds its header values

struct BootcodeHeaderVals {
    u32 pciDataStructure;  // its offset in the image
    u32 imageLength;       // never 0
    u16 vendorId, deviceId;
    u8 codeType;  // base::RomCode
    u8 revisionHigh, revisionLow;
    bool last;
};
std::optional<BootcodeHeaderVals> cvutil_getBootcodeHeaderVals(base::Bytes image);

Status cvutil_bootCodeCheckSum(base::Bytes image);

struct BootCodeTarget {
    u32 model;
    u16 subsystem_vendor, board_id;
    std::string board_name;
};
// Checks the file and writes the adapter's ids into its images. -1: it is no whole chain.
Status fit_boot_code(std::vector<u8>& file, const BootCodeTarget& adapter);

// For a converged adapter, in whose boot code only the BIOS has a checksum: cuts off what follows the chain.
// False when there is no whole one, or no image in it is for the device.
bool cut_to_converged_chain(std::vector<u8>& file, u16 device);

// The text behind the version marker of a BIOS image; empty without one.
std::string boot_version_text(base::Bytes image);

// Fills in the versions that it finds, also before a failure.
Status list_boot_versions(base::Bytes chain, IscsiBootVersions& versions);

}  // namespace iscsi
