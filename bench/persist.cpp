// How `-p all bind all` and `-m ... view` grow with targets and LUNs, behind the build of the device model
// that every command has. On the simulated machine, whose answers are part of the times.
#include <cstdio>
#include <ctime>

#include "base/text.h"
#include "core/model/model.h"
#include "core/model/ports.h"
#include "core/runtime/command.h"
#include "fc/persist/binding/change.h"
#include "fc/persist/luns/display.h"
#include "tests/support/installation.h"
#include "tests/support/machine.h"

namespace {

double best_ms(const std::function<int()>& work) {
    double best = 1e9;
    for (int round = 0; round < 5; ++round) {
        const std::clock_t start = std::clock();
        if (const int status = work()) std::fprintf(stderr, "ended with %d\n", status);
        best = std::min(best, static_cast<double>(std::clock() - start) * 1e3 / CLOCKS_PER_SEC);
    }
    return best;
}

void fill(Machine& machine, int targets, int luns) {
    machine.only({"card1"});
    machine.remove("T1");
    machine.set("fc0", "failover", "0");  // with preferred paths the driver's text holds some 150 targets
    std::string all;
    for (int i = 0; i < targets; ++i) {
        const std::string name = base::format("B%d", i);
        machine.add("target", name,
                    {{"on", "fc0"},
                     {"wwpn", base::format("22-00-C4-E5-1A-01-00-%02X", i)},
                     {"wwnn", base::format("20-00-C4-E5-1A-01-00-%02X", i)},
                     {"portid", base::format("02-%02X-00", i)},
                     {"scsitype", "0"}});
        all += (all.empty() ? "" : ",") + name;
    }
    for (int i = 0; i < luns; ++i)
        machine.add("lun", base::format("B.%d", i),
                    {{"of", all}, {"number", std::to_string(i)}, {"type", "0"}});
}

void measure(int targets, int luns) {
    Machine machine;
    const Installation installation(machine.directory);
    fill(machine, targets, luns);
    machine.restart();
    command.bSilent = true;
    build_device_model();
    SDMDevice& port = *GetMyDeviceList().front();

    // A port has 255 ids: of 256 targets the last is refused, and nothing is stored to be shown.
    const double bind = best_ms(AutoConfigureTargetPersistentBindingAllHBAs);
    if (targets == 256) {
        BindingList list;
        AddDevicesToHBABindingList(port, list);
        saveTargetPersistentData(port, list);
    }
    const double view = best_ms([&] { return retrieveLunDataAll(port); });
    std::printf("%8zu %6d %15.2f %11.2f\n", port.Targets->size(), luns, bind, view);
    release_device_model();
}

}  // namespace

int main() {
    std::puts(" targets   LUNs  bind all in ms  view in ms");
    for (const auto& [targets, luns] :
         {std::pair(32, 4), {64, 4}, {128, 4}, {255, 4}, {256, 4}, {32, 32}, {32, 128}})
        measure(targets, luns);
}
