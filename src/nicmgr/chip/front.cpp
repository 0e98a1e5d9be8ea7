#include "nicmgr/chip/front.h"

namespace nic {

CV_STATUS cv_get_multi_boot_version(Interface ifname, std::string& text) {
    constexpr std::string_view kModelsWithVv[] = {"VKN9340", "VKM9320", "VKD9320",
                                                  "VKE9330", "VKD7420", "VKE7410"};
    std::string model;
    if (CV_STATUS status = refuse_r7(ifname)) return status;
    if (CV_STATUS status = cv_get_adapter_model(ifname, model)) return status;
    const bool has_vv = std::ranges::any_of(
        kModelsWithVv, [&](std::string_view name) { return model.find(name) != model.npos; });
    return GetVPDField(ifname, has_vv ? "VV" : "RM", text);
}

}  // namespace nic
