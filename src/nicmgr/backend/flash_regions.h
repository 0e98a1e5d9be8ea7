// Whole regions of an adapter's flash through either back end, and the versions of the boot code in one of
// them.
#pragma once
#include <string>
#include <vector>

#include "base/bytes.h"
#include "base/flash_regions.h"
#include "flash/multiboot/fc_flash.h"
#include "nicmgr/ground/handles.h"

flash::FcFlash flash_of(const FcDevice& device);  // for the code that is shared with the engine

// CNA_STATUS_NOT_FOUND for a region that the adapter's layout lacks.
CNA_STATUS cnaGetFlashRegion(const FcDevice& device, u32 region, std::vector<u8>& content);
// Leaves the old content when it fails.
CNA_STATUS cnaSetFlashRegion(const FcDevice& device, u32 region, base::Bytes old, base::Bytes fresh);
CNA_STATUS frGetFlashRegion(const std::string& ifname, u32 region, std::vector<u8>& content);

struct BootVersions {
    std::string pxe = "N/A", fcode = "N/A", efi = "N/A";
};
// Those before an image that is no driver are kept, with CNA_STATUS_FLASH_DATA. Each back end has its own way
// to write them.
CNA_STATUS boot_versions_in(base::Bytes chain, AccessMode back_end, BootVersions& versions);
CNA_STATUS sdGetNicBootVersions(Port& port, BootVersions& versions);
CNA_STATUS frGetNicBootVersions(Port& port, BootVersions& versions);
