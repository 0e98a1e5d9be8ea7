// A command that waits for its file keeps nobody from writing adapters, and ends at once when it is asked to.
#include <fcntl.h>
#include <sys/ioctl.h>
#include <sys/stat.h>

#include <thread>

#include "tests/flash/regions/fixture.h"
#include "tests/support/adapters_lock.h"
#include "tests/support/child.h"
#include "tests/support/command_line.h"

namespace {

class LoadFromAPipe : public Regions, public testing::WithParamInterface<const char*> {};

TEST_P(LoadFromAPipe, WaitsWithoutTheTurnToWrite) {
    installation.prefer("node.hba.utility.fwtable.enable", 1);
    ASSERT_EQ(::mkfifo(file.c_str(), 0600), 0);
    const int pipe = ::open(file.c_str(), O_RDWR);
    ASSERT_EQ(::write(pipe, ";", 1), 1);
    Child command([&](Child&) { return run_command_line(GetParam() + (" " + file)); });
    for (int unread = 1; unread != 0; std::this_thread::yield())
        ASSERT_EQ(::ioctl(pipe, FIONREAD, &unread), 0);

    // It has read all that there is, and waits for more.
    ASSERT_FALSE(adapters_are_locked());
    command.end();
    EXPECT_EQ(command.result(), 255);
    ::close(pipe);
}

INSTANTIATE_TEST_SUITE_P(Commands, LoadFromAPipe,
                         testing::Values("-u 4", "-u all", "-sp 4", "-sp all", "-pcl 13", "-pcl all",
                                         "-xmfgoem -orv 20 --fal", "-xmfgoem -orv 20 --fcl",
                                         "-xmfgoem -orv all --fbl", "-xmfgoem -orv 11 --rsl",
                                         "-xmfgoem -r7v 18 --idl", "-xmfgoem -r7v all --dxl",
                                         "-xmfgoem -orv 11 --sil", "-xmfgoem -orv all --fcfwl",
                                         "-xmfgoem -orv 20 --fefwl", "-xmfgoem -orv 11 --rfl 0xA6"));

}  // namespace
