// What a parser makes of a command line: one operation to run, or a refusal.
#pragma once
#include <functional>
#include <optional>
#include <string>

#include "cli/gates.h"
#include "cli/pages.h"
#include "port/info/port_display.h"
#include "report/report.h"

// What an operation is not for. Drivers are looked at before any port.
enum Refuses : unsigned {
    kNothing = 0,
    kVirtualPorts = 1,
    // Drivers that keep no settings for this system, on whatever port of the host.
    kInBoxDriver = 2,
    kIoctlDriver = 4,
    kVmwareDriver = 8,
    kForeignDrivers = kInBoxDriver | kIoctlDriver | kVmwareDriver,
    kFailoverDriver = 16,  // numbers targets and LUNs by itself; looked at last
};

// The functions hold what the parser has collected for them.
struct Operation {
    std::function<int(SDMDevice& port)> port = {};          // for the port that the line names
    std::function<int()> all = {};                          // for "all", on a host that has a port
    std::function<int(const base::Wwn& name)> absent = {};  // for a named port that this host does not have
    std::function<int()> run = {};  // in place of both: needs no port, or finds its own

    unsigned refuses = kNothing;
    bool (*serves)(const SDMDevice& port) = nullptr;  // other ports are told that the option is unsupported
    bool only_shows = false;                          // takes a port that told nothing about itself, too
    bool takes_model = false;                         // beside "all", since it changes no other adapters
    bool for_engine = false;                          // it gets the bridge engine of the named port
    int (*without_port)() = report_no_such_port;      // the answer when the line names none, or "all" in vain
    Gate gate = {};                                   // its own, behind that of the command

    // Which adapters the line means; ParseArg() fills it in.
    bool for_all = false;
    std::optional<PortKey> named = {};
};

// Without operation and refusal the answer is "Option is currently disabled!" with the status. The status of
// a refusal stays inside: a refused line always ends with kInputMissing.
struct Parsed {
    int status = 0;
    std::optional<std::string> refusal = {};
    std::optional<Operation> operation = {};
    std::optional<Page> page = {};  // shown behind the refusal in place of the command's own

    Parsed with_page(Page other) && {
        page = other;
        return std::move(*this);
    }
};

inline Parsed choose(Operation operation) { return {.operation = std::move(operation)}; }
inline Parsed inspect(Operation operation) {  // it displays or saves something
    operation.takes_model = true;
    return choose(std::move(operation));
}
inline Parsed refuse(int status, std::string message) { return {status, std::move(message)}; }
