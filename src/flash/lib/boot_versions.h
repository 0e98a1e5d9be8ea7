// Versions of boot code: each image of a chain has its own, filed by kind of image and protocol.
#pragma once
#include "base/bytes.h"
#include "base/converged.h"
#include "flash_update.h"

namespace flash {

// Results of a reader, apart from 0.
enum : int { kUnknownImage = 2, kNoImage = 3, kUnknownFunction = 4 };

// The chain of a family's function. `reader` names who read it, for the log.
int read_boot_versions(base::Bytes chain, Family family, Protocol protocol, MultibootVersions& versions,
                       const char** reader = nullptr);
// The same for the updates of the engine and libnicmgr. Family::None stands for Tamber.
int read_boot_versions_for_driver(base::Bytes chain, Family family, Protocol protocol,
                                  MultibootVersions& versions, const char** reader);

}  // namespace flash
