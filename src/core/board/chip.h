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

// What a chip is, in the order of the update classes that host programs know.
enum class ChipLine : u8 {
    Other,
    Gb4,
    Dasken2,
    Jesmont,
    Gb8,
    Kallor,
    R7V,
    OrvellCna,
    OrvellFc,
    Tamber,
    Breska
};

struct Chip {
    u8 code;           // type code
    u16 devices[8]{};  // its PCI device ids
    ChipLine line = ChipLine::Other;
    u8 kind = 0;  // the 2 Gb chips, the 4 Gb ones, and those of Kallor, R7V and OrvellCna are numbered from 1
    u8 dasken = 0;            // entry boards, of the first (1) or the second generation (2)
    bool fc_function = true;  // else the converged adapter's other functions: network, iSCSI, RDMA

    u16 nvram_size = 512;   // bytes of an NVRAM image
    u16 vpd_size = 1024;    // bytes of the VPD, which holds the serial number; 0: no VPD
    bool loop_era = false;  // early chips, whose links are loops: "Loop Down" and no word on the transceiver
    bool virtual_ports = true;
    bool virtual_port_qos = true;
    bool extended_credits = false;  // the buffer-to-buffer credit option for long distances
    bool beacon = true;
    bool fec = false;              // forward error correction is told with the port's state
    bool enode_mac = false;        // has a MAC address of its own on the converged network
    bool login_areas = false;      // the fabric gives each of its logins an area of its own
    bool can_hide = false;         // left out of the port list when the preferences say so
    bool bios_defaults = true;     // a new boot code takes over the BIOS settings that the old one holds
    bool image_version = true;     // the VPD tells one version of the whole flash image, not one of each part
    bool large_option_rom = true;  // of 1 MB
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

    u8 update_class() const { return fc_function ? static_cast<u8>(line) : 0; }
};

std::span<const Chip> all_chips();  // "any other chip" is the last
const Chip& chip_of(u16 device);
