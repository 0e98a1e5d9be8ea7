// One interface while a request to it is answered, and the driver's parts.
#pragma once
#include <net/if.h>

#include "base/file.h"
#include "base/outside/cvcnic.h"
#include "sim/machine/card/cards.h"
#include "sim/machine/host/nodes.h"

namespace sim {

enum NicFamily : u8 { kNoCommands = 0, kR7 = 1, kR7v = 2, kOrvell = 4 };  // Breska answers like Orvell

// The driver's own results.
enum NicRefusal : u32 { kBadValue = 1, kUnknownCommand = 10, kNotManagement = 15 };

struct Interface {
    Session& session;
    Record& nic;
    const Record& card;

    NicFamily family() const;
    u32 number(std::string_view key) const { return static_cast<u32>(nic.number(key)); }
    u32 pci_config(u64 offset) const;
    std::string running_firmware() const;
    std::vector<std::pair<std::string, u64>> counters() const;  // key `stats`: "name:value, ..."
    void set(std::string_view key, std::string_view value) const;

    // Settings that outlive the process, as the driver holds them in memory.
    template <typename State>
    std::optional<State> load(const std::string& name) const {
        const auto bytes = base::file::read(session->place("state/" + name + ".bin"));
        if (!bytes || bytes->size() != sizeof(State)) return std::nullopt;
        return base::load_record<State>(*bytes);
    }
    void store(const std::string& name, const auto& state) const {
        write_file(session->place("state/" + name + ".bin"), base::bytes_of_record(state));
    }
};

std::optional<Interface> find_interface(Session& session, std::string_view ifname);
std::string_view interface_of_node(std::string_view path);

// A PCI function of the interface's card, of any protocol.
struct CardFunction {
    NparFunctionType type;
    u32 function, port;
    base::Mac mac;
    Record* record;
};
std::vector<CardFunction> functions_of_card(const Interface& interface);

// Answers a private command in the log and under faults. `act` gives 0 or a refusal.
SystemResult serve_command(Session& session, const Request& request, cvcnic_ioctl_data_t& data,
                           const std::function<u32()>& act);

u32 run_command(const Interface& interface, cvcnic_ioctl_data_t& data);
u32 run_partition_command(const Interface& interface, cvcnic_ioctl_data_t& data);
u32 run_sriov_request(const Interface& interface, SriovRequest& request);
int run_standard_request(const Interface& interface, unsigned long request, ifreq& record);  // 0 or errno
SystemResult serve_register(const std::string& path, cvcnic_ioctl_data_t& data);

}  // namespace sim
