#include "core/model/port_state.h"

#include <gtest/gtest.h>

TEST(PortState, IsToldInWordsAndRemembered) {
    constexpr u16 kOldChip = 0x6440, k8Gb = 0x6620, k16Gb = 0x6110, kConverged = 0x9120;
    const struct {
        u16 device;
        u8 state;
        u16 link1, link2, link3;
        u32 status;  // before
        const char* text;
        u32 status_after;
    } cases[] = {
        {k8Gb, 1, 0, 3, 0, 0, "Online", 0},
        {k16Gb, 1, 0, 3, 0x8000, 0, "Online (FEC)", 0},
        {k8Gb, 1, 0, 3, 0x8000, 0, "Online", 0},
        {k8Gb, 1, 0, 3, 0, 0x10E1, "Online", 0},  // came back: all flags go
        {k8Gb, 3, 0, 3, 0, 0, "Link Down", 0x1},
        {k8Gb, 3, 0, 1, 0, 0, "SFP not installed", 0x21},
        {k8Gb, 3, 0, 6, 0, 0, "SFP Invalid", 0x101},
        {k8Gb, 2, 2, 2, 0, 0, "Loop Down, Diagnostic Mode", 0x201},
        {kOldChip, 2, 0, 1, 0, 0, "Loop Down", 0x21},
        {kConverged, 4, 0, 3, 0, 0, "Unknown", 0},
        {k8Gb, 1, 0, 3, 0, 4, "Lip occurred", 4},
        {kOldChip, 1, 0, 3, 0, 8, "Loop Up", 8},
        {k8Gb, 1, 0, 3, 0, 8, "Link Up", 8},
    };
    for (const auto& row : cases) {
        SDMDevice port;
        port.DeviceChipProperty.DeviceID = row.device;
        port.DevicePortProperty.PortState = row.state;
        port.DevicePortProperty.LinkState1 = row.link1;
        port.DevicePortProperty.LinkState2 = row.link2;
        port.DevicePortProperty.LinkState3 = row.link3;
        port.DeviceStatus = row.status;
        base::set_field(port.DeviceNodeProperty.FirmwareVersion, "8.03.00");
        EXPECT_EQ(adapter_status_as_read(port), row.text);
        EXPECT_EQ(port.DeviceStatus, row.status_after) << row.text;
    }
}
