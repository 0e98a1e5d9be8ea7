#include "port/info/aliases.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <list>

#include "base/file.h"
#include "base/text.h"
#include "core/model/model.h"
#include "core/model/ports.h"
#include "core/runtime/alarm.h"
#include "core/runtime/command.h"
#include "core/runtime/paths.h"
#include "core/runtime/prefs.h"
#include "hbacli/ports.h"
#include "hbacli/preferences.h"
#include "tests/support/child.h"
#include "tests/support/installation.h"
#include "tests/support/machine.h"

namespace {

class Aliases : public testing::Test {
  protected:
    Aliases() {
        machine.only({"card4"});  // instances 0 and 1, and virtual ports 2 and 3 of the first
        command = {};
        build_device_model();
    }
    ~Aliases() override { release_device_model(); }
    static SDMDevice& port(u32 instance) { return *FindDeviceInDeviceListByDeviceNumber(instance); }

    Machine machine;
    Installation installation{machine.directory};
};

TEST_F(Aliases, AreToldToTheHostWhenTheyChange) {
    static std::string heard;
    alarm_receiver = [](int instance, int type, u32, const char* text) {
        heard += base::format("%d %d %s\n", instance, type, text ? text : "none");
        return 0;
    };
    for (const char* alias : {"a", "a", ""}) SetAdapterAlias(port(0), alias, Alias::Adapter);
    SetAdapterAlias(port(1), "b", Alias::Port);
    EXPECT_EQ(heard, "0 13 a\n0 13 none\n1 14 b\n");
    alarm_receiver = nullptr;
}

TEST_F(Aliases, NameAnAdapterByItsFirstPortAndAPortByItself) {
    EXPECT_EQ(SetAdapterAlias(port(1), "database host", Alias::Adapter), 0);
    EXPECT_EQ(SetAdapterAlias(port(1), "left cable", Alias::Port), 0);
    EXPECT_EQ(GetAdapterAlias(port(0), Alias::Adapter), "database host");
    EXPECT_EQ(GetAdapterAlias(port(0), Alias::Port), "");
    EXPECT_EQ(GetAdapterAlias(port(1), Alias::Port), "left cable");
    EXPECT_EQ(base::file::read_text(VTCXGetAliasFileName()),
              base::file::read_text(VTCXGetGlobalAliasFileName()))
        << "the installation's copy";
}

TEST_F(Aliases, AreReadFromTheInstallationWhereTheHostHasNone) {
    ASSERT_EQ(SetAdapterAlias(port(0), "left cable", Alias::Port), 0);
    std::filesystem::remove(VTCXGetGlobalAliasFileName());
    EXPECT_EQ(GetAdapterAlias(port(0), Alias::Port), "left cable");
    ASSERT_EQ(SetAdapterAlias(port(1), "right cable", Alias::Port), 0);
    EXPECT_EQ(GetAdapterAlias(port(0), Alias::Port), "left cable") << "a change starts from the copy";
}

TEST_F(Aliases, OfManyProcessesAreAllKept) {
    constexpr int kWriters = 8, kEach = 5;
    std::list<Child> writers;
    for (int writer = 0; writer < kWriters; ++writer)
        writers.emplace_back([writer](Child&) {
            int failed = 0;
            for (int i = 0; i < kEach; ++i)
                failed |= set_host_property(base::format("key.%d.%d", writer, i), "name");
            return failed;
        });
    for (Child& writer : writers) EXPECT_EQ(writer.result(), 0);
    for (const std::string& file : {VTCXGetGlobalAliasFileName(), VTCXGetAliasFileName()})
        EXPECT_EQ(std::ranges::count(base::file::read_text(file).value(), '\n'), kWriters * kEach) << file;
}

TEST_F(Aliases, KeysLeadBackToTheirPort) {
    std::string node = "adapter.wwnn." + base::to_text(port(1).node()),
                name = ".wwpn." + base::lower(base::to_text(port(1).port()));
    EXPECT_EQ(GetAdapterNumberFromWWNNString((node + ".name").c_str()), 1);
    EXPECT_EQ(GetAdapterNumberFromWWPNString((node + name + ".name").c_str()), 1);
    for (const char* other : {"name", "adapter.wwnn.20-00-00-00-00-00-00-00.name", "no key"})
        EXPECT_EQ(GetAdapterNumberFromWWNNString(other), -1) << other;
}

// The file gives back what stands in front of the next "=", and a line end would begin a key of its own.
TEST_F(Aliases, ThatTheFileCannotHoldAreRefused) {
    ASSERT_EQ(SetAdapterAlias(port(0), "old", Alias::Port), 0);
    for (const char* alias : {"a=b", "a\nadapter.x=1", "a\tb", "\x7F"}) {
        EXPECT_EQ(SetAdapterAlias(port(0), alias, Alias::Port), 253) << alias;
        EXPECT_EQ(SetAdapterAlias(port(0), alias, Alias::Adapter), 251) << alias;
    }
    EXPECT_EQ(GetAdapterAlias(port(0), Alias::Port), "old");
}

}  // namespace
