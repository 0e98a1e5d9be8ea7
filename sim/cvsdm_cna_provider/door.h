// How the library's calls reach the machine: by the handle of an open port, or for the library as a whole.
#pragma once
#include "sim/machine/machine.h"

namespace sdm {

struct Call : sim::Request {  // the call on its way, with what the log tells of it
    Call(const char* name, std::string item = {}, std::optional<u64> size = {},
         std::optional<u64> option = {})
        : sim::Request{name, {}, std::move(item), size, option} {}
};

// The port that was opened under a handle; null when it is closed or has been removed since.
const sim::Port* port_behind(sim::Session& session, u32 handle);

// Runs `act(session, port)` for the port behind a handle.
template <typename Action>
u32 on_port(Call call, u32 handle, Action act) {
    sim::Session session;
    auto open = session->fc.ports.find(handle);
    if (open == session->fc.ports.end()) return session.serve(call, [] { return SDM_INVALID_HANDLE; });
    call.on = open->second;
    return session.serve(call, [&]() -> u32 {
        const sim::Port* port = port_behind(session, handle);
        return port ? act(session, sim::Port(*port)) : SDM_MAILBOX_FAILED;
    });
}

// Fills a caller's buffer: the data, as much as fits, then zeros. Answers how much data that was.
u32 fill(const sim::Session& session, void* buffer, std::size_t size, base::Bytes data);

// "8.05.44" as the bytes 8, 5, 44; false for an empty text, which tells that the version is not known.
bool store_version(base::MutableBytes bytes, std::string_view text);

}  // namespace sdm
