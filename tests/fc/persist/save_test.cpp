// Marked targets on their way to the driver's tables.
#include "fc/persist/save.h"

#include <gtest/gtest.h>

#include "core/driver/store.h"
#include "core/model/database.h"
#include "tests/support/machine.h"

namespace {
class Save : public testing::Test {
  protected:
    // The machine is a member, so it exists before this body lists the devices, and it goes after
    // the destructor has removed them.
    Save() { CoreInitializeDevices(); }
    ~Save() override { RemoveAllDevicesFromDeviceList(); }

    Machine m;
};
}  // namespace

// Three kinds of marks on four targets: the edited one is saved with its new id and LUN data, the
// two marked in the lines after it are left out, and the untouched one is saved as it is. Hence
// two entries, the second being target 3.
TEST_F(Save, TargetsAreSavedAsMarked) {
    SDMDevice& port = *GetDeviceList()[4];
    ASSERT_EQ(port.Targets->size(), 4u);
    SDMTarget& edited = *(*port.Targets)[0];
    edited.TargetAgentFlags |= kTargetLunsEdited;
    edited.DiscTargetProperty.TargetID = 77;
    for (SDMLun& lun : edited.LunList) lun.LunNewData = lun.LunID == 300 ? 0 : 0x80;
    (*port.Targets)[1]->TargetBindFlags = 1;
    (*port.Targets)[2]->TargetNewMultipathControl = 0x40;
    ASSERT_EQ(SaveLinuxDeviceConfiguration(port), 0);

    FOHBADATA adapter{};
    // The port name has to be filled in before the read, which gets the adapter along with the
    // buffers.
    port.port().store(adapter.PortName);
    auto targets = std::make_unique<FOPORTSUMMARYLISTBUFFER>();
    auto luns = std::make_unique<FOLUNDATALIST>();
    ASSERT_EQ(FoGetDataFromPersistentStorage(4, luns.get(), targets.get(), &adapter), SDM_OK);
    ASSERT_EQ(targets->EntryCount, 2);
    EXPECT_EQ(targets->Entry[0].TargetId, 77);
    EXPECT_EQ(luns->DataEntry[0].Data[0], 0x80);
    EXPECT_EQ(luns->DataEntry[0].Data[300], 0);
    EXPECT_EQ(base::Wwn(targets->Entry[1].PortName), (*port.Targets)[3]->port());
}

// The bind flag reaches the driver as multipath control 0x40, while the unmarked target keeps 0.
TEST_F(Save, MarksReachTheRunningDriver) {
    SDMDevice& port = *GetDeviceList()[4];
    (*port.Targets)[1]->TargetBindFlags = 1;
    ASSERT_EQ(UpdateDeviceConfiguration(port, kLive), 0);
    FOHBADATA adapter{};
    auto targets = std::make_unique<FOPORTSUMMARYLISTBUFFER>();
    ASSERT_EQ(ISDFoGetTargetData(port.DeviceHandle, 4, &adapter, targets.get(), 0), SDM_OK);
    EXPECT_EQ(targets->Entry[0].MultipathControl, 0);
    EXPECT_EQ(targets->Entry[1].MultipathControl, 0x40);

    // Exchanged targets have each other's ids in the new device list.
    base::Wwn first = (*port.Targets)[0]->port();
    // Port name and id are copied first, since the replacement makes a new device list; the result
    // is looked up there and not through port.
    u16 id = (*port.Targets)[3]->DiscTargetProperty.TargetID;
    ASSERT_EQ(CoreTargetDeviceReplacement(port, *(*port.Targets)[0], *(*port.Targets)[3]), 0);
    EXPECT_EQ(GetDeviceList()[4]->Targets->find(first)->DiscTargetProperty.TargetID, id);
}
