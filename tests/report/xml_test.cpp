#include "report/xml.h"

#include <gtest/gtest.h>

#include "core/runtime/command.h"
#include "report/report.h"

namespace {

template <typename Writer>
std::string printed(Writer writer) {
    testing::internal::CaptureStdout();
    writer();
    return testing::internal::GetCapturedStdout();
}

TEST(XmlLine, EscapesValuesAndLeavesTagsAlone) {
    EXPECT_EQ(printed([] {
                  xml_line("<A Name=\"%s\" Size=\"%zu\" Id=\"%04x\" Part=\"%.*s\" Sign=\"%+i\"/> 100%%",
                           "a<b>&\"c\"\x01", std::size_t{5'000'000'000}, 0xAB, 2, "xyz", 1);
              }),
              "<A Name=\"a&lt;b&gt;&amp;&quot;c&quot;\" Size=\"5000000000\" Id=\"00ab\" Part=\"xy\" "
              "Sign=\"+1\"/> 100%\n");
}

// The document says that it is Latin-1, whatever the user's aliases are.
TEST(XmlLine, RefersToCharactersBeyondAscii) {
    const struct {
        const char *value, *written;
    } cases[] = {
        {"Gr\xC3\xBCn", "Gr&#252;n"},
        {"Gr\xFCn", "Gr&#252;n"},
        {"\xE2\x82\xAC", "&#8364;"},
        {"\xF0\x9F\x92\xBE", "&#128190;"},
        {"\xC0\xAF\xC3", "&#192;&#175;&#195;"},
        {"\xED\xA0\x80", "&#237;&#160;&#128;"},  // half a pair of UTF-16
    };
    for (const auto& c : cases) EXPECT_EQ(xml_escaped(c.value), c.written);
}

// Whatever stands at the place of the cut, the line keeps its frame and no escape is torn.
TEST(XmlLine, CutsTheLongestValueOnly) {
    for (int room = 225; room < 240; ++room) {
        std::string value = std::string(room, 'x') + "&&&&" + std::string(300, 'y');
        std::string line = printed([&] { xml_line("<M A=\"%s\" B=\"%s\"/>", "short", value.c_str()); });
        EXPECT_LE(line.size(), 256u);
        EXPECT_GE(line.size(), 251u);
        EXPECT_EQ(line.substr(0, 18), "<M A=\"short\" B=\"xx");
        EXPECT_EQ(line.substr(line.size() - 4), "\"/>\n");
        std::string end = line.substr(room + 16, line.size() - 4 - room - 16);
        while (end.starts_with("&amp;")) end.erase(0, 5);
        EXPECT_EQ(end.find('&'), std::string::npos) << line;
    }
}

TEST(Report, IsALineOrADocumentInTheChosenSchema) {
    auto outcome = [] { EXPECT_EQ(report(8, "No <port>!"), 8); };
    const std::string head =
        "<?xml version=\"1.0\" encoding=\"ISO-8859-1\"?>\n<Corvane>\n    <AppName>Corvane Brevan</AppName>\n"
        "    <AppVersion>v2.0.0 Build 1 ";
    const std::string status =
        "    <Status> 1 </Status>\n    <ErrorMsg> No &lt;port&gt;! </ErrorMsg>\n    <Reboot> 0 "
        "</Reboot>\n</Corvane>\n";

    EXPECT_EQ(printed(outcome), "No <port>!\n");
    command.bXmlOutPut = true;
    EXPECT_EQ(printed(outcome), head + "\n</AppVersion>\n" + status);
    command.bXmlOutPut2 = true;
    EXPECT_EQ(printed(outcome), head + "</AppVersion>\n    <AppXmlVersion>2.0</AppXmlVersion>\n" + status);
    command = {};
}

TEST(XmlStatus, TellsOfARestartOnlyWhereItIsKnown) {
    command.bXmlOutPut = true;
    EXPECT_EQ(printed([] { xml_status_in_place({.reboot = std::nullopt}); }), "    <Status> 0 </Status>\n");
    EXPECT_EQ(printed([] { xml_status_in_place({.reboot = true}); }),
              "    <Status> 0 </Status>\n    <Reboot> 1 </Reboot>\n");
    command = {};
}

}  // namespace
