// The door through which the libraries ask for the operating system.
#include "base/outside/simhost.h"

#include <cerrno>
#include <cstring>

#include "base/bytes.h"
#include "base/host.h"
#include "base/thread.h"
#include "sim/machine/host/clock.h"
#include "sim/machine/host/files.h"
#include "sim/machine/host/ipc.h"
#include "sim/machine/host/nodes.h"
#include "sim/machine/host/programs.h"

namespace {

int give(int* result, const sim::SystemResult& answer) {
    *result = answer.value;
    if (answer.value < 0) errno = answer.error;
    return 1;
}

constexpr SimHost kDoors = {
    .version = 1,
    .open =
        [](const char* path, int, int* descriptor) {
            sim::SystemResult result;
            return sim::open_node(path, result) ? give(descriptor, result) : 0;
        },
    .ioctl =
        [](int descriptor, unsigned long request, void* argument, int* answer) {
            sim::SystemResult result;
            return sim::control_node(descriptor, request, argument, result) ? give(answer, result) : 0;
        },
    .close =
        [](int descriptor, int* answer) {
            sim::SystemResult result;
            return sim::close_node(descriptor, result) ? give(answer, result) : 0;
        },
    .make_node =
        [](const char* path, u32, u32 major, u32 minor, int* answer) {
            sim::SystemResult result;
            return sim::make_node(path, major, minor, result) ? give(answer, result) : 0;
        },
    .run =
        [](const char* const argv[], int kept, void (*out)(void*, const char*, std::size_t), void* context,
           int* exit_code) {
            base::host::keep_while_programs_run(kept);
            std::optional<base::StopsWait> stops_wait;  // as for the library that asks
            if (kept >= 0) stops_wait.emplace();
            std::vector<std::string> arguments;
            for (; *argv; ++argv) arguments.emplace_back(*argv);
            sim::ProgramResult result = sim::run_program(arguments);
            out(context, result.output.data(), result.output.size());
            *exit_code = result.exit_code;
            return 1;
        },
    .path = [](const char* fixed_path, char* buffer, std::size_t size) -> const char* {
        auto place = sim::system_path(fixed_path);
        if (!place) return fixed_path;
        if (place->size() >= size) return nullptr;
        return std::strcpy(buffer, place->c_str());
    },
    .identity =
        [](utsname* name, u32* real_uid) {
            sim::Session session;
            const sim::Record& host = session->description.only("host");
            *name = {};
            base::set_field(name->sysname, host.text("sysname"));
            base::set_field(name->nodename, host.text("name"));
            base::set_field(name->release, host.text("release"));
            base::set_field(name->machine, host.text("machine"));
            *real_uid = static_cast<u32>(host.number("uid"));
            return 0;
        },
    .now_us = [](int monotonic) { return sim::now_us(monotonic != 0); },
    .real_us = sim::real_length_us,
    .waited = sim::have_waited,
    .ipc = &sim::kIpc,
};
}  // namespace

const SimHost* simhost() { return &kDoors; }
