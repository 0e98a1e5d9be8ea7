// What a chip is and can do: one entry for each, in chips.cpp, which names what it has. A new command adds
// the fields that it asks about, with the usual value as their default.
#pragma once
#include <span>

#include "core/board/chip_converged.h"
#include "core/board/chip_fabric.h"
#include "core/board/chip_flash.h"
#include "core/board/chip_menus.h"
#include "core/board/chip_nvram.h"
#include "core/board/chip_regions.h"
#include "core/board/chip_reports.h"

// The line that tells an adapter's temperature.
enum class Temperature : u8 {
    None,        // no such line
    Unknown,     // "N/A"
    SomeBoards,  // read on isOstrikHBA() boards, else "N/A"
    Read,
};

// Boot code versions in flash, beside the one that runs.
enum class FlashVersions : u8 { None, XmlOnly, Told };

struct Chip {
    u8 code;                // type code
    u16 devices[5]{};       // its PCI device ids
    u8 update_class = 0;    // Get4GbAnd8GbKXPType()
    u16 nvram_size = 512;   // bytes of an NVRAM image
    u16 vpd_size = 1024;    // bytes of the VPD, which holds the serial number; 0: no VPD
    bool loop_era = false;  // early chips, whose links are loops: "Loop Down" and no word on the transceiver
    bool virtual_ports = true;
    bool virtual_port_qos = true;
    bool extended_credits = false;  // the buffer-to-buffer credit option for long distances
    bool beacon = true;
    bool fec = false;           // forward error correction is told with the port's state
    bool enode_mac = false;     // has a MAC address of its own on the converged network
    bool login_areas = false;   // the fabric gives each of its logins an area of its own
    bool can_hide = false;      // left out of the port list when the preferences say so
    bool bios_defaults = true;  // a new boot code takes over the BIOS settings that the old one holds
    bool image_version = true;  // the VPD tells one version of the whole flash image, not one of each part
    FlashVersions flash_versions = FlashVersions::Told;
    Temperature temperature = Temperature::None;
    const char* revisions[2] =
        {};  // names of chip revisions 1 and 2, "" for none; null: the revision is not told

    ChipFabric fabric = {};
    ChipFlash flash = {};
    ChipNvram nvram = {};
    ChipReports reports = {};
    ChipRegions regions = {};
    ChipConverged converged = {};
    ChipMenus menus = {};
};

std::span<const Chip> all_chips();  // "any other chip" is the last
const Chip& chip_of(u16 device);
