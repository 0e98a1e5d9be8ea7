// The pickers.
#include "hbacli/menus.h"

#include "cna/mpi_table.h"
#include "core/board/board.h"
#include "core/model/board_ports.h"
#include "core/model/ports.h"
#include "flash/regions/tables/versions.h"
#include "flash/update/methods.h"
#include "menus/pickers/adapters.h"
#include "menus/pickers/chip_sets.h"

using menus::PickedPort;

namespace {

// Leaves `port` alone for the way back.
int pick_for_host(SDMDevice** port, const char* title,
                  const base::Borrowed<PickedPort(const std::string&)>& pick, int chosen = 0) {
    return menus::exported_page([&] {
        if (!port) return -1;
        const PickedPort picked = pick(title ? title : "");
        if (!menus::is_way_back(picked.code)) *port = picked.item;
        return picked.code == 0 ? chosen : picked.code;
    });
}

// Its flash is written through another port.
bool follows_another(const SDMDevice& port) {
    const UpdatePort role = update_role(port);
    return role == UpdatePort::ThroughFirst || role == UpdatePort::ThroughThird;
}

PickedPort pick_flash_port(const std::string& title) {
    if (GetMyDeviceList().empty()) return {menus::kToPreviousMenu};
    menus::Picker<SDMDevice*> picker(title);
    for (const auto& adapter : menus::ports_by_adapter(false))
        for (SDMDevice* port : adapter) {
            const UpdatePort role = update_role(*port);
            const bool first = port == adapter.front();
            const bool offered = port->HasAnswered && !follows_another(*port) &&
                                 role != UpdatePort::WrongHost && role != UpdatePort::NotSupported;
            const char* remark = offered || role == UpdatePort::ThroughFirst ? "" : " N/A";
            const std::string row = "    " + (first ? menus::model_line(*port) + remark : "") +
                                    menus::port_row(*port, offered ? picker.next_number() : 0, first) + "\n";
            offered ? picker.offer(port, row) : picker.show(row);
        }
    picker.offer_return();
    return picker.ask();
}

// What a host's page is about, and the version that it expects to have been read.
struct FlashSubject {
    int first_mode, last_mode;
    bool (*has)(const SDMDevice& port);
    int (*read_version)(const SDMDevice& port) = nullptr;
};
namespace chips = menus::chips;
template <chips::Set kChips>
bool is_among(const SDMDevice& port) {
    return chips::has(kChips, port);
}
constexpr FlashSubject kFlashSubjects[] = {
    {1, 2, is_among<chips::codes({12, 15})>, GetFwPreloadVersionFromAdapter},
    {3, 4, is_among<chips::codes({12})>, GetSerdesVersionFromAdapter},
    {5, 6, [](const SDMDevice& port) { return isVitesseEDCUpdateSupported(port) != 0; }},
    {7, 8, is_among<chips::codes({15})>, GetMpiCfgVersionFromAdapter},
    {9, 9, is_among<~chips::codes({15, 17})>},
};
constexpr FlashSubject kWholeFlash = {0, 0, is_among<chips::kAll>};

const FlashSubject& subject_of(int mode) {
    for (const FlashSubject& subject : kFlashSubjects)
        if (mode >= subject.first_mode && mode <= subject.last_mode) return subject;
    return kWholeFlash;
}

PickedPort pick_flash(const std::string& title, const FlashSubject& subject, bool with_all) {
    std::vector<std::vector<SDMDevice*>> rows;
    for (const auto& port : GetMyDeviceList()) {
        if (isVirtualPortHBA(*port)) continue;
        const bool is_folded = isFCOeHBA(*port) || (subject.has(*port) && follows_another(*port));
        if (rows.empty() || !is_folded) rows.emplace_back();
        rows.back().push_back(port.get());
    }
    auto offered = [&](const SDMDevice& port) {
        const UpdatePort role = update_role(port);
        return subject.has(port) && (role == UpdatePort::Yes || role == UpdatePort::SecondPair);
    };
    const PickedPort picked = menus::pick_adapter(title, rows, offered, with_all);
    if (picked.item && subject.read_version) subject.read_version(*picked.item);
    return picked;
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
            return isAdapterSupported(&one) && !isVirtualPortHBA(one);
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

int MENU_Display_Select_HBA_Port(SDMDevice** port, const char* title) {
    return pick_for_host(port, title, pick_flash_port);
}

int MENU_Display_Select_MULTIPLE_HBAs_For_OptionROMCmd(SDMDevice** port, const int* size, const char* title,
                                                       int mode) {
    return pick_for_host(port, title, [=](const std::string& text) {
        return pick_flash(text, subject_of(mode), size && *size > std::ssize(GetMyDeviceList()));
    });
}
