// Updates of converged and Tamber adapters from a multiboot image file. The engine and libnicmgr both run
// them, so they know of neither: the caller describes the adapter, and shows the result in its own way.
#pragma once
#include <functional>
#include <string>
#include <vector>

#include "base/flash_regions.h"
#include "flash/lib/boot_images.h"
#include "flash/multiboot/fc_flash.h"

namespace flash::multiboot {

struct Adapter {
    FcFlash flash;
    BootRules boot_rules;  // of the calling library
    u32 instance = 0;
    u16 device = 0, subsystem_vendor = 0, subsystem_device = 0, chip_revision = 0;
    std::string model = {};        // as the adapter tells it; goes into boot code
    std::string shown_model = {};  // in messages
    std::vector<int> ports = {};   // of the board, as board_port() numbers them: those that the caller lists
    bool takes_phy_firmware = false;  // Kallor: isEDCUpdateSupported()

    bool has_several_ports() const { return ports.size() > 1; }
};

// Where the steps of an update are shown; nowhere by default.
struct Progress {
    void (*begin)(const std::string&) = [](const std::string&) {};  // a line that the next call completes
    void (*line)(const std::string&) = [](const std::string&) {};
};

struct Request {
    std::string file;  // a name for messages
    base::Bytes image;
    u32 region = kRegionWholeFlash;
    bool no_reset = false;  // the new images wait for the host's restart
    Progress progress = {};
};

struct UpdateResult {
    // How far it came: XML documents end differently.
    enum class Stage { Adapter, File, Update };

    int status = 0;       // a CliStatusCode; a VPD that keeps its old version only changes the message
    std::string message;  // also on success
    Stage stage = Stage::Update;
    bool is_for_other_hardware = false;  // the file was refused, but may well suit another adapter
};

// Nothing is written unless the whole file can be. The first write that fails ends the update; the same
// update can then be repeated. The caller keeps signals away meanwhile.
UpdateResult update_kallor(const Adapter& adapter, const Request& request);
UpdateResult update_r7v(const Adapter& adapter, const Request& request);
UpdateResult update_orvell(const Adapter& adapter, const Request& request);
UpdateResult update_breska(const Adapter& adapter, const Request& request);

// Writes the primary image set. Which set runs changes only with `make_primary_active`.
UpdateResult update_tamber_offline(const Adapter& adapter, const Request& request, bool make_primary_active);
// Writes the set that is not running and activates it.
UpdateResult update_tamber_online(const Adapter& adapter, const Request& request);

// "Flash update failed on this HBA ...", after a call of the FC library.
std::string write_failure_text(const FcFlash& flash, u32 instance, u32 status);
// "Unable to get flash update layout of this HBA ..."
std::string layout_failure_text(const FcFlash& flash, u32 instance, u32 status);
// "Updating Flash on HBA ... Please wait..."
std::string please_wait_text(u32 instance, const std::string& model, bool has_several_ports);
// "Flash update complete. ..."
const char* completion_text(bool has_several_ports, bool needs_reboot);

// How the VPD came out of the last update of an Orvell or Tamber adapter.
int last_vpd_status();

}  // namespace flash::multiboot
