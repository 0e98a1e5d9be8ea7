// Firmware dumps and traces on their way into the user's file.
#include <sys/resource.h>

#include <csignal>
#include <filesystem>

#include "base/file.h"
#include "fc/info/dump_command.h"
#include "fc/info/firmware_dump.h"
#include "fc/info/readings.h"
#include "tests/support/ports.h"

namespace {

namespace fs = std::filesystem;

class SavedFiles : public WithPorts {
  protected:
    // The path members are initialized before this body runs, so source can be used here. Its 1000
    // bytes are what fc11 hands out as its dump.
    SavedFiles() {
        machine.only({"card8"});
        base::file::replace(source, base::bytes_of(std::string(1000, 'd')));
        machine.set("fc11", "dumpfile", source);
    }

    const std::string source = machine.directory + "/source", file = machine.directory + "/saved",
                      librarys_file = machine.directory + "/state/fwdump.fc11";
};

TEST_F(SavedFiles, GetEachDumpBehindTheOneBefore) {
    EXPECT_EQ(GetAdapterPortFirmwareDump(port(0), file), 0);
    machine.set("fc11", "dump", "file");
    EXPECT_EQ(GetAdapterPortFirmwareDump(port(0), file), 0);
    // The dump has 1000 bytes, so 2000 show that the second was appended and did not replace the
    // first.
    EXPECT_EQ(base::file::read_text(file), std::string(2000, 'd'));
    EXPECT_TRUE(fs::is_empty(fs::path(dump_copy_name()).parent_path()));
}

TEST_F(SavedFiles, KeepNoHalfOfADump) {
    const std::string big(3 << 20, 'd');
    base::file::replace(source, base::bytes_of(big));
    SDMDevice& listed = port(0);
    // Ignoring the signal makes a write beyond the limit fail with an error instead of ending the
    // process.
    std::signal(SIGXFSZ, SIG_IGN);
    // The first dump of 3 MiB fits under the 4 MiB limit, but the second would need 6. The file
    // must then be cut back to the first dump alone.
    const rlimit full_disk = {4 << 20, 4 << 20};
    ASSERT_EQ(setrlimit(RLIMIT_FSIZE, &full_disk), 0);
    EXPECT_EQ(GetAdapterPortFirmwareDump(listed, file), 0);
    EXPECT_EQ(GetAdapterPortFirmwareDump(listed, file), 1000);
    EXPECT_EQ(fs::file_size(file), big.size());
}

TEST_F(SavedFiles, LeaveTheLibrarysOnlyDumpUntilTheyHaveIt) {
    machine.set("fc11", "dump", "file");
    // An empty file takes the place of the directory for copies, so no copy can be made there. As
    // each write to /dev/full fails too, the library's file is the only dump left and must
    // survive.
    const fs::path place_of_copies = fs::path(dump_copy_name()).parent_path();
    fs::remove_all(place_of_copies);
    base::file::replace(place_of_copies, {});
    EXPECT_EQ(GetAdapterPortFirmwareDump(port(0), "/dev/full"), 1000);
    EXPECT_TRUE(fs::exists(librarys_file));
    EXPECT_EQ(GetAdapterPortFirmwareDump(port(0), file), 0);
    EXPECT_FALSE(fs::exists(librarys_file));
}

TEST_F(SavedFiles, AreNotMadeOfAnEmptyDump) {
    base::file::replace(source, {});
    EXPECT_EQ(GetAdapterPortFirmwareDump(port(0), file), 1000);
    EXPECT_FALSE(fs::exists(file));
}

TEST_F(SavedFiles, GetTheDumpsOfAllPhysicalPortsAndHideNoFailure) {
    machine.set("fc12", "dump", "memory");
    EXPECT_EQ(GetAdapterFirmwareDumpAll(port(1), file), 0);
    // The 1000 bytes come from the file of fc11 and the other 0x4000 from the memory of fc12.
    EXPECT_EQ(fs::file_size(file), 1000u + 0x4000);
    machine.set("fc11", "dump", "none");
    // The missing dump of fc11 must be reported even though fc12 still has one.
    EXPECT_EQ(GetAdapterFirmwareDumpAll(port(1), file), 1004);
}

TEST_F(SavedFiles, HoldAsMuchOfATraceAsThereIs) {
    machine.set("fc11", "trace", source);
    EXPECT_EQ(GetAdapterFCTrace(port(0), file), 0);
    EXPECT_EQ(base::file::read(file), base::file::read(source));
}

}  // namespace
