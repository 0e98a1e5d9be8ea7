// The pickers for host programs that have pages of their own.
#include "core/board/board.h"
#include "core/model/ports.h"
#include "hbacli/menus.h"
#include "menus/pickers/adapters.h"

using menus::PickedPort;

namespace {

// Leaves `port` alone for the way back.
int pick_for_host(SDMDevice** port, const char* title,
                  const std::function<PickedPort(const std::string&)>& pick, int chosen = 0) {
    return menus::exported_page([&] {
        if (!port) return -1;
        const PickedPort picked = pick(title ? title : "");
        if (!menus::is_way_back(picked.code)) *port = picked.item;
        return picked.code == 0 ? chosen : picked.code;
    });
}

}  // namespace

int MENU_Display_HBA_Optional(SDMDevice** port, const char* title, int mode, int with_all, int skip_virtual) {
    return pick_for_host(port, title, [=](const std::string& text) {
        return menus::MENU_Display_HBA_Optional(text, mode, with_all, skip_virtual);
    });
}

int MENU_Display_Select_HBA_By_NUM_WWPN(SDMDevice** port, const char* title) {
    auto pick = [](const std::string& text) { return menus::pick_port(text, {.engines_as_ports = true}); };
    return pick_for_host(port, title, pick, static_cast<int>(GetMyDeviceList().size()));
}

int MENU_Display_EnableSelect_HBAs(SDMDevice** port, const int* with_all, const char* title) {
    return pick_for_host(port, title, [=](const std::string& text) -> PickedPort {
        if (GetMyDeviceList().empty()) return {menus::kToPreviousMenu};
        auto managed = [](const SDMDevice& one) {
            return isAdapterSupported(&one) && !isVirtualPortHBA(&one);
        };
        return menus::pick_port(
            text, {.offered = managed, .with_all = with_all && *with_all == 1, .before_later_rows = " "});
    });
}

int MENU_Display_Select_HBA(SDMDevice** port, const char* title) {
    const int code = pick_for_host(port, title, menus::MENU_Display_Select_HBA);
    if (code == menus::kToPreviousMenu) *port = nullptr;
    return code;
}
