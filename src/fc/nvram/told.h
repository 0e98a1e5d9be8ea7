// What several operations on the NVRAM say.
#pragma once
#include "port/nvram/told.h"

// Holds the message patterns that NVRAM operations share, and declares two functions that turn a
// finished write into a Told. The patterns differ in their placeholders, so the arguments must
// follow the order and types of the one in use.
constexpr char kUpdating[] = "Updating HBA Parameters on HBA instance %d - %8s. Please wait...";
constexpr char kUpdateNotSupported[] = "Parameters update not supported with selected HBA (Instance %d)!";
constexpr char kFailedToUpdate[] = "Failed to update HBA parameters of selected HBA (Instance %u)!";
constexpr char kFailedToProgram[] = "Failed to program HBA parameters (Instance %u)!";
constexpr char kIncorrectFile[] =
    "Incorrect file detected. Please select different NVRAM file for this HBA (Instance %d - %s)!";
// Takes the instance, a text and the WWPN, and prints over two lines.
constexpr char kSkippingForeignFile[] =
    "Skipping HBA Parameters Update on HBA instance %u - %s.\nIncorrect NVRAM file for this HBA (WWPN %s)!";
constexpr char kWrongSize[] = "NVRAM file must be 256 or 512 bytes!";
constexpr char kCorruptedFile[] = "Selected file (%s) appears to be corrupted!";
constexpr char kInvalidFile[] = "Selected file (%s) appears to have invalid data!";
// Serves when no reboot is needed; update_complete() has its own text for the other case.
constexpr char kUpdateComplete[] =
    "HBA Parameters update complete. Changes have been saved to HBA instance %u.";

Told update_complete(const SDMDevice& port);  // with the request for a reboot, when the last write needs one
Told written_but_not_read(const SDMDevice& port);
