// A screen that lists things in a layout of their own, of which those with a number can be chosen.
#pragma once
#include <string>
#include <vector>

#include "base/text.h"
#include "menus/frame/menu.h"

namespace menus {

template <typename Item>
struct Picked {
    int code = 0;  // 0 for an item; else the way back, kAllChosen, or the code of another row
    Item item = {};
};

template <typename Item>
class Picker {
  public:
    explicit Picker(std::string title) : title_(std::move(title)) {}

    // Texts are shown as they stand; the one that goes with an item or a code shows next_number().
    int next_number() const { return static_cast<int>(choices_.size()) + 1; }
    void show(const std::string& text) { body_ += text; }
    void offer(Item item, const std::string& text) { add({0, std::move(item)}, text); }
    void offer_code(int code, const std::string& text) { add({code}, text); }

    // The usual last rows.
    void offer_row(int code, const char* label) {
        offer_code(code, base::format("     %2d: %s\n", next_number(), label));
    }
    void offer_return(int code = kToPreviousMenu) { offer_row(code, "Return to Previous Menu"); }

    Picked<Item> ask(Complaint complaint = Complaint::kWithLineEnd) const {
        return choice(select(
            title_, [&] { return body_; }, next_number() - 1, complaint));
    }

    // For those who read the answer themselves.
    void draw() const { show_screen(title_, body_); }
    Picked<Item> choice(int number) const {
        return number == 0 ? Picked<Item>{kToMainMenu} : choices_.at(static_cast<std::size_t>(number - 1));
    }

  private:
    void add(Picked<Item> choice, const std::string& text) {
        choices_.push_back(std::move(choice));
        show(text);
    }

    std::string title_, body_;
    std::vector<Picked<Item>> choices_;
};

}  // namespace menus
