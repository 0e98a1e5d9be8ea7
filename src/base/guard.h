// No exception leaves an exported function: its callers are C.
#pragma once
#include <cxxabi.h>

#include <new>
#include <type_traits>

namespace base {

// What `work` returns; `no_memory` when memory ran out, `failed` after any other exception.
template <typename Work, typename Result = std::invoke_result_t<Work>>
Result guarded(std::type_identity_t<Result> no_memory, std::type_identity_t<Result> failed, Work work) {
    try {
        return work();
    } catch (const abi::__forced_unwind&) {  // the host cancels its thread: swallowing this ends the process
        throw;
    } catch (const std::bad_alloc&) {
        return no_memory;
    } catch (...) {
        return failed;
    }
}

// For a function that has one answer for all failures.
template <typename Work, typename Result = std::invoke_result_t<Work>>
Result guarded(std::type_identity_t<Result> failed, Work work) {
    return guarded<Work, Result>(failed, failed, work);
}

// For a function without a result.
template <typename Work>
void guarded(Work work) {
    guarded(false, [&] {
        work();
        return true;
    });
}

}  // namespace base
