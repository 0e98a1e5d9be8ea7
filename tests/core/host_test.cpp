// The host as the engine sees it, on the simulated machine.
#include <gtest/gtest.h>

#include <filesystem>

#include "base/file.h"
#include "base/host.h"
#include "core/driver/failover.h"
#include "core/model/database.h"
#include "core/model/host_info.h"
#include "core/runtime/os.h"
#include "fc/info/firmware_dump.h"
#include "hbacli/host.h"
#include "hbacli/preferences.h"
#include "tests/support/machine.h"

TEST(Host, ItsTypeNamesDistributionAndMachine) {
    Machine m;
    m.set("host", "machine", "i686");
    std::string release = base::host::path("/etc/redhat-release");
    struct {
        const char *line, *type;
    } cases[] = {
        {"Red Hat Enterprise Linux Server release 5.3 (Tikanga)\nmore\n",
         "Linux - Red Hat Enterprise Linux Server release 5.3  i686"},
        {"Some Linux 12\n", "Linux - Some Linux 12 i686"},
        {"", "Linux i686"},
    };
    for (const auto& c : cases) {
        base::file::replace(release, base::bytes_of(c.line));
        OSSInitialize();
        EXPECT_EQ(OSSGetHostIdentity().type, c.type);
        EXPECT_TRUE(isHostSystemType("i686"));
        EXPECT_FALSE(isHostSystemType("linux"));
        EXPECT_EQ(OSSUninitialize(), 0);
    }
    EXPECT_EQ(OSSEnterCriticalSection(), -1);  // the lock ends with the layer
}

TEST(Host, OnlyRootMayStart) {
    Machine m;
    m.set("host", "uid", "1000");
    EXPECT_EXIT(OSSInitialize(), testing::ExitedWithCode(1),
                "^Error: You must be root to use this program.\n$");
}

TEST(Host, TheRecordAndTheStatisticsAskTheFirstAdapter) {
    Machine m;
    HostInformation none, host;
    GetHostInformation(none);
    EXPECT_EQ(none.FoApiVersion, "3.0.1 build9");
    EXPECT_EQ(none.FoApiCapabilities, 0u);
    EXPECT_EQ(CoreFOStartStatistics(), -1);

    m.only({"card5"});
    CoreInitializeDevices();
    GetHostInformation(host);
    EXPECT_EQ(host.SdmApiVersion, m.get("host", "sdm_version"));
    EXPECT_EQ(host.FoApiCapabilities, kByLun);
    EXPECT_NE(host.FoDriverVersion, "");

    u32 handle = GetDeviceList()[0]->DeviceHandle;
    for (auto [call, flags] : {std::pair(&CoreFOStartStatistics, 2u), {&CoreFOStopStatistics, 0u}}) {
        FOPARAMS parameters{};
        EXPECT_EQ(call(), 0);
        EXPECT_EQ(ISDFoGetSysParams(handle, &parameters, 0), SDM_OK);
        EXPECT_EQ(parameters.Flags, flags);
    }
    RemoveAllDevicesFromDeviceList();
}

TEST(Host, ItsPropertiesAreMergedIntoTheOriginalOnes) {
    Machine m;
    std::string path = CoreGetConfigFileName(), original = path + ".orig";
    base::file::replace(path, base::bytes_of("a=9\nc=3\nnone\n"));
    base::file::replace(original, base::bytes_of("a=1\nbc=2"));
    EXPECT_EQ(MergePropertiesFiles(), 0);
    EXPECT_EQ(base::file::read_text(path), "a=1\nbc=2\nc=3\n");
    EXPECT_FALSE(std::filesystem::exists(original));
    EXPECT_EQ(MergePropertiesFiles(), -1);
    EXPECT_EQ(base::file::read_text(path), "a=1\nbc=2\nc=3\n");
}

TEST(FirmwareDump, AFileOfTheLibraryIsCopiedForUsAlone) {
    Machine m;
    m.set("fc11", "dump", "file");
    SDMDevice port;
    ASSERT_EQ(SDOpenDevice(11, &port.DeviceHandle), SDM_OK);
    std::string file, of_another_command;
    u32 size = 0;
    EXPECT_EQ(CoreGetDumpDataSize(&port, file, size), SDM_DUMP_IN_FILE);
    EXPECT_TRUE(file.starts_with(dump_copy_name()) && file.ends_with(".fc11")) << file;
    EXPECT_TRUE(base::file::is_ours(file, true));
    EXPECT_GT(base::file::read(file)->size(), 8u);
    EXPECT_EQ(CoreGetDumpDataSize(&port, of_another_command, size), SDM_DUMP_IN_FILE);
    EXPECT_NE(of_another_command, file);

    m.set("fc11", "dump", "memory");
    EXPECT_EQ(CoreGetDumpDataSize(&port, file, size), SDM_BUFFER_TOO_SMALL);
    std::vector<u8> dump(size);
    EXPECT_EQ(CoreGetFirmwareDumpData(&port, dump), SDM_OK);
    m.set("fc11", "dump", "none");
    EXPECT_EQ(CoreGetDumpDataSize(&port, file, size), SDM_NO_DUMP);
    m.set("fc11", "dump", "big");
    EXPECT_EQ(CoreGetDumpDataSize(&port, file, size), ~0u);
}
