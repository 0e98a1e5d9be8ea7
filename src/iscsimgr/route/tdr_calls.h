// Calls into the low-level driver library: tdr::HBAReset(handle, &record), and so for each entry point. All
// pass the same gate.
#pragma once
#include <functional>

#include "base/bytes.h"
#include "iscsimgr/ground/slots.h"
#include "iscsimgr/ground/status.h"
#include "iscsimgr/route/tdr_entries.h"

namespace iscsi::tdr {

// What the gate needs to know of a call's arguments.
struct Arguments {
    std::optional<u32> handle;  // the first, when it is a number
    void* record = nullptr;     // the first untyped pointer
    u32 record_size = 0;
};
Status through_gate(Number entry, const Arguments& arguments, const std::function<u32(void*)>& call);

template <typename Signature>
struct Wrapper;

template <typename... Parameters>
struct Wrapper<u32(Parameters...)> {
    Number entry;

    Status operator()(Parameters... values) const { return clearing(kEntries[entry].record_size, values...); }

    // For a port that has this route.
    template <typename... Rest>
    Status operator()(const Slot& port, Rest... rest) const {
        return (*this)(port.TDRHandle.get(), rest...);
    }

    // For a record whose size the caller tells.
    Status clearing(u32 record_size, Parameters... values) const {
        Arguments arguments = {.handle = first_number(values...), .record_size = record_size};
        ((arguments.record = arguments.record ? arguments.record : untyped(values)), ...);
        return through_gate(entry, arguments, [&](void* address) {
            return reinterpret_cast<u32 (*)(Parameters...)>(address)(values...);
        });
    }

  private:
    template <typename First, typename... Rest>
    static std::optional<u32> first_number(First first, Rest...) {
        if constexpr (std::is_same_v<First, u32>) return first;
        return std::nullopt;
    }
    template <typename Value>
    static void* untyped(Value value) {
        if constexpr (std::is_same_v<Value, void*>) return value;
        return nullptr;
    }
};

#define TDR_WRAPPER(name, ...) inline constexpr Wrapper<decltype(TDR##name)> name = {k##name};
TDR_ENTRIES(TDR_WRAPPER)
#undef TDR_WRAPPER

// SetInteractiveSendTarget, with the answer copied field by field. `bytes` counts all that the library had.
constexpr u32 kTargetsAreEntries = 1, kNoTargetsWanted = 255;  // values of `state`
Status send_targets(u32 handle, void* portal, u32 size, u32* bytes, u32* state, void* targets);

}  // namespace iscsi::tdr
