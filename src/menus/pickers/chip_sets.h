// Sets of the type codes of core/board/chip.h, for pickers whose modes are numbered.
#pragma once
#include <algorithm>

#include "core/board/board.h"

namespace menus::chips {

using Set = u64;
constexpr int kLastCode = 63;  // stands for all above, the unknown chip's 100 too
constexpr Set kAll = ~Set{0};
constexpr Set range(int first, int last = kLastCode) { return kAll << first & kAll >> (kLastCode - last); }
constexpr Set codes(std::initializer_list<int> list) {
    Set set = 0;
    for (int code : list) set |= Set{1} << code;
    return set;
}
inline bool has(Set set, const SDMDevice& port) {
    return set >> std::min(CoreGetKXPType(port), kLastCode) & 1;
}

}  // namespace menus::chips
