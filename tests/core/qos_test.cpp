#include "core/model/qos.h"

#include <gtest/gtest.h>

#include "core/model/ports.h"
#include "core/model/qos_nodes.h"

namespace {
// An 8 Gb port with virtual ports that have these shares of its bandwidth.
class Qos : public testing::Test {
  protected:
    void list(std::initializer_list<i16> shares, std::size_t locked = 0) {
        port.DeviceChipProperty.DeviceID = 0x6620;
        port.DeviceNodeProperty.InterfaceType = kPhysicalInterface;
        port.DevicePortProperty.WWN[0] = 0x21;
        for (i16 share : shares) {
            const auto own = std::make_shared<SDMDevice>(port);
            const auto id = static_cast<u8>(names.size() + 1);
            own->DeviceNodeProperty.InterfaceType = kVirtualInterface;
            own->DeviceNodeProperty.NumberOfPorts = id;
            own->DevicePortProperty.WWN[1] = id;
            own->PhysicalPort = &port;
            own->QoSType = QOS_BY_BANDWIDTH;
            own->QoSSettingEnable = 1;
            own->QoSSettingLock = names.size() < locked;
            own->QoSVal = share;
            names.push_back(own->port());
            port.VirtualPorts[id] = own;
        }
        GetMyDeviceList() = {listed};
    }
    ~Qos() override { FreeMyDeviceList(); }
    std::vector<int> shares() const {
        std::vector<int> found;
        for (const base::Wwn& name : names) found.push_back(FindAdapterInAdapterListByWWN(name)->QoSVal);
        return found;
    }

    std::shared_ptr<SDMDevice> listed = std::make_shared<SDMDevice>();
    SDMDevice& port = *listed;
    std::vector<base::Wwn> names;
};
}  // namespace

TEST_F(Qos, SharesAboveTheWholeAreWorkedOutAnew) {
    list({60, 30, 20});
    EXPECT_EQ(AddjustVirtualPortsQoS(&port), 0);
    EXPECT_EQ(shares(), (std::vector{53, 27, 20}));
}

TEST_F(Qos, LockedSharesStay) {
    list({60, 30, 20}, 2);
    AddjustVirtualPortsQoS(&port);
    EXPECT_EQ(shares(), (std::vector{60, 30, 0}));
}

TEST_F(Qos, ALockedShareThatIsTooLargeCanBeLowered) {
    list({60, 60}, 2);
    EXPECT_EQ(ValidateQoSTypeAndValue(names[0], QOS_BY_BANDWIDTH, 50), 378);
    EXPECT_EQ(ValidateQoSTypeAndValue(names[0], QOS_BY_BANDWIDTH, 40), 0);
    EXPECT_EQ(shares(), (std::vector{40, 60}));
}

TEST_F(Qos, ARefusedRequestChangesNothing) {
    list({10, 50, 40}, 0);
    FindAdapterInAdapterListByWWN(names[2])->QoSSettingLock = 1;
    EXPECT_EQ(ValidateQoSTypeAndValue(names[0], QOS_BY_BANDWIDTH, 70), 378);
    EXPECT_EQ(ValidateQoSTypeAndValue(names[0], QOS_BY_PRIORITY, 2), 375);
    EXPECT_EQ(ValidateQoSTypeAndValue(names[0], QOS_BY_BANDWIDTH, -1), 376);
    EXPECT_EQ(ValidateQoSTypeAndValue(names[0], QOS_BY_BANDWIDTH, 101), 378);
    EXPECT_EQ(shares(), (std::vector{10, 50, 40}));
    EXPECT_EQ(ValidateQoSTypeAndValue(names[0], QOS_BY_BANDWIDTH, 40), 0);
    EXPECT_EQ(shares(), (std::vector{40, 10, 40}));
}

