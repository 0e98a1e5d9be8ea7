// The VLAN in which an FCoE function looks for its primary forwarder (FCF).
#pragma once
#include "port/nvram/image.h"

constexpr u16 kHighestVlanId = 4095;

struct FcfVlan {
    u16 id = 0;
    bool selection_enabled = false;
    bool operator==(const FcfVlan&) const = default;
};

bool has_fcf_settings(const SDMDevice& port);
FcfVlan fcf_vlan_of(const NvramImage& image);
void store_fcf_vlan(NvramImage& image, FcfVlan vlan);

int getFCFPrimVLANConfig(SDMDevice& port, FcfVlan& vlan);  // 0, kChipNotSupported; kHbaNotFound: not readable
bool isVLANIDSelectableEnabled(SDMDevice& port);           // on Orvell alone

// One of the two, without a reset. kHbaNotFound for a port that has none, kNvramReadFailed,
// kNvramUpdateFailed for an id that no VLAN has, or as updateNVRam().
int setVLANIDSelectableEnable(SDMDevice& port, bool enabled);
int setFCoEVLANID(SDMDevice& port, u16 id);
