// Which ports a picker offers, by its mode.
#include "core/model/ports.h"
#include "menus/pickers/chip_sets.h"
#include "menus/pickers/ports.h"

namespace menus {
namespace {

using namespace chips;

struct Mode {
    Set ports;
    Set engines;  // by the chip of the port behind which they stand
    bool (*also)(const SDMDevice* port) = nullptr;
};
constexpr Mode any(Set set) { return {set, set}; }
constexpr Mode no_engines(Set set) { return {set, 0}; }

constexpr Set kOldest = codes({1}) | range(6, 9);

constexpr Mode kModes[] = {
    /*  0 */ any(kAll),
    /*  1 */ any(~codes({1})),
    /*  2 */ {kAll, kAll, [](const SDMDevice* port) { return isDaskenAdapter(*port) <= 0; }},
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
    /* 26 */ {range(10), 0, [](const SDMDevice* port) { return !isR7VHBA(*port) && !isBreskaHBA(*port); }},
};

}  // namespace

PortTest ports_of_mode(int number) {
    return [number](const SDMDevice& port) {
        if (number < 0 || number >= std::ssize(kModes)) return false;
        const Mode& mode = kModes[number];
        const Set offered = isFCOeHBA(port) ? mode.engines : mode.ports;
        return has(offered, port) && (!mode.also || mode.also(&port));
    };
}

}  // namespace menus
