// The description of a machine: `[kind name]` records of `key = value` lines. It is the machine's state as
// far as people can read it, and is written anew whenever a call changes something.
#pragma once
#include <list>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "base/names.h"

namespace sim {

struct Kind;  // the keys that records of a kind may have, with their stock values

class Record {
  public:
    Record(std::string_view kind, std::string_view name);

    std::string_view kind() const;
    const std::string& name() const { return name_; }

    // The value of a key, or its stock value.
    bool has(std::string_view key) const;  // given, be it empty
    std::string_view text(std::string_view key) const;
    u64 number(std::string_view key) const { return number_in(text(key)); }
    std::vector<std::string> list(std::string_view key) const;
    std::vector<u64> numbers(std::string_view key) const;
    bool lists(std::string_view key, std::string_view word) const;
    // Readings that an adapter does not have are "none".
    bool lacks(std::string_view key) const { return text(key) == "none"; }
    template <typename Name>
    Name named(std::string_view key) const {
        return base::parse_name<Name>(text(key)).value_or(Name());
    }

    void set(std::string_view key, std::string_view value);
    void set(std::string_view key, const std::vector<u64>& numbers);

    const std::vector<std::pair<std::string, std::string>>& values() const { return values_; }

  private:
    friend class Description;
    u64 number_in(std::string_view text) const;

    const Kind* kind_;
    std::string name_;
    std::vector<std::pair<std::string, std::string>> values_;
};

class Description {
  public:
    // What cannot be understood ends the process with a message: a test with a misspelt key must not pass.
    static Description parse(std::string_view text);
    std::string to_text() const;

    std::list<Record> records;  // references stay valid when others come and go

    std::vector<Record*> all(std::string_view kind);
    Record* find(std::string_view kind, std::string_view name);
    Record& only(std::string_view kind);  // host, fabric
    void remove(const Record& record);
};

// Ends the process: the machine cannot go on as described.
[[noreturn]] void give_up(const std::string& message);

}  // namespace sim
