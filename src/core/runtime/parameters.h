// Settings that users give by name or alias: a table tells what each may hold, UserParameters keeps what was
// given. The command line (read_parameters() of cli/arguments.h) and the menus fill the same one.
#pragma once
#include <algorithm>
#include <initializer_list>
#include <optional>
#include <span>
#include <vector>

#include "base/text.h"

struct Parameter {
    const char *name, *alias;
    u32 least = 0, most = 0;
    const char* refusal = "";              // of a value that it may not hold
    std::initializer_list<u32> only = {};  // when not every value of the range is good
    const char* preference = nullptr;      // without this key of the preference file the name is unknown

    bool takes(u64 value) const {
        return value >= least && value <= most && (only.size() == 0 || std::ranges::count(only, value));
    }
};

// The number of the row with this name or alias, in any table whose rows have both.
template <typename Table>
std::optional<std::size_t> find_parameter(const Table& table, std::string_view word) {
    std::size_t number = 0;
    for (const auto& row : table) {
        if (base::same_word(word, row.name) || base::same_word(word, row.alias)) return number;
        number++;
    }
    return std::nullopt;
}

class UserParameters {
  public:
    explicit UserParameters(std::span<const Parameter> table) : table_(table), values_(table.size()) {}

    std::span<const Parameter> table() const { return table_; }
    std::optional<u32>& operator[](std::size_t row) { return values_.at(row); }  // nothing: not given
    const std::optional<u32>& operator[](std::size_t row) const { return values_.at(row); }
    void clear() { std::ranges::fill(values_, std::nullopt); }

  private:
    std::span<const Parameter> table_;
    std::vector<std::optional<u32>> values_;
};
