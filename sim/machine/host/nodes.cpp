/*
 * Answers open, ioctl, close and mknod for the device nodes of the simulated drivers. Each
 * function returns whether the call was its own to answer; if so, `result` holds the outcome,
 * which may be an error. open_node enters a real descriptor in g_open, through which control_node
 * finds driver and path until close_node removes it.
 */
#include "sim/machine/host/nodes.h"

#include <fcntl.h>
#include <unistd.h>

#include <atomic>
#include <cerrno>
#include <map>
#include <mutex>

#include "sim/machine/host/files.h"
#include "sim/machine/iscsi/driver.h"
#include "sim/machine/nic/driver.h"

namespace sim {

namespace {
bool is_iscsi_node(const std::string& path) {
    for (const char* driver : {"cva7610", "cva7620", "cva7630", "cva7xxx", "cvis"})
        for (const std::string& place :
             {"/dev/" + std::string(driver), "/proc/scsi/" + std::string(driver) + "/HbaApiNode",
              "/vmfs/devices/char/vmkdriver/" + std::string(driver)})
            if (path == place) return true;
    return false;
}
bool is_network_node(const std::string& path) { return path.starts_with("/vmfs/devices/char/vmkdriver/"); }

// The first owner wins. The iSCSI driver must come before the network driver, whose prefix also
// covers the iSCSI nodes below vmkdriver.
constexpr NodeDriver kDrivers[] = {
    {is_iscsi_node, open_iscsi_node, control_iscsi_node},
    {is_network_node, open_network_node, control_network_node},
};

const NodeDriver* driver_of(const std::string& path) {
    for (const NodeDriver& driver : kDrivers)
        if (driver.owns(path)) return &driver;
    return nullptr;
}

struct OpenNode {
    const NodeDriver* driver;
    std::string path;
};
std::map<int, OpenNode> g_open;  // by descriptor
// Rises with each closed node and so makes every thread look up its remembered node again.
std::atomic<u64> g_closed = 0;
}  // namespace

bool open_node(const std::string& asked, SystemResult& result) {
    std::string path = squeeze_slashes(asked);
    const NodeDriver* driver = driver_of(path);
    if (!driver) return false;
    result = driver->open(path);
    if (result.value < 0) return true;
    // A real descriptor, which nobody else can get. Callers take 0 for "not open".
    const int any = ::open("/dev/null", O_RDWR);
    // Duplicating to 3 or above keeps clear of 0 and of the standard streams, even if these are
    // closed.
    result.value = ::fcntl(any, F_DUPFD_CLOEXEC, 3);
    ::close(any);
    std::scoped_lock guard(Machine::threads);
    g_open[result.value] = {driver, path};
    return true;
}

bool control_node(int descriptor, unsigned long request, void* argument, SystemResult& result) {
    // Register requests come by the million: a thread remembers the node that it asked last.
    thread_local struct {
        int descriptor = -1;
        u64 closed = 0;
        const OpenNode* node = nullptr;
    } last;
    // A closed number may come back for another node, so the number alone is not enough. Opening
    // more nodes does no harm, as a map leaves its other entries where they are.
    if (!last.node || last.descriptor != descriptor || last.closed != g_closed) {
        std::unique_lock guard(Machine::threads);
        auto found = g_open.find(descriptor);
        if (found == g_open.end()) {
            // Sockets are not in g_open; their requests are answered without the lock.
            guard.unlock();
            return control_socket(descriptor, request, argument, result);
        }
        last = {descriptor, g_closed, &found->second};
    }
    result = last.node->driver->control(last.node->path, request, argument);
    return true;
}

bool close_node(int descriptor, SystemResult& result) {
    std::scoped_lock guard(Machine::threads);
    if (g_open.erase(descriptor) == 0) return false;
    ++g_closed;
    // The braces evaluate from left to right, so `errno` is read after the close.
    result = {::close(descriptor), errno};
    return true;
}

// The node that a driver has is there anyway, unless a fault hides it; a Linux host has no /vmfs to make one
// in.
bool make_node(const std::string& asked, u32 major, u32 minor, SystemResult& result) {
    const std::string path = squeeze_slashes(asked);
    if (!driver_of(path)) return false;
    // No file is made: success only says that the node is there.
    const u32 error = Session().serve({"mknod", {}, path, major, minor},
                                      [&]() -> u32 { return path.starts_with("/dev/") ? 0 : ENOENT; });
    result = {error ? -1 : 0, static_cast<int>(error)};
    return true;
}

}  // namespace sim
