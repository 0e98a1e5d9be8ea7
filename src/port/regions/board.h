// What a builder knows of the board that an image is for.
#pragma once
#include "core/board/board.h"
#include "port/templates/overlay.h"

struct Board {
    Board(const SDMDevice& port)
        : chip(chip_of(port).regions),
          family(chip_of(port).nvram.family),
          revision(GetAdapterChipRevision(&port)),
          ids(board_ids(port)) {}

    const ChipRegions& chip;
    FactoryFamily family;
    u16 revision;
    BoardIds ids;
};

// A builder as RegionLoad::build.
template <int (*kBuilder)(const Board&, const DataFile&, base::MutableBytes)>
int for_port(const SDMDevice& port, const DataFile& file, base::MutableBytes image) {
    return kBuilder(port, file, image);
}