TEST_F(Qos, SingleStepsWorkOnTheModelAlone) {
    list({60, 50, 20}, 1);
    vPortList* model = GetPhysicalPortList(port.port());
    QoSvPortEntry *second = GetVirtualPort(names[1]), copy = *second;
    EXPECT_EQ(CheckVirtualPortsQoSType(&port), QOS_BY_BANDWIDTH);
    EXPECT_EQ((std::vector{GetVirtualPortListIndex(names[2]), GetVirtualPortIndex(names[2]),
                           GetVirtualPortIndex(port.port()), FindTargetVirtualList(copy)}),
              (std::vector{0, 2, -1, 0}));
    EXPECT_EQ((std::vector{GetNumOfLockedPorts(*model), GetNumOfUnlockedPorts(*model),
                           GetUnlockedPercentBw(*model), GetUnlockedReservedPercentBw(copy, *model)}),
              (std::vector{1, 2, 70, 1}));

    EXPECT_EQ(LockVirtualPort(&copy, model), 10);
    EXPECT_EQ(LockVirtualPort(second, model), 378) << "60 and 50";
    EXPECT_EQ(DisableVirtualPort(second, model), 0);
    EXPECT_EQ(EnableVirtualPort(second, model), 0);
    EXPECT_EQ(second->QoSVal, 0) << "its share did not fit";
    EXPECT_EQ(SetMaxPercentageBW(*model, 101), 376);
    EXPECT_EQ(SetMaxPercentageBW(*model, 90), 0);
    EXPECT_EQ(SetQoSValType(*second, *model, 31), 378);
    EXPECT_EQ(SetQoSValType(*second, *model, 30), 0);
    EXPECT_EQ(GetRemainingPercentageBW(&port), 40);
    CommitChangesToAdapterList();
    EXPECT_EQ(GetRemainingPercentageBW(&port), 10);
    EXPECT_EQ(UnlockVirtualPort(second, model), 0);
    EXPECT_FALSE(IsVirtualPortLocked(second));

    EXPECT_EQ(SetPriority(*second, kHighPriority), 374);
    EXPECT_EQ(SetQosType(*second, 2), 374);
    EXPECT_EQ(SetBwType(*second, 0), 374);
    EXPECT_EQ(SetQosType(*second, QOS_BY_PRIORITY), 0);
    EXPECT_EQ(SetPriority(*second, 2), 375);
    DisableVirtualPort(second, model);
    EnableVirtualPort(second, model);
    EXPECT_EQ(second->QoSVal, kLowPriority) << "30 is no priority";
    DisableVirtualPort(second, model);
    EXPECT_EQ(UnlockAndEnableVirtualPort(second, model), 0);
    EXPECT_TRUE(IsVirtualPortEnabled(second));

    second->vPortId = kVirtualPortsWithQoS;
    EXPECT_TRUE(IsVirtualPortLocked(second) && !IsVirtualPortEnabled(second));
    EXPECT_EQ(EnableVirtualPort(second, model), 379);
    EXPECT_EQ(LockAndEnableVirtualPort(second, model), 381);
    EXPECT_EQ(FindTargetVirtualList(copy), -1);
    PrintQoSList();
}

TEST(QosTexts, ShowSharesAsTheyWereEntered) {
    constexpr i16 kPercent = kAsPercent, kRate = kAsRate;
    const struct {
        i16 type, bandwidth_type, value;
        u32 port_speed;
        const char* text;
    } cases[] = {
        {QOS_BY_PRIORITY, 0, 5, 8, "[High]"},
        {QOS_BY_PRIORITY, 0, 3, 8, "[Medium]"},
        {QOS_BY_BANDWIDTH, kPercent, 50, 8, "[50%]"},
        {QOS_BY_BANDWIDTH, kRate, 50, 8, "[4.25 Gbps]"},
        {QOS_BY_BANDWIDTH, kRate, 5, 8, "[435.20 Mbps]"},
        {QOS_BY_BANDWIDTH, kRate, 0, 8, "[0.00 Gbps]"},
        {QOS_BY_BANDWIDTH, kRate, 100, 32, "[21.04 Gbps]"},
        {7, 0, 1, 8, "[Unspecified]"},
    };
    for (const auto& row : cases)
        EXPECT_EQ(GetAdapterQoSValue(row.type, row.bandwidth_type, row.value, row.port_speed), row.text);
}
