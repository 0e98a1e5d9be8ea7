/*
 * Runs the parameter and panic log functions against a simulated adapter whose replies are cut,
 * whose port is removed or whose log is preset. The parameter tests change one value in a freshly
 * initialized table, try to write it and then read the parameters back. The panic log test looks
 * only at the printed text.
 */
#include "fc/bridge/panic.h"
#include "fc/bridge/parameters.h"
#include "hbacli/survey.h"
#include "port/bridge/access.h"
#include "tests/support/host_with_ports.h"

namespace {

class Engine : public HostWithPorts {
  protected:
    Engine() { machine.only({"card6"}); }
};

TEST_F(Engine, ParametersThatWereReadFromACutReplyAreNotWrittenBack) {
    SDMDevice& listed = port();
    UserParameters given = InitializeVestraParamTable();
    given[kEngineCos] = 5;
    for (const char* length : {"100", "157"}) {  // without the time-outs; without the FC-MAP
        machine.add("fault", std::string("cut") + length, {{"call", "SDVestraMgt"}, {"short", length}});
        printed_by([&] { EXPECT_EQ(SetVestraParameters(listed, 0, given), 305) << length; });
        // A status of 305 would not show whether half-read parameters had been written all the
        // same, so two fields are read again.
        VestraParams now;
        ASSERT_EQ(GetVestraParams(listed, now, 0), 0);
        EXPECT_EQ(now.VestraTimeOut, 100u);
        EXPECT_EQ(now.FCMap, 0x0EFC00u);
    }
}

TEST_F(Engine, ThePortOfAGuestKeepsItsParameters) {
    machine.remove("fc7");  // port 1 of the board
    SDMDevice& listed = port();
    UserParameters given = InitializeVestraParamTable();
    given[kEngineCos] = 5;
    // Engine port 0 must refuse with 305 and still read 3, while port 1 takes the 5, so a needless
    // refusal is caught as well as a forbidden write.
    for (const auto& [engine_port, status, now] : {std::tuple(0, 305, 3u), {1, 0, 5u}}) {
        printed_by([&] { EXPECT_EQ(SetVestraParameters(listed, engine_port, given), status); });
        VestraParams parameters;
        ASSERT_EQ(GetVestraParams(listed, parameters, engine_port), 0);
        EXPECT_EQ(parameters.FCoECOS, now);
    }
}

TEST_F(Engine, TheShortFormsOfThePanicLogTellItsTypeOrNothing) {
    machine.set("engine6", "panic", "2");
    SDMDevice& listed = port();
    const std::string list = printed_by([&] { EXPECT_EQ(PrintVestraPanicLogList(&listed), 0); });
    EXPECT_TRUE(list.ends_with(": 2\nNumber of Entries                : 6\n")) << list;
    for (bool xml : {false, true}) {
        command.bXmlOutPut = xml;
        const std::string shown = printed_by([&] { EXPECT_EQ(DisplayVestraPanicLogData(&listed), 0); });
        // The left side is true when the text is absent: the exception name must be missing from
        // the XML and present in the plain form.
        EXPECT_EQ(shown.find("CPU Exception(AdEL)") == shown.npos, xml);
    }
}

}  // namespace
