// Which ports a picker offers, by its mode.
#include <algorithm>

#include "core/board/board.h"
#include "core/model/adapters.h"
#include "menus/pickers/ports.h"

namespace menus {
namespace {

// A set of chip type codes.
using Chips = u64;
constexpr int kLastCode = 63;  // stands for all above, the unknown chip's 100 too
constexpr Chips kAll = ~Chips{0};
constexpr Chips range(int first, int last = kLastCode) { return kAll << first & kAll >> (kLastCode - last); }
constexpr Chips codes(std::initializer_list<int> list) {
    Chips chips = 0;
    for (int code : list) chips |= Chips{1} << code;
    return chips;
}

struct Mode {
    Chips ports;
    Chips engines;  // by the chip of the port behind which they stand
    bool (*also)(const SDMDevice* port) = nullptr;
};
constexpr Mode any(Chips chips) { return {chips, chips}; }
constexpr Mode no_engines(Chips chips) { return {chips, 0}; }

constexpr Chips kOldest = codes({1}) | range(6, 9);

constexpr Mode kModes[] = {
    /*  0 */ any(kAll),
    /*  1 */ any(~codes({1})),
    /*  2 */ {kAll, kAll, [](const SDMDevice* port) { return isDaskenAdapter(port) <= 0; }},
    /*  3 */ any(~range(2, 5)),
    /*  4 */ any(~kOldest),
    /*  5 */ any(~range(2, 9)),
    /*  6 */ no_engines(range(10)),
    /*  7 */ any(~codes({10, 11})),
    /*  8 */ any(~codes({12})),
    /*  9 */ any(~codes({13})),
    /* 10 */ any(range(0, 9)),
    /* 11 */ no_engines(kAll),
    /* 12 */ no_engines(~kOldest),
    /* 13 */ {0, kAll},
    /* 14 */ any(codes({12})),
    /* 15 */ no_engines(range(10)),
    /* 16 */ no_engines(range(10) & ~codes({15})),
    /* 17 */ any(codes({15})),
    /* 18 */ any(codes({12, 15})),
    /* 19 */ no_engines(range(10)),
    /* 20 */ {codes({15}), codes({15}), [](const SDMDevice* port) { return GetPortIndex(port) % 2 == 1; }},
    /* 21 */ no_engines(~(kOldest | codes({15}))),
    /* 22 */ {codes({15, 17, 21, 26}), codes({13, 15, 17, 21, 26})},
    /* 23 */ no_engines(~codes({17})),
    /* 24 */ any(codes({21})),
    /* 25 */ any(codes({12, 15, 21, 24})),
    /* 26 */ {range(10), 0, [](const SDMDevice* port) { return !isR7VHBA(port) && !isBreskaHBA(port); }},
};

}  // namespace

PortTest ports_of_mode(int number) {
    return [number](const SDMDevice& port) {
        if (number < 0 || number >= std::ssize(kModes)) return false;
        const Mode& mode = kModes[number];
        const Chips chips = isFCOeHBA(&port) ? mode.engines : mode.ports;
        return (chips >> std::min(CoreGetKXPType(&port), kLastCode) & 1) && (!mode.also || mode.also(&port));
    };
}

}  // namespace menus
