// A whole update of an R7 board over its registers: backup, a firmware of 1 MB, verification. It should take
// less than ten seconds.
#include <chrono>
#include <cstdio>

#include "base/file.h"
#include "nicmgr/driver/registers.h"
#include "nicmgr/romimage/flasher.h"
#include "tests/support/machine.h"
#include "tests/support/rom_image.h"

int main() {
    const Machine machine;
    const std::string path = machine.directory + "/image";
    const auto image = support::RomImageFile(0x100000).bytes();
    if (!base::file::replace(path, image) || !std::freopen("/dev/null", "w", stdout)) return 1;

    const auto start = std::chrono::steady_clock::now();
    const nic::OpenInterface open("eth4");
    const nic::FlasherStatus status =
        nic::cv_r7_flash_from_romimage(open.handle(), "nic", path, image, true, true);
    const std::chrono::duration<double> took = std::chrono::steady_clock::now() - start;
    std::fprintf(stderr, "R7 update: status %u, %.2f s, %zu lines in the call log\n", status, took.count(),
                 machine.calls().size());
    return status == nic::kFlashed && took.count() < 10 ? 0 : 1;
}
