// The library is built twice: for the engine, and for the iSCSI and NIC libraries. Here is all that differs;
// a few exported functions stand in one build only (FLASH_ENGINE_VARIANT around them).
#pragma once
#include "base/types.h"

namespace flash::variant {

constexpr bool kEngine = FLASH_ENGINE_VARIANT;

// Who built an image, in its time stamp.
constexpr u8 kOriginator = kEngine ? 20 : 4;

// Boot code versions are read by one reader for each chip family, which takes a PCI device id, files FCoE
// versions as Fibre Channel ones and refuses Breska ids; else by one reader for all, which takes a protocol.
constexpr bool kReaderForEachFamily = kEngine;

// NIC FCode and iSCSI EFI versions are shown as two decimal numbers; else digit by digit.
constexpr bool kPlainBootVersions = kEngine;

// Chip revision 2 of a file for Kallor adapters is shown as "B0"; else as "A1, B0".
constexpr bool kShowsOnlyB0 = kEngine;

// A region that an R7V or Orvell adapter lists twice gets a second try after a failed write, whose result
// counts; else the update ends at once.
constexpr bool kTriesAgain = kEngine;

// The VPD always shows the Fibre Channel boot versions; else those of the function's own protocol.
constexpr bool kVpdShowsFcVersions = kEngine;

}  // namespace flash::variant
