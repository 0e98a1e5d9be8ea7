// Results as management hosts walk them: records that point to their successor. The chain owns them.
#pragma once
#include <list>

template <typename Record, Record* Record::*kNext>
class Chain {
  public:
    Chain() = default;
    Chain(Chain&&) = default;  // the records stay where they are
    Chain& operator=(Chain&&) = default;

    Record& append(const Record& record) {
        Record* before = records_.empty() ? nullptr : &records_.back();
        Record& added = records_.emplace_back(record);
        added.*kNext = nullptr;
        if (before) before->*kNext = &added;
        return added;
    }

    auto begin() const { return records_.begin(); }
    auto end() const { return records_.end(); }
    bool empty() const { return records_.empty(); }

  private:
    std::list<Record> records_;
};
