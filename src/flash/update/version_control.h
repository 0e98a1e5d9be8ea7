// The flash version control file: for each board, the versions that it should have and the image that brings
// them.
//
//     ; SSDID,SSVID,model,BIOS,EFI,FCode,firmware,image file,multiboot version
//     0x010D,0xC04A,VKE6642,3.31,6.30,3.29,8.4.0,/var/tmp/vke6642.bin,2.14.6
#pragma once
#include <string>
#include <vector>

#include "core/board/device.h"
#include "port/regions/image_version.h"

// A line of the file, or what an adapter has now.
struct VersionCtrEntry {
    std::string ssdid, ssvid, model;
    ImageVersion biosVersion = {}, efiVersion = {}, fcodeVersion = {};  // the third number is 0
    ImageVersion fwVersion = {};
    std::string imageFile;
    ImageVersion mbiVersion = {};
};

std::vector<VersionCtrEntry> BuildFlashCtrListFromFile(std::string_view text);
// The first line for the port's board; null when there is none.
const VersionCtrEntry* GetVersionFromFlashCtrFile(const std::vector<VersionCtrEntry>& list,
                                                  const SDMDevice& port);
VersionCtrEntry BuildFlashCtrListFromHBA(const SDMDevice& port);

// An adapter is updated when one of its versions, against the file's, is:
enum class FlashMode {
    Standard,        // older
    ForceWrite,      // anything
    ForceRewrite,    // older or the same
    ForceDowngrade,  // different
};
bool GetFlashUpdatePolicy(const SDMDevice& port, FlashMode mode, const VersionCtrEntry& has,
                          const VersionCtrEntry& wanted);
