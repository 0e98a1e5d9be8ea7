// What a manufacturing command (-xmfgoem) asks for.
#pragma once
#include <string>

// The chips that it is meant for, by its switch -r7v, -orv, -j9, -brk or -tmb.
enum FactoryFamily : int {
    kNoFactoryFamily = 0,
    kFactoryR7V = 2,
    kFactoryOrvell = 3,
    kFactoryJ9 = 5,  // no chip belongs to it
    kFactoryBreska = 6,
    kFactoryTamber = 7,
};

struct FactoryRequest {
    std::string file;
    FactoryFamily family = kNoFactoryFamily;
    std::string region;  // as it was typed, for the keywords that take one
};
