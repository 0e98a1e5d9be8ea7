// What a flash update is asked for. Whoever asks hands it over, so it ends with that update: above all a Yes
// to the reset of one adapter must not reach another, through which the host may boot.
#pragma once
#include <string>

#include "base/flash_regions.h"

// The families that the switches --65xx to --94xx choose.
enum ModelType : u8 { kAnyModel, k92xx, k93xx, k94xx, k65xx, k66xx, k68xx = 7, k675x };

struct UpdateOptions {
    u32 region = kRegionWholeFlash;
    ModelType model = kAnyModel;  // other adapters are passed over
    bool among_all = false;       // the adapter is one of all, and its result a part of their document
    bool all_ports = false;       // a port that does not hold the flash hands over to the one that does
    bool only_primary = false;    // of two image sets, though the other one may run
    bool no_reset = false;        // the new images wait for the host's restart
    bool activate = false;        // the adapter is reset even while the host boots from it
};

// Chooses the region of a file by a keyword: "all", "boot", "fw", "fw6800", "fw9400fc" or "fw9400fcoe". 0; as
// measure_file(); kFirmwareFileRefused or kBootFileRefused for a file that is too large.
int addUserOptionROMRequest(UpdateOptions& request, const std::string& keyword, const std::string& file);

// 0, kFileOpenFailed, or kFileCorrupted for a file that has no size.
int measure_file(const std::string& path, u32& size);
