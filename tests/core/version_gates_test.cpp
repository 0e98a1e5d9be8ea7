#include "core/model/version_gates.h"

#include <gtest/gtest.h>

namespace {

struct Case {
    bool (*gate)(const std::string&);
    const char* version;
    bool passes;
};

TEST(VersionGates, AnswerByTheirOwnRules) {
    const Case cases[] = {
        {isFirmwareWithTemperatureReadSupport, "6.06.00", true},
        {isFirmwareWithTemperatureReadSupport, "6.06", false},
        {isFirmwareWithTemperatureReadSupport, "6.07", true},
        {isFirmwareWithTemperatureReadSupport, "6.05.99", false},
        {isFirmwareWithFECSupport, "8.00.00", true},
        {isFirmwareWithFECSupport, "7.99.99", false},
        {isFirmwareWithBBCRSupport, "8.03.01", true},
        {isFirmwareWithBBCRSupport, "8.03.00", false},
        {isFirmwareWithBBCRSupport, "8.04", true},
        {isFirmwareWithBBCRSupport, "9", true},
        {isFirmwareWithEdcUpdateSupport, "4.04.09", true},
        {isFirmwareWithEdcUpdateSupport, "4.05.03", false},  // later than the one above, and yet
        {isFirmwareWithEdcUpdateSupport, "4.05", true},
        {isFCoELinkStatsSupport, "5.02.00", true},
        {isFCoELinkStatsSupport, "5.01.07", false},
        {isFCoELinkStatsSupport, "5", false},
        {isImprovedInboxPhase2DriverVersion, "8.03.00.05.05.04-k", false},
        {isImprovedInboxPhase2DriverVersion, "8.03.00.05.05.05-k", true},
        {isImprovedInboxPhase2DriverVersion, "8.03.00.05", true},
        {isImprovedInboxPhase2DriverVersion, "8.02.99", false},
        {isImprovedInboxPhase2DriverVersion, "8.04", true},
        {isSLESDrvWithStatsSupport, "8.02.14.01-k", true},
        {isSLESDrvWithStatsSupport, "9.04.01.10.10.02", false},
        {isRHELDrvWithStatsSupport, "9.04.01.11.06", true},
        {isFlashFixedLinuxVersion, "6.03.00", true},
        {isFlashFixedLinuxVersion, "7.04", true},
        {isFlashFixedLinuxVersion, "7.02", false},  // each number counts by itself
        {isFlashFixedLinuxVersion, "5.09", false},
        {isFlashFixedLinuxVersion, "7", false},
        {isLinuxSdmApiWithEdcUpdateSupport, "V4.00 Build26", true},
        {isLinuxSdmApiWithEdcUpdateSupport, "V4.00 Build25", false},
        {isLinuxSdmApiWithEdcUpdateSupport, "V4.00 Build25-1", true},
        {isLinuxSdmApiWithEdcUpdateSupport, "V4.00 26", false},
        {isLinuxSdmApiWithEdcUpdateSupport, "V3.99 Build99", false},
        {isLinuxSdmApiWithEdcUpdateSupport, "", false},
    };
    for (const Case& one : cases) EXPECT_EQ(one.gate(one.version), one.passes) << one.version;
}

}  // namespace
