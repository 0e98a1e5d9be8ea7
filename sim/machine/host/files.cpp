#include "sim/machine/host/files.h"

#include <zlib.h>

#include <cctype>
#include <cerrno>

#include "base/file.h"
#include "base/host.h"
#include "base/text.h"
#include "sim/machine/host/stock_files.h"

namespace sim {

namespace {
// Where the files of the system lie, and the few that it writes to /tmp.
constexpr std::string_view kPlaces[] = {"/etc",           "/lib/modules",
                                        "/lib/udev",      "/proc",
                                        "/sys",           "/var",
                                        "/opt",           "/vmfs",
                                        "/dev",           "/tmp/cvtmpopts.txt",
                                        "/tmp/cvtmp.txt", "/tmp/iSCSI_SDMAPI.log",
                                        "/usr/lib/vmware"};

bool is_system_path(const std::string& path) {
    if (path.starts_with("/proc/") && path.size() > 6 &&
        (std::isdigit(path[6]) || path.starts_with("/proc/self")))
        return false;  // a running program's own
    if (path.starts_with("/tmp/dumpFile") || path.starts_with("/tmp/flashbackup")) return true;
    for (std::string_view place : kPlaces)
        if (path.starts_with(place) && (path.size() == place.size() || path[place.size()] == '/'))
            return true;
    return false;
}

// The iSCSI driver's script makes a dump file for each host whose `fw_dump` was told to. Here that happens
// when somebody looks into the folder of these files.
constexpr std::string_view kDumps = "/opt/Corvane_Corporation/FW_Dumps";
void make_dumps(Session& session, const std::string& root) {
    for (const Record* port : session->description.all("iscsi")) {
        const std::string host(port->text("hostno")), content(port->text("dump"));
        const std::string trigger = root + "/sys/class/scsi_host/host" + host + "/device/fw_dump";
        if (base::file::read_text(trigger) != "2\n") continue;
        write_file(trigger, {});
        auto dump = content.empty() ? std::vector<u8>{'C', 'R', 'V', 'N'} : base::file::read(content);
        if (!dump) give_up(port->name() + " names a file that cannot be read: " + content);
        const std::string name =
            base::format("%s%s/cva7xxx_fw_dump_%s_%s.bin.gz", root.c_str(), std::string(kDumps).c_str(),
                         host.c_str(), base::host::time_text("%Y%m%d%H%M%S").c_str());
        gzFile file = gzopen(name.c_str(), "wb");
        const bool written = gzwrite(file, dump->data(), static_cast<u32>(dump->size())) > 0;
        if (gzclose(file) != Z_OK || !written) give_up("cannot write " + name);
    }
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
    if (path.starts_with(session->directory + "/") || !is_system_path(path)) return std::nullopt;
    const std::string root = session->directory + "/root";
    if (!session->marks->has_files) {
        session->marks->has_files = 1;
        with_description("system files", [&] { make_stock_files(root, session->description); });
    }
    if (path.starts_with(kDumps)) make_dumps(session, root);
    const u32 fault = session.serve({"path", {}, path}, [] { return 0u; });
    // What lies on a failing disk is not missing: below a file, each access fails in another way.
    if (fault == EIO) return session->directory + "/machine.txt" + path;
    return fault ? root + "/missing" + path : root + path;
}

}  // namespace sim
