#include "base/settle.h"

#include <algorithm>
#include <vector>

#include "base/patience.h"

bool base::has_arrived(Bytes old, Bytes fresh, const ReadBack& read, const WriteOld& write) {
    constexpr int kMostTries = 3;  // what puts the old content back can be cut, too
    const OneWait together;
    std::vector<u8> present(fresh.size());
    for (int tries = 0; tries < kMostTries; ++tries) {
        const bool is_known = read(present);
        if (is_known && std::ranges::equal(present, fresh)) return true;
        if ((is_known && std::ranges::equal(present, old)) || write(old)) break;
    }
    return false;
}
