// What the lists ask each port when they are built, on the simulated machine.
#include <gtest/gtest.h>

#include "core/board/vpd.h"
#include "core/model/database.h"
#include "core/model/virtual_ports.h"
#include "tests/support/machine.h"

namespace {
class PortServices : public testing::Test {
  protected:
    PortServices() { CoreInitializeDevices(); }
    ~PortServices() override { RemoveAllDevicesFromDeviceList(); }

    Machine m;
};
}  // namespace

TEST_F(PortServices, ProductDataIsFoundByKeyword) {
    const SDMDevice& port = *GetDeviceList()[4];
    std::string text;
    EXPECT_EQ(retrieveSpecificVpdField(port, "SN", text), 0);
    EXPECT_EQ(text, m.get("card4", "serial"));
    EXPECT_EQ(retrieveSpecificVpdField(port, "ZZ", text), 164);
    m.fault("SDGetVpd", "fc4", SDM_MAILBOX_FAILED);
    EXPECT_EQ(retrieveSpecificVpdField(port, "SN", text), 164);

    std::vector<u8> image(512);
    u32 size = 512;
    ASSERT_EQ(SDGetVpd(port.DeviceHandle, 0, image.data(), &size), SDM_OK);
    EXPECT_EQ(verifyVpdChecksum(image), 0);
    ++image[5];
    EXPECT_EQ(verifyVpdChecksum(image), 162);
}

TEST_F(PortServices, VirtualPortsAreReadOnce) {
    m.forget_calls();
    std::vector<VPORT_INFO> ports = read_virtual_ports(*GetDeviceList()[4]);
    ASSERT_EQ(ports.size(), 2u);
    EXPECT_EQ(base::to_text(base::Wwn(ports[1].wwpn)), m.get("fc25", "wwpn"));
    EXPECT_EQ(m.calls("SDVportGetinfo").size(), 3u);
}

TEST_F(PortServices, AListOfVirtualPortsThatKeepsFailingEndsEarly) {
    m.fault("SDVportGetinfo", "fc4", SDM_MAILBOX_FAILED, 1, 0);
    m.forget_calls();
    EXPECT_TRUE(read_virtual_ports(*GetDeviceList()[4]).empty());
    EXPECT_EQ(m.calls("SDVportGetinfo").size(), 6u);
}
