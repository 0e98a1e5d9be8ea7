/*
 * Maps the fixed system paths that a program asks for to files below root/ in the machine's
 * folder, which the first such question fills. Paths that are not the machine's give nothing.
 */
#include "sim/machine/files.h"

#include <cctype>

#include "sim/machine/stock_files.h"

namespace sim {

namespace {
// Where the files of the system lie, and the few that it writes to /tmp.
constexpr std::string_view kPlaces[] = {"/etc",           "/lib/modules",
                                        "/lib/udev",      "/proc",
                                        "/sys",           "/var",
                                        "/opt",           "/vmfs",
                                        "/dev",           "/tmp/cvtmpopts.txt",
                                        "/tmp/cvtmp.txt", "/tmp/iSCSI_SDMAPI.log"};

bool is_system_path(const std::string& path) {
    if (path.starts_with("/proc/") && path.size() > 6 &&
        (std::isdigit(path[6]) || path.starts_with("/proc/self")))
        return false;  // a running program's own
    if (path.starts_with("/tmp/dumpFile")) return true;
    // A place must end at a slash or at the end of the path: /etc covers /etc/hosts but not
    // /etcetera.
    for (std::string_view place : kPlaces)
        if (path.starts_with(place) && (path.size() == place.size() || path[place.size()] == '/'))
            return true;
    return false;
}

}  // namespace

std::string squeeze_slashes(std::string_view path) {
    std::string result;
    for (char c : path)
        if (c != '/' || !result.ends_with('/')) result += c;
    return result;
}

std::optional<std::string> system_path(std::string_view asked) {
    std::string path = squeeze_slashes(asked);
    Session session;
    // The machine's folder may itself lie below a place such as /var; paths in it are already
    // final and must not be mapped again.
    if (path.starts_with(session->directory + "/") || !is_system_path(path)) return std::nullopt;
    const std::string root = session->directory + "/root";
    if (!session->marks->has_files) {
        session->marks->has_files = 1;
        make_stock_files(root, session->description);
    }
    // The action does nothing, so an error here comes from a fault; the path then leads below
    // root/missing.
    u32 fault = session.serve({"path", {}, path}, [] { return 0u; });
    return fault ? root + "/missing" + path : root + path;
}

}  // namespace sim
