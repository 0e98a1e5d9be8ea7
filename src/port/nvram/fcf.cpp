#include "port/nvram/fcf.h"

#include "base/cli_status.h"
#include "core/board/board.h"
#include "core/runtime/writing.h"
#include "port/nvram/write.h"

namespace {

constexpr std::size_t primaryFCFFlags = 0x82, PrimaryFCFVLANID = 0x86;
constexpr u8 kSelectionEnabled = 0x01;

template <typename Value>
int change(SDMDevice& port, Value FcfVlan::*setting, Value value) {
    if (!has_fcf_settings(port)) return kHbaNotFound;
    const WritingAdapter writing;
    std::optional<NvramImage> image = read_sound_nvram(port);
    if (!image) return kNvramReadFailed;
    FcfVlan vlan = fcf_vlan_of(*image);
    vlan.*setting = value;
    store_fcf_vlan(*image, vlan);
    return updateNVRam(port, *image, Preserve::Identity, true);
}

}  // namespace

bool has_fcf_settings(const SDMDevice& port) {
    return isOrvellCNA(port) || isBreskaHBA(port) || isR7VHBA(port);
}

FcfVlan fcf_vlan_of(const NvramImage& image) {
    return {base::load_le16(image.bytes(), PrimaryFCFVLANID),
            (base::load_u8(image.bytes(), primaryFCFFlags) & kSelectionEnabled) != 0};
}

void store_fcf_vlan(NvramImage& image, FcfVlan vlan) {
    const u8 others = base::load_u8(image.bytes(), primaryFCFFlags) & ~kSelectionEnabled;
    base::store_u8(image.bytes(), primaryFCFFlags, others | (vlan.selection_enabled ? kSelectionEnabled : 0));
    base::store_le16(image.bytes(), PrimaryFCFVLANID, vlan.id);
}

int getFCFPrimVLANConfig(SDMDevice& port, FcfVlan& vlan) {
    if (!has_fcf_settings(port)) return kChipNotSupported;
    if (read_nvram(port, NvramSet::Current) != SDM_OK) return kHbaNotFound;
    vlan = fcf_vlan_of(held_nvram(port));
    return kSuccess;
}

bool isVLANIDSelectableEnabled(SDMDevice& port) {
    FcfVlan vlan;
    return isOrvellCNA(port) && getFCFPrimVLANConfig(port, vlan) == kSuccess && vlan.selection_enabled;
}

int setVLANIDSelectableEnable(SDMDevice& port, bool enabled) {
    return change(port, &FcfVlan::selection_enabled, enabled);
}
int setFCoEVLANID(SDMDevice& port, u16 id) {
    return id > kHighestVlanId ? kNvramUpdateFailed : change(port, &FcfVlan::id, id);
}
