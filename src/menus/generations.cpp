/*
 * Answers which adapter generations the host has by walking the current device list until one port
 * fits.
 */
#include "menus/generations.h"

#include "core/board/board.h"
#include "core/model/ports.h"
#include "core/runtime/log.h"

namespace {

int generation_of(const SDMDevice& port) {
    // What the chip reports goes first; a 0 there leaves it to the update class. Class 0 gives 2,
    // others up to 3 give 4, and those above give 0, which no Detect function asks for.
    if (int told = chip_of(port).reports.generation) return told;
    const int update_class = Get4GbAnd8GbKXPType(port);
    return update_class == 0 ? 2 : update_class <= 3 ? 4 : 0;
}

bool detect(int generation) {
    for (const auto& port : GetMyDeviceList()) {
        // One 8 Gb mezzanine board is updated like the 4 Gb ones, and counts as both.
        bool as_4gb = generation == 4 && Get4GbAnd8GbKXPType(*port) == 1;
        if (generation_of(*port) != generation && !as_4gb) continue;
        VTCXLogMessage(kDebug, "Detect%dGbHBA: Found %dGb HBA", generation, generation);
        return true;
    }
    return false;
}

}  // namespace

bool Detect2GbHBA() { return detect(2); }
bool Detect4GbHBA() { return detect(4); }
bool Detect8GbHBA() { return detect(8); }
bool Detect16GbHBA() { return detect(16); }

u16 GetAdapterOSInstance(const SDMDevice& port) { return static_cast<u16>(port.DeviceNumber); }
