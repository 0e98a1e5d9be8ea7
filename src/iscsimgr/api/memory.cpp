// Memory for host programs, whose misuse shows in the trace.
#include <cstdlib>
#include <utility>

#include "iscsimgr/ground/trace.h"
#include "iscsimgr/library.h"

using namespace iscsi;

namespace {
// What debuggers and careless callers leave in pointers that were never set.
constexpr std::uintptr_t kNeverSet = 0xCCCCCCCC, kAllOnes = 0xFFFFFFFF;
}  // namespace

void* icvutil_Malloc(size_t size) {
    if (size == 0) {
        TRACE(kWarnings, "**Attempted to allocate ZERO bytes - returning NULL...\n");
        return nullptr;
    }
    void* block = std::malloc(size);
    if (!block)
        TRACE(kWarnings, "**Attempted to allocate %zu bytes failed - OUT OF MEMORY - returning NULL...\n",
              size);
    return block;
}

void* icvutil_ZMalloc(size_t size) {
    void* block = icvutil_Malloc(size);
    return block ? std::memset(block, 0, size) : nullptr;
}

void icvutil_Free(void* block) {
    if (!block)
        TRACE(kWarnings, "CoreFree: Attempted to free NULL pointer...\n");
    else if (reinterpret_cast<std::uintptr_t>(block) == kNeverSet)
        TRACE(kWarnings, "CoreFree: Attempted to free uninitialized pointer...\n");
    else
        std::free(block);
}

void icvutil_PtrFree(void** block) {
    const auto value = reinterpret_cast<std::uintptr_t>(block ? *block : nullptr);
    if (value == 0)
        TRACE(kWarnings, "CoreFree: Attempted to free NULL pointer...\n");
    else if (value == kNeverSet || value == kAllOnes)
        TRACE(kWarnings, "CoreFree: Attempted to free UnInitialized pointer...\n");
    else
        std::free(std::exchange(*block, nullptr));
}
