// How a back end reads and writes one setting of a port. It is handed the port's payload; the handle has been
// checked.
#pragma once
#include <initializer_list>
#include <span>
#include <type_traits>

#include "nicmgr/ground/handles.h"
#include "nicmgr/settings.h"

// Hosts pass a switch as an int.
template <typename T>
using Given = std::conditional_t<std::is_same_v<T, CNA_BOOLEAN>, int, T>;

template <typename T>
using Getter = CNA_STATUS(Port& port, T& value);
template <typename T>
using Setter = CNA_STATUS(Port& port, Given<T> value, int need_reset);  // which only the network driver heeds

template <typename T>
struct Access {
    Getter<T>* get = nullptr;  // null: not supported
    Setter<T>* set = nullptr;
};

// Fills a list of a capability record and its count.
inline void list_values(std::span<const u32> values, u32* list, u32& count) {
    count = static_cast<u32>(std::ranges::copy(values, list).out - list);
}

inline CNA_STATUS offer(CNA_PROPERTY_CAPS& caps, u32 type, std::span<const u32> options) {
    caps = {};
    caps.type = type;
    list_values(options, caps.options, caps.optionCount);
    return CNA_STATUS_OK;
}
