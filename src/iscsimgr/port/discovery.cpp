#include "iscsimgr/port/discovery.h"

#include <fcntl.h>
#include <sys/stat.h>

#include <cstdio>

#include "base/file.h"
#include "base/host.h"
#include "base/soundness.h"
#include "iscsimgr/ground/features.h"
#include "iscsimgr/ground/trace.h"
#include "iscsimgr/route/driver.h"

namespace iscsi {

namespace {
using namespace std::chrono_literals;

constexpr const char* kDrivers[] = {"cva7610", "cva7620", "cva7630", "cva7xxx", "cvis"};
constexpr const char* kVmkernelNodes = "/vmfs/devices/char/vmkdriver/";
constexpr Status kNoCount = 1;

std::time_t g_last_scan = 0;

class Node {
  public:
    explicit Node(const std::string& path) : descriptor(base::host::open_node(path, O_RDWR)) {}
    ~Node() {
        if (*this) base::host::close_node(descriptor);
    }
    Node(const Node&) = delete;
    Node& operator=(const Node&) = delete;
    explicit operator bool() const { return descriptor >= 0; }

    const int descriptor;
};

// A node that is missing is made, when the driver tells its numbers.
bool cvapi_charnode_exist(const std::string& path, const std::string& driver) {
    if (Node(path)) return true;
    const auto numbers =
        base::file::read_text(base::host::path("/sys/class/" + driver + "/" + driver + "/dev"));
    u32 major = 0, minor = 0;
    if (!numbers || std::sscanf(numbers->c_str(), "%u:%u", &major, &minor) != 2 || (major | minor) == 0)
        return false;
    return base::host::make_node(path, S_IFCHR | 0600, major, minor) == 0 && Node(path);
}

std::optional<std::string> node_of(const std::string& driver) {
    const auto is_old = is_kernel_before_2_5();
    if (!is_old) return std::nullopt;
    if (*is_old) return "/proc/scsi/" + driver + "/HbaApiNode";
    for (const std::string& path : {"/dev/" + driver, kVmkernelNodes + driver})
        if (cvapi_charnode_exist(path, driver)) return path;
    return std::nullopt;
}

// The driver's numbers may have gaps, and it answers only under one that it has.
std::optional<u8> ports_behind(const Node& node) {
    for (u16 instance = 0; instance < kPorts; ++instance) {
        u16 count = 0;
        const Answer answer =
            ask_node(node.descriptor, instance, {.code = EXT_CC_GET_HBA_COUNT, .out = room_of(count)},
                     "OSD_OpenPhysDevice");
        if (answer.status == ISCSI_OK && answer.header.Status == EXT_STATUS_OK && instance < count)
            return static_cast<u8>(count);
    }
    return std::nullopt;
}

Status OSD_SDGetHbaDevicePortalMAC(const Node& node, u8 instance, base::Mac& mac) {
    DriverHBAPortalData portal{};
    const Request request = {.code = EXT_CC_QUERY,
                             .sub_code = EXT_SC_QUERY_HBA_ISCSI_PORTAL,
                             .out = room_of(portal),
                             .least = offsetof(DriverHBAPortalData, mac) + sizeof portal.mac};
    const Status status = ask_node(node.descriptor, instance, request, "OSD_SDGetHbaDevicePortalMAC").status;
    mac = known_address(portal);
    return status;
}

struct Reply {
    u8 instance;
    Status status;
    base::Mac mac;
};

std::vector<Reply> ask_ports(const Node& node, u8 count) {
    std::vector<Reply> replies;
    for (u8 instance = 0, found = 0; instance < kPorts && found < count; ++instance) {
        Reply& reply = replies.emplace_back(Reply{instance, ISCSI_OK, {}});
        reply.status = OSD_SDGetHbaDevicePortalMAC(node, instance, reply.mac);
        if (reply.status == ISCSI_OK) ++found;
    }
    return replies;
}

// Leaves those that are ports. One that is there but does not answer counts, too: without a slot of its own,
// all later ports would move up, and a host would reach another card under a known number.
void drop_gaps(std::vector<Reply>& replies, u8 count) {
    auto silent = count - std::ranges::count(replies, ISCSI_OK, &Reply::status);
    std::erase_if(replies, [&](const Reply& reply) {
        return reply.status != ISCSI_OK && (reply.status == ISCSI_DEVICE_NOT_FOUND || silent-- <= 0);
    });
}

// The slot that has this port, else a free one that now has it; null when there is none. A port that has not
// answered yet, or has no address, is known by its number.
Slot* slot_for(const Reply& port, const std::string& path, const std::string& driver) {
    const bool has_address = port.status == ISCSI_OK && !port.mac.empty();
    for (Slot& slot : globalDevice())
        if (has_address && !slot.phys_path.empty() && slot.mac_addr == port.mac) return &slot;
    for (Slot& slot : globalDevice()) {
        if (slot.phys_path != path || slot.drvr_inst != port.instance) continue;
        if (has_address && !slot.mac_addr.empty()) continue;
        if (has_address) slot.mac_addr = port.mac;
        return &slot;
    }
    for (Slot& slot : globalDevice()) {
        if (!slot.phys_path.empty() || slot.is_open) continue;
        slot = {};
        slot.phys_path = path;
        slot.model = driver;
        slot.mac_addr = port.mac;
        return &slot;
    }
    return nullptr;
}

Status register_ports(const std::string& path, const std::string& driver) {
    const Node node(path);
    if (!node) return ISCSI_OK;
    const auto count = ports_behind(node);
    if (!count) return kNoCount;

    std::vector<Reply> replies = ask_ports(node, *count);
    const Status last = replies.empty() ? ISCSI_OK : replies.back().status;
    drop_gaps(replies, *count);
    for (const Reply& port : replies) {
        Slot* const slot = slot_for(port, path, driver);
        if (!slot) return ISCSI_NO_MEMORY;
        // Whoever had this number before must not reach another port under it.
        for (Slot& other : globalDevice())
            if (other.phys_path == path && other.drvr_inst == port.instance) other.drvr_inst = kNoInstance;
        slot->drvr_inst = port.instance;
        slot->stale = false;
        slot->hbaCount = *count;
    }
    return last;
}

Status OSD_FindAllInstances(const std::string& driver) {
    const auto path = node_of(driver);
    if (!path) return ISCSI_OK;
    const Status status = register_ports(*path, driver);
    // A port that has been opened has its model in place of the driver's name, and so keeps its handle.
    for (Slot& slot : globalDevice())
        if (slot.stale && slot.model == driver) slot = {};
    return status;
}
}  // namespace

base::Mac known_address(const DriverHBAPortalData& portal) {
    return base::is_erased(portal.mac) ? base::Mac() : base::Mac(portal.mac);
}

void OSD_InitialOSCheck(const std::string& driver) {
    if (is_kernel_before_2_5() != false || !cvapi_charnode_exist(kVmkernelNodes + driver, driver)) return;
    g_DisableAENSupport = g_IsVMwareOS = 1;
    TRACE(kDetails, "OSD_InitialOSCheck - Detected VMware OS, Disabling AENs, Threads, and Mutexes\n");
}

Status OSD_LoadLib() {
    constexpr std::time_t kFreshSeconds = 5;
    if (g_last_scan != 0 && std::abs(base::host::wall_clock() - g_last_scan) <= kFreshSeconds)
        return ISCSI_OK;
    for (Slot& slot : globalDevice()) slot.stale = !slot.phys_path.empty();

    std::vector<Status> results;
    for (const char* driver : kDrivers) results.push_back(OSD_FindAllInstances(driver));
    g_last_scan = base::host::wall_clock();
    return std::ranges::count(results, ISCSI_OK) ? ISCSI_OK : results.front();
}

void forget_scan() { g_last_scan = 0; }

Status count_ports(const Slot& port, u32& count) {
    u16 answer = 0;
    const Status status =
        OSD_ioctl(port, {.code = EXT_CC_GET_HBA_COUNT, .out = room_of(answer), .least = sizeof answer})
            .status;
    count = status == ISCSI_OK ? answer : ISCSI_MINUS_ONE;
    return status;
}

Status OSD_GetVMWareOSDevName(const Slot& port, std::string& name) {
    constexpr u32 kTries = 17;  // a port that has just come up has no name for a while
    Status status = ISCSI_FAILED;
    for (u32 attempt = 0; attempt < kTries && status != ISCSI_OK; ++attempt) {
        char answer[64] = {};
        status = OSD_ioctl(port, {.code = EXT_CC_GET_OS_DEVICE_NAME, .out = room_of(answer)}).status;
        name = status == ISCSI_OK ? base::field_text(answer).substr(0, 63) : "";
        TRACE(kDetails,
              status == ISCSI_OK
                  ? "%s-OSD_GetVMWareOSDevName(obj), SUCCESS PortDev#=%d OSDevName=%s, ReturnStatus=0x%x\n"
                  : "%s-OSD_GetVMWareOSDevName(obj), FAILED PortDev#=%d, OSDevName=%s, ReturnStatus=0x%x\n",
              trace::getTimePidString().c_str(), port.device(), name.c_str(), status);
        if (status != ISCSI_OK) base::host::wait(200ms);
    }
    return status;
}

}  // namespace iscsi
