// To which chips the menus offer what: sets of the type codes of chip.h.
#pragma once
#include <algorithm>

#include "core/board/board.h"

namespace chips {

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

// Utilities.
constexpr Set kWithSaveRows =
    range(1, 12);  // one such port brings the rows that save flash and load templates
constexpr Set kFlashSaved = ~codes({15, 17});
constexpr Set kMultiboot = range(15);  // versions are compared before an update
constexpr Set kWithTables = codes({12, 15, 21, 24});
constexpr Set kWithMpiTable = codes({15});

// Diagnostics.
constexpr Set kLoopback = range(0, 12) | codes({15, 21, 24, 25, 26});
constexpr Set kLoopbackByPreference = codes({17});
constexpr Set kTransceiver = codes({17, 21, 24, 25, 26});
constexpr Set kTransceiverOfSomeBoards = range(10, 12), kTransceiverOfMostBoards = codes({15});
constexpr Set kPlainPatterns = codes({21, 24});  // and large loopbacks from point to point
constexpr Set kFirstExternal = range(0, 11), kFirst10Bit = codes({12}),
              kFirstEchoOrExternal = codes({17, 26});
constexpr Set kSerialLoopbacks = codes({12}), kInternalLoopback = codes({15, 21, 24, 26}),
              kMaxIoLoopback = codes({12, 24});
constexpr Set kEchoLoopback = codes({15, 26}), kEchoByPreference = codes({17, 21});

}  // namespace chips
