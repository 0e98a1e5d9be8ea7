#include "port/walk/all_ports.h"

#include <gtest/gtest.h>

#include "base/cli_status.h"

namespace {

TEST(AllPorts, NoSuccessHidesAFailure) {
    const struct {
        std::vector<Outcome> ports;
        int result, with_summary;
    } cases[] = {
        {{0, kSuccessRebootRequired, passed_over(kHbaFeatureUnsupported)}, 0, 0},
        {{kNvramReadFailed, kFileWriteFailed, 0}, kFileWriteFailed, kNvramUpdateFailed},
        {{for_other_hardware(kFileForOtherAdapter), 0}, 0, 0},
        {{for_other_hardware(kFileForOtherAdapter), passed_over()}, kFileForOtherAdapter, kNvramUpdateFailed},
        {{passed_over(), passed_over(kHbaFeatureUnsupported)},
         kHbaFeatureUnsupported,
         kHbaFeatureUnsupported},
    };
    for (const auto& c : cases) {
        Tally tally;
        for (const Outcome& port : c.ports) tally.add(port);
        EXPECT_EQ(tally.result(), c.result) << &c - cases;
        EXPECT_EQ(tally.result(kNvramUpdateFailed), c.with_summary) << &c - cases;
    }
}

}  // namespace
