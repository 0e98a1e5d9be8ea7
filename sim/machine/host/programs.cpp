#include "sim/machine/host/programs.h"

#include <set>

#include "base/host.h"
#include "base/text.h"
#include "sim/machine/host/clock.h"
#include "sim/machine/host/files.h"

namespace sim {

namespace {
using Arguments = std::vector<std::string>;

ProgramResult nothing(const Arguments&) { return {}; }

ProgramResult real_program(const Arguments& arguments) {
    auto [exit_code, output] = base::host::run_on_system(arguments);
    return {exit_code, output};
}

// The real program, told where the machine keeps the files named.
ProgramResult on_mapped_paths(const Arguments& arguments) {
    Arguments mapped = arguments;
    for (std::size_t i = 1; i < mapped.size(); ++i) mapped[i] = system_path(mapped[i]).value_or(mapped[i]);
    return real_program(mapped);
}

ProgramResult uptime(const Arguments&) {
    u64 minutes = now_us(true) / 60'000'000;
    auto part = [](u64 number) { return static_cast<unsigned>(number); };
    return {0, base::format(" up %u days, %2u:%02u,  1 user,  load average: 0.00, 0.00, 0.00\n",
                            part(minutes / 1440), part(minutes / 60 % 24), part(minutes % 60))};
}

ProgramResult list_modules(const Arguments&) {
    Session session;
    std::set<std::string> modules;
    for (auto [kind, key] : {std::pair{"fcport", "module"}, {"nic", "driver"}, {"iscsi", "node"}})
        for (const Record* record : session->description.all(kind)) modules.emplace(record->text(key));
    std::string list = "Module                  Size  Used by\n";
    for (const std::string& module : modules) list += base::format("%-19s %8u  0\n", module.c_str(), 16384);
    return {0, list};
}

// The flash tools: vmkload_app TOOL INTERFACE IMAGE.
ProgramResult write_network_flash(const Arguments& arguments) {
    if (arguments.size() != 4) return {1};
    const std::string machine = Session()->directory;  // no session may last: the tool needs its own
    return real_program(
        {library_folder() + "/../bin/simflash", machine, arguments[1], arguments[2], arguments[3]});
}

constexpr struct {
    std::string_view name;
    ProgramResult (*run)(const Arguments&);
} kPrograms[] = {
    {"depmod", nothing},
    {"cvinstall", nothing},
    {"sh", nothing},
    {"stty", nothing},
    {"clear", nothing},
    {"cp", on_mapped_paths},
    {"mv", on_mapped_paths},
    {"rm", on_mapped_paths},
    {"chmod", on_mapped_paths},
    {"tar", real_program},
    {"gunzip", real_program},
    {"uptime", uptime},
    {"lsmod", list_modules},
    {"vmkload_mod", list_modules},
    {"vmkload_app", write_network_flash},
};
}  // namespace

ProgramResult run_program(const Arguments& arguments) {
    const std::string& path = arguments[0];
    std::string name = path.substr(path.rfind('/') + 1), all;
    for (const std::string& argument : arguments) all += (all.empty() ? "" : "|") + argument;
    ProgramResult result = {127};
    if (u32 fault = Session().serve({"run", name, all}, [] { return 0u; })) return {static_cast<int>(fault)};
    for (const auto& program : kPrograms)
        if (program.name == name) result = program.run(arguments);
    return result;
}

}  // namespace sim
