#include "nicmgr/hostinfo/drivers.h"

#include <unistd.h>

#include <filesystem>

#include "base/file.h"
#include "base/host.h"
#include "base/maker.h"
#include "base/text.h"
#include "nicmgr/driver/queries.h"

namespace {
void addCorvaneDriverID(DriverList& drivers, const corvane_driver_id_s& driver) {
    if (std::ranges::find(drivers, driver) == drivers.end()) drivers.push_back(driver);
}

bool isCorvaneLinuxDriverInstalled(std::string_view name, bool whole_name) {
    const std::vector<std::string> listers[] = {{"/usr/sbin/vmkload_mod", "-l"}, {"/sbin/lsmod"}};
    for (const auto& command : listers) {
        if (::access(base::host::path(command[0]).c_str(), X_OK) != 0) continue;
        const base::host::RunResult result = base::host::run(command);
        return result.exit_code != 0 ||
               std::ranges::any_of(base::lines(result.output), [&](std::string_view line) {
                   const auto words = base::tokens(line, " \t\n");
                   return !words.empty() &&
                          (whole_name ? words[0] == name : words[0].find(name) != name.npos);
               });
    }
    return true;
}
}  // namespace

bool getCorvaneNicDrivers(DriverList& drivers) {
    std::error_code error;
    const std::filesystem::directory_iterator interfaces(base::host::path("/sys/class/net"), error);
    bool complete = !error;
    for (const auto& entry : interfaces) {
        if (base::file::read_text(entry.path() / "device/vendor") !=
            base::format("0x%04x\n", MakerPciVendorId))
            continue;
        if (const auto info = nic::driver_info(nic::Device::node(entry.path().filename())))
            addCorvaneDriverID(drivers, {base::field_text(info->driver), base::field_text(info->version)});
        else
            complete = false;
    }
    return complete;
}

void getCorvaneIscsiDrivers(DriverList& drivers) {
    if (isCorvaneLinuxDriverInstalled("cva7xxx", true)) addCorvaneDriverID(drivers, {"cva7xxx", "unknown"});
}

void getCorvaneFCDrivers(DriverList& drivers) {
    if (isCorvaneLinuxDriverInstalled("cva6", false)) addCorvaneDriverID(drivers, {"cva6xxx", "unknown"});
}
