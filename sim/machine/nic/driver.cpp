/*
 * Answers ioctl calls on an interface's node or on an ordinary socket as the simulated network
 * driver would. Both entry points open a Session and look the interface up by name, from the end
 * of the path or from the ifreq, then choose a handler by request number. The handlers do their
 * work in a callback inside Session::serve, under a name from call_name, and turn the number it
 * returns into a return value and errno. Register reads and writes go to serve_register before any
 * session is made here.
 */
#include "sim/machine/nic/driver.h"

#include <linux/sockios.h>
#include <sys/socket.h>

#include <cerrno>

#include "base/text.h"
#include "sim/machine/nic/interface.h"

namespace sim {

namespace {
// The request is in hex and the command in decimal. registers.cpp spells names of this form out as
// constants, so both have to change together.
std::string call_name(unsigned long request, std::optional<u32> command = {}) {
    return base::format("nic:0x%lX", request) + (command ? "/" + std::to_string(*command) : "");
}

SystemResult with_errno(u32 error) { return {error == 0 ? 0 : -1, static_cast<int>(error)}; }

SystemResult standard_request(const Interface& interface, unsigned long request, ifreq& record) {
    std::optional<u32> command;
    if (request == SIOCETHTOOL) command = *reinterpret_cast<const u32*>(record.ifr_data);
    return with_errno(interface.session.serve({call_name(request, command), interface.nic.name()}, [&] {
        return static_cast<u32>(run_standard_request(interface, request, record));
    }));
}

SystemResult command(const Interface& interface, NicRequest request, cvcnic_ioctl_data_t& data) {
    return serve_command(interface.session,
                         {call_name(request, data.cmd), interface.nic.name(), hex(data.off), data.size}, data,
                         [&] {
                             return request == kNicCommand ? run_command(interface, data)
                                                           : run_partition_command(interface, data);
                         });
}

SystemResult tell_name(const Interface& interface, char* reply) {
    return with_errno(interface.session.serve({call_name(kNicName), interface.nic.name()}, [&] {
        std::snprintf(reply, kNicNameSize, "%s%u", kNicNameMark, interface.number("port"));
        return 0u;
    }));
}

// A refusal of these is a request that went through, with a status.
SystemResult sriov(const Interface& interface, SriovRequest& request) {
    // This refusal comes before serve, so it never passes through the session.
    if (interface.family() != kOrvell) return with_errno(EOPNOTSUPP);
    const u32 result = interface.session.serve({call_name(kNicSriov, request.cmd), interface.nic.name()},
                                               [&] { return run_sriov_request(interface, request); });
    // The result has two meanings: an errno when a fault set one, otherwise a status for the
    // caller's record.
    if (interface.session.failed_with_errno()) return with_errno(result);
    request.status = result;
    return {};
}
}  // namespace

SystemResult open_network_node(const std::string& path) {
    Session session;
    const auto interface = find_interface(session, interface_of_node(path));
    if (!interface) return with_errno(ENOENT);
    return with_errno(
        session.serve({"nic:open", interface->nic.name(), {}, {}, {}, true}, [] { return 0u; }));
}

SystemResult control_network_node(const std::string& path, unsigned long request, void* argument) {
    ifreq& record = *static_cast<ifreq*>(argument);
    auto* data = reinterpret_cast<cvcnic_ioctl_data_t*>(record.ifr_data);
    // The request is tested first because `data` points to a command record only for some
    // requests; for others it must not be followed.
    if (request == kNicCommand && (data->cmd == kReadRegister || data->cmd == kWriteRegister))
        return serve_register(path, *data);

    Session session;
    const auto interface = find_interface(session, interface_of_node(path));
    if (!interface) return with_errno(ENODEV);
    // Standard requests leave before the family is looked at, so a card without private commands
    // still answers them.
    if (request < kNicCommand || request > kNicSriov) return standard_request(*interface, request, record);
    if (interface->family() == kNoCommands) return with_errno(EOPNOTSUPP);
    if (request == kNicName) return tell_name(*interface, record.ifr_data);
    if (request == kNicSriov) return sriov(*interface, *reinterpret_cast<SriovRequest*>(record.ifr_data));
    return command(*interface, static_cast<NicRequest>(request), *data);
}

bool control_socket(int descriptor, unsigned long request, void* argument, SystemResult& result) {
    int domain = 0;
    socklen_t size = sizeof domain;
    // SIOCETHTOOL (0x8946) lies within this range, 0x8913 to 0x8971. The argument is not touched
    // until the socket has proved to be AF_INET.
    if (request < SIOCGIFFLAGS || request > SIOCSIFMAP ||
        getsockopt(descriptor, SOL_SOCKET, SO_DOMAIN, &domain, &size) != 0 || domain != AF_INET)
        return false;
    ifreq& record = *static_cast<ifreq*>(argument);
    Session session;
    const auto interface = find_interface(session, base::field_text(record.ifr_name));
    // `result` is written only when the interface is found; on false the caller's value stays as
    // it was.
    if (interface) result = standard_request(*interface, request, record);
    return interface.has_value();
}

}  // namespace sim
