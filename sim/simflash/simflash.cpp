// Stands in for the host's flash tools, frflash and cvflash. Like them it is a process of its own that
// reaches the board through the network driver; the simulated vmkload_app starts it.
//
//     simflash MACHINE TOOL INTERFACE IMAGE
//
// The exit status is that of the flasher or of the flash-update library. Its caller holds the access mutex.
#include <cstdio>

#include "base/file.h"
#include "nicmgr/api/flash/library.h"
#include "nicmgr/chip/front.h"
#include "nicmgr/romimage/digests.h"
#include "nicmgr/romimage/flasher.h"
#include "sim/machine/machine.h"

namespace {
constexpr int kFailed = 1;

int frflash(const std::string& ifname, const std::string& path, base::Bytes image) {
    const bool unified = image.size() != nic::kR7FlashSize;
    return static_cast<int>(nic::cv_r7_flash_from_romimage(ifname, "nic", path, image, true, unified));
}

bool has_fcoe_function(const std::string& ifname) {
    sim::Session session;
    for (const sim::Record* nic : session->description.all("nic"))
        for (const sim::Record* port : session->description.all("fcport"))
            if (nic->text("ifname") == ifname && port->text("card") == nic->text("card")) return true;
    return false;
}

int cvflash(const std::string& ifname, base::Bytes image) {
    u32 device = 0, revision = 0, subsystem = 0;
    std::string model;
    if (nic::cv_get_chip_model(ifname, device) || nic::cv_get_chip_revision_bin(ifname, revision) ||
        nic::cv_get_ssys_id(ifname, subsystem) || nic::cv_get_adapter_model(ifname, model))
        return kFailed;
    // It goes into the BIOS. A read-back expects it as an FCoE function gives it, filled with blanks.
    if (has_fcoe_function(ifname)) model.resize(31, ' ');
    const FlashLibrary library;
    return static_cast<int>(cvfuUpdateFirmwareImage2(port_id(ifname), device, revision, subsystem >> 16,
                                                     subsystem & 0xFFFF, model.c_str(),
                                                     static_cast<int>(image.size()), image.data(), nullptr));
}
}  // namespace

int main(int count, char** arguments) {
    if (count != 5) {
        std::fputs("usage: simflash MACHINE TOOL INTERFACE IMAGE\n", stderr);
        return kFailed;
    }
    sim_use(arguments[1]);
    const std::string tool = arguments[2], ifname = arguments[3], path = arguments[4];
    const auto image = base::file::read(path);
    const nic::OpenInterface open(ifname);
    bool is_r7 = false;
    if (!image || open.status() || nic::cv_is_r7_adapter(ifname, is_r7)) return kFailed;
    if (!tool.ends_with(is_r7 ? "frflash" : "cvflash")) return kFailed;
    return is_r7 ? frflash(ifname, path, *image) : cvflash(ifname, *image);
}
