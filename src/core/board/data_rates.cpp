// The data rates of a port: those of its chip that its board has.
#include "core/board/board.h"

namespace {

// What a board leaves of its chip's rates. 0: 1 Gb, 1: 2 Gb, 2: automatic, 3 to 6: 4, 8, 16 and 32 Gb.
constexpr struct {
    bool (*is_board)(const SDMDevice& port);
    SmallSet rates;
} kBoards[] = {
    {isVKR4GAdapter, {0, 1, 2}},
    {is16GN4FCOnlyHBA, {2, 4, 5}},
    {isTamber16GHBA, {2, 3, 4, 5}},
    {isDremin16GHBA, {2, 3, 4, 5}},
    {isTamber32GHBA, {2, 4, 5, 6}},
    {isDremin32GHBA, {2, 4, 5, 6}},
    {isPelmarHBA, {}},
};

}  // namespace

SmallSet data_rates(const SDMDevice& port) {
    SmallSet rates = chip_of(port).nvram.data_rates;
    for (const auto& board : kBoards)
        if (board.is_board(port)) rates.bits &= board.rates.bits;
    return rates;
}
