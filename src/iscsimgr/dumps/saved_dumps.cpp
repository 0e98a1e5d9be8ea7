#include "iscsimgr/dumps/saved_dumps.h"

#include <fcntl.h>
#include <unistd.h>
#include <zlib.h>

#include <cerrno>
#include <filesystem>
#include <memory>

#include "base/host.h"
#include "base/text.h"
#include "iscsimgr/dumps/dump_file.h"
#include "iscsimgr/ground/trace.h"

namespace iscsi {

namespace {
bool has_udev_script() {
    for (const char* script : {"/lib/udev/cva7xxx.sh", "/lib/udev/cva7xxx_udev.sh"})
        if (::access(base::host::path(script).c_str(), R_OK) == 0) return true;
    return false;
}

// The names hold the time, so the last one is the newest.
std::string newest_dump(long host_number) {
    const std::string prefix = base::format("cva7xxx_fw_dump_%ld_", host_number);
    std::string newest;
    std::error_code no_folder;
    for (const auto& file : std::filesystem::directory_iterator(
             base::host::path("/opt/Corvane_Corporation/FW_Dumps"), no_folder)) {
        const std::string name = file.path().filename();
        if (name.starts_with(prefix) && name.ends_with(".bin.gz"))
            newest = std::max(newest, file.path().string());
    }
    return newest;
}

Status unpack(const std::string& packed, DumpFile& file) {
    const std::unique_ptr<gzFile_s, int (*)(gzFile)> source(gzopen(packed.c_str(), "rbe"), gzclose);
    if (!source || gzdirect(source.get())) return ISCSI_NO_DUMP;
    std::vector<u8> piece(0x10000);
    for (int size; (size = gzread(source.get(), piece.data(), static_cast<u32>(piece.size()))) > 0;)
        if (Status status = file.write(std::span(piece).first(static_cast<u32>(size)))) return status;
    int error = Z_OK;
    gzerror(source.get(), &error);  // also tells of a file that ends too early
    return error == Z_OK ? file.close() : ISCSI_NO_DUMP;
}
}  // namespace

Status OSD_CmdMiniDumpNoIoctl(const std::string& host) {
    const std::string attribute = base::host::path("/sys/class/scsi_host/" + host + "/device/fw_dump");
    const int file = ::open(attribute.c_str(), O_WRONLY | O_CLOEXEC);
    const bool written = file >= 0 && ::write(file, "2\n", 2) == 2;
    const int error = errno;
    if (file >= 0) ::close(file);
    if (written) return ISCSI_OK;
    return FAIL(ISCSI_WRONG_DRIVER, kErrors,
                "OSD_CmdMiniDumpNoIoctl: Error  - Error with System Command1,  rcs=0x%x.\n", error);
}

Status OSD_GetMiniDumpNoIoctl(const std::string& host, const char* path) {
    if (!has_udev_script())
        return FAIL(
            ISCSI_WRONG_DRIVER, kChecks,
            "OSD_GetMiniDumpNoIoctl: UDEV Mini-Dump Not Supported, Udev Package not installed no file: "
            "/lib/udev/cva7xxx*.sh \n");
    if (host.find("host") == host.npos)
        return FAIL(ISCSI_INVALID_PARAMETER, kChecks,
                    "OSD_GetMiniDumpNoIoctl - Exit: Invalid HostID (host#) input Parameter \n");
    const long number = std::strtol(host.c_str() + 4, nullptr, 10);
    if (number < 0 || number > 10000)
        return FAIL(ISCSI_INVALID_PARAMETER, kChecks,
                    "OSD_GetMiniDumpNoIoctl - Exit: Invalid HostNumber extracted: %ld  from %s\n", number,
                    host.c_str());

    const std::string packed = newest_dump(number);
    if (packed.empty()) return ISCSI_NO_DUMP;
    TRACE(kDetails, "OSD_GetMiniDumpNoIoctl Found File: \"%s\"\n", packed.c_str());
    DumpFile file(path);
    if (const Status status = file ? unpack(packed, file) : ISCSI_FILE_ERROR) {
        return FAIL(status, kErrors,
                    "OSD_GetMiniDumpNoIoctl: Error Exit - Error with System Command Unzip/Copy, rcf=0x%x  "
                    "rcs=0x%x.\n",
                    status, errno);
    }
    TRACE(kDetails, "OSD_GetMiniDumpNoIoctl: Normal Exit\n");
    return ISCSI_OK;
}

}  // namespace iscsi
