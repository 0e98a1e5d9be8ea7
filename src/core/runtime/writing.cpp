#include "core/runtime/writing.h"

#include "core/runtime/per_command.h"

namespace {
PerCommand<std::optional<std::string>> refused;
}

const std::optional<std::string>& why_not_written() { return *refused; }

WritingAdapter::WritingAdapter() {
    // First: a signal need not wait for another process.
    if (!base::UncutWrite::is_under_way() && !alone_.emplace()) {
        const CannotHoldOthersOff refusal;
        *refused = refusal.what();
        throw refusal;
    }
    uncut_.begin([this] { alone_.reset(); });
}
