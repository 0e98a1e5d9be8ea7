#include "core/runtime/writing.h"

#include <vector>

#include "core/runtime/per_command.h"
#include "nicmgr/npar.h"

namespace {
PerCommand<std::optional<std::string>> refused;

// Any call of the network library that has to wait for its turn does so. What it leaves belongs to adapters
// that are away.
std::vector<std::string> finish_cut_writes() {
    constexpr std::size_t kListSize = 256 * 64;
    if (base::cut_writes().empty()) return {};
    std::vector<char> interfaces(kListSize);
    CNA_UINT32 count = 0;
    int port = 0;
    cnaNparGetMgmtFunc(interfaces.data(), &port, &count);
    return base::cut_writes();
}

bool take_turn(std::optional<base::AdaptersLock>& turn) {
    std::vector<std::string> left;
    do {  // whoever had it before us may have been killed
        turn.reset();
        left = finish_cut_writes();  // that library takes a lock of its own first
    } while (turn.emplace() && base::cut_writes() != left);
    return static_cast<bool>(*turn);
}
}  // namespace

const std::optional<std::string>& why_not_written() { return *refused; }

WritingAdapter::WritingAdapter() {
    // First: a signal need not wait for another process.
    if (!base::UncutWrite::is_under_way() && !take_turn(alone_)) {
        const CannotHoldOthersOff refusal;
        *refused = refusal.what();
        throw refusal;
    }
    uncut_.begin([this] { alone_.reset(); });
}
