#include <gtest/gtest.h>

#include "tests/flash/lib/flash_adapter.h"

using namespace support;

TEST(Update, Draft) {
    struct {
        u16 device;
        int chip;
    } cases[] = {{0x9115, 0x58}, {0x9120, 0x54}, {0x9125, 0x58}, {0x9130, 1}, {0x9135, 1},
                 {0x9140, 1},    {0x6110, 1},    {0x9145, 1},    {0x9150, 1}, {0x9155, 1}};
    for (auto& c : cases) {
        FlashAdapter adapter(c.device);
        auto file = build(image_for(converged_function(c.device).family));
        int status = adapter.update(file, c.chip);
        EXPECT_EQ(status, 0) << std::hex << c.device;
        if (status)
            for (auto& l : adapter.log) puts(l.c_str());
#if !FLASH_ENGINE_VARIANT
        EXPECT_EQ(cvfuPostValidateFirmwareImage(&adapter, c.device, 0x0B01, 0xC04A, c.chip, "VKE9052",
                                                file.size(), file.data()),
                  0);
#endif
        for (auto w : adapter.written) printf("%x ", w);
        puts("");
    }
}
