// What a manufacturing command (-xmfgoem) asks for.
#pragma once
#include <string>

#include "base/types.h"
#include "core/board/factory_family.h"

struct FactoryRequest {
    std::string file;
    FactoryFamily family = kNoFactoryFamily;
    u32 region = 0;             // for the keywords that take one
    bool only_primary = false;  // of two image sets
    bool force = false;         // also what is older than the adapter's own
    bool is_oxa = false;        // files for other boards are no failure
};
