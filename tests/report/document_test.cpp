// Documents inside documents.
#include <gtest/gtest.h>

#include "base/text.h"
#include "core/runtime/command.h"
#include "report/report.h"
#include "report/xml.h"

namespace {

// The lines behind the header, without their blanks.
std::string body_of(const std::function<void()>& write) {
    command.bXmlOutPut = true;
    testing::internal::CaptureStdout();
    write();
    const std::string all = testing::internal::GetCapturedStdout(), header_end = "</AppVersion>";
    std::string body;
    for (std::string_view part : base::tokens(all, " \t\n")) body += part;
    return body.substr(body.find(header_end) + header_end.size());
}

int one_port(int status, bool reboot = false) {
    XmlDocument document;
    XmlPort element(nullptr);
    return report(status, "why", reboot);
}

TEST(XmlDocument, GathersWhatItsSectionsSay) {
    EXPECT_EQ(body_of([] {
                  XmlDocument document;
                  one_port(0, true);
                  one_port(kNvramReadFailed);
                  one_port(0);
              }),
              "<HBA></HBA><HBA></HBA><HBA></HBA>"
              "<Status>1</Status><ErrorMsg>why</ErrorMsg><Reboot>1</Reboot></Corvane>");
}

TEST(XmlDocument, CanLeaveEachStatusInItsSection) {
    EXPECT_EQ(body_of([] {
                  XmlDocument document(XmlDocument::kEachWithItsStatus);
                  one_port(kNvramReadFailed);
              }),
              "<HBA></HBA><Status>1</Status><ErrorMsg>why</ErrorMsg><Reboot>0</Reboot>"
              "<Status>0</Status><Reboot>0</Reboot></Corvane>");
}

TEST(XmlDocument, EndsAsAFailureWhenAnExceptionLeavesIt) {
    auto cut_short = [] {
        XmlDocument document;
        const XmlTarget target(nullptr);
        const XmlElement element("\t<Part Number=\"1\">");
        const XmlDocument section;
        throw std::bad_alloc();
    };
    EXPECT_EQ(body_of([&] { EXPECT_THROW(cut_short(), std::bad_alloc); }),
              "<Target><PartNumber=\"1\"></Part></Target><Status>1</Status><Reboot>0</Reboot></Corvane>");
}

}  // namespace
