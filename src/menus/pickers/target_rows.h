// What all pickers of targets and LUNs are made of. Pages whose rows say more than those of targets.h give
// their own labels.
#pragma once
#include <initializer_list>

#include "core/board/device.h"
#include "menus/pickers/picker.h"

namespace menus {

// Answers of a picker that had nothing to show.
constexpr int kNoTargets = -11, kNoLuns = -12;

std::string type_word(const SDMTarget& target);  // "Disk"

// The lines below a row's first; each begins with the line end.
std::string detail_line(const char* name, const std::string& value);
enum class Detail { Vendor, Product, Revision, Serial, NodeName, PortName, PortId };
std::string details(const SDMTarget& target, std::initializer_list<Detail> lines);
std::string identity_lines(const SDMTarget& target);  // the usual four: vendor, product, port name, port id

// A menu whose first rows stand for items. Those behind them answer by their handlers, with a code or 0.
template <typename Item>
class ItemMenu {
  public:
    explicit ItemMenu(std::string title) : menu_{std::move(title), {}, Complaint::kWithLineEnd} {}

    void offer(Item item, std::string label) {
        items_.push_back(std::move(item));
        menu_.items.push_back({std::move(label)});
    }
    bool empty() const { return items_.empty(); }

    Picked<Item> ask(const std::vector<MenuItem>& last_rows,
                     const std::function<std::string()>& header) const {
        Menu menu = menu_;
        menu.items.insert(menu.items.end(), last_rows.begin(), last_rows.end());
        const int row = MENU_Display(menu, header);
        return row > 0 ? Picked<Item>{0, items_[static_cast<std::size_t>(row - 1)]} : Picked<Item>{row};
    }

  private:
    Menu menu_;
    std::vector<Item> items_;
};

// The port's targets, read anew, below its header; the target's LUNs.
using TargetLabel = std::function<std::string(const SDMTarget& target)>;
Picked<SDMTarget*> pick_target(SDMDevice& port, const std::string& title, const TargetLabel& label,
                               const std::vector<MenuItem>& last_rows);
using LunLabel = std::function<std::string(const SDMLun& lun)>;
Picked<SDMLun*> pick_lun(SDMTarget& target, const std::string& title, const LunLabel& label,
                         const std::vector<MenuItem>& last_rows, const std::function<std::string()>& header);

}  // namespace menus
