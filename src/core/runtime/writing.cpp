#include "core/runtime/writing.h"

#include "base/cut_writes.h"
#include "core/runtime/at_work.h"
#include "core/runtime/per_command.h"
#include "nicmgr/npar.h"

namespace {
PerCommand<std::optional<std::string>> refused;
}

std::vector<std::string> finish_cut_writes(base::file::Turn turn) {
    constexpr std::size_t kListSize = 256 * 64;
    if (base::cut_writes().empty()) return {};
    if (turn == base::file::Turn::OnlyIfFree && base::AdaptersLock(turn).is_busy()) return {};
    const TurnForWriter meanwhile;
    std::vector<char> interfaces(kListSize);
    CNA_UINT32 count = 0;
    int port = 0;
    cnaNparGetMgmtFunc(interfaces.data(), &port, &count);  // as does each call that waits for its turn
    return base::cut_writes();
}

const std::optional<std::string>& why_not_written() { return *refused; }

WritingAdapter::WritingAdapter() {
    const bool nested = base::UncutWrite::is_under_way();
    const auto take_turn = [&] {
        const TurnForWriter meanwhile;
        return static_cast<bool>(uncut_.emplace());
    };
    std::vector<std::string> left;
    do {  // whoever had the turn before us may have been killed
        uncut_.reset();
        if (!nested) left = finish_cut_writes();  // that library takes a lock of its own first
    } while (take_turn() && !nested && base::cut_writes() != left);
    if (*uncut_) return;
    const CannotHoldOthersOff refusal;
    *refused = refusal.what();
    throw refusal;
}
