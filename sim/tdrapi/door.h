// How the low-level library's calls reach a port. Most are one of the driver's requests under another name.
#pragma once
#include "base/outside/tdrapi.h"
#include "sim/machine/iscsi/port.h"

namespace tdr {

using sim::iscsi::Exchange;
using sim::iscsi::Port;

constexpr u32 kInvalidHandle = kTdrStatus + 0x65, kNoDevice = kTdrStatus + 0x6D;

// Runs `act` for the port behind a handle. It answers as the driver does; the call answers the library's
// status.
u32 on_port(sim::Request call, u32 handle, const std::function<u32(Port&)>& act);

// A request with the caller's record both ways. `index` goes as the instance and as the option word.
u32 request(const char* name, u32 handle, u32 code, u16 sub_code, void* record, u32 size, u32 index = 0);

inline base::MutableBytes bytes_at(void* record, u32 size) { return {static_cast<u8*>(record), size}; }

}  // namespace tdr
