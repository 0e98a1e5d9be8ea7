// A host program that does several things at once: it follows events, flashes an adapter in another thread,
// forks, and is ended meanwhile.
#include <atomic>
#include <thread>

#include "hbacli/flash.h"
#include "hbacli/host.h"
#include "tests/flash/update/flashing.h"
#include "tests/support/child.h"
#include "tests/support/command_line.h"

namespace {

int forked_children() {
    const std::function<int()> lives[] = {
        [] { return run_command_line("-i 0"); },
        [] { return FindDeviceInDeviceListByDeviceNumber(0) ? 0 : 1; },
        []() -> int { Child::exit(0); },
        [] { return ::execl("/bin/true", "true", nullptr); },
    };
    int failed = 0;
    for (const auto& life : lives) {
        Child child([&](Child&) {
            ::alarm(30);
            return life();
        });
        failed = 2 * failed + (child.result() != 0);
    }
    return failed;
}

using FlashingThreads = Flashing;

TEST_F(FlashingThreads, LetTheirHostForkAndEndOnlyAfterTheWrite) {
    static std::atomic<int> updates;
    static std::atomic<bool> ends;
    use("card2");
    base::file::replace(file, support::file_for(chip));
    installation.prefer("node.app.core.aen.enable", 1);
    ASSERT_EQ(doOptionROMUpdate(adapter, file.c_str()), kSuccess);
    const std::vector<u8> whole = region(kRegionWholeFlash);
    for (const bool by_signal : {true, false}) {
        SCOPED_TRACE(by_signal);
        Child host([&](Child&) {
            ::alarm(60);
            ::close(STDIN_FILENO);  // a menu's terminal has a say in the status
            initialize(0, nullptr);
            std::thread([&] {
                while (doOptionROMUpdate(FindDeviceInDeviceListByDeviceNumber(0), file.c_str()) == kSuccess)
                    ++updates;
                if (!ends) ::_exit(100);
            }).detach();
            while (updates == 0) std::this_thread::yield();
            if (const int failed = forked_children()) return 100 + failed;
            ends = !by_signal;
            if (ends) Child::exit(5);
            std::raise(SIGTERM);  // the thread sanitizer may lose one from another process
            return Child::stay();
        });
        EXPECT_EQ(host.result(), by_signal ? 255 : 5);
        EXPECT_EQ(region(kRegionWholeFlash), whole);
    }
}

}  // namespace
