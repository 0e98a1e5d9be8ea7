// What a manufacturing command (-xmfgoem) asks for.
#pragma once
#include <string>

#include "core/board/factory_family.h"

struct FactoryRequest {
    std::string file;
    FactoryFamily family = kNoFactoryFamily;
    std::string region;  // as it was typed, for the keywords that take one
};
