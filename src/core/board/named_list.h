// Records with a node name, a port name and a port id, in the order found. They are looked up through an
// index: a host with hundreds of ports and targets is built in one pass. Names of a listed record do not
// change.
#pragma once
#include <functional>
#include <memory>
#include <string_view>
#include <unordered_map>
#include <utility>
#include <vector>

#include "base/names.h"

template <typename Record>
class NamedList {
  public:
    // Takes a record, or drops it and answers null when both names and the port id are listed already.
    Record* add(std::shared_ptr<Record> record) {
        base::Wwn node = record->node(), port = record->port();
        base::PortId id = record->port_id();
        if (!first_.emplace(Key{kAll, node, port, id}, record.get()).second) return nullptr;
        first_.emplace(Key{kNames, node, port, {}}, record.get());
        first_.emplace(Key{kPort, {}, port, {}}, record.get());
        first_.emplace(Key{kId, {}, {}, id}, record.get());
        return records_.emplace_back(std::move(record)).get();
    }
    void clear() {
        first_.clear();
        records_.clear();
    }

    // The first record, in list order, that has these names; null when there is none.
    Record* find(const base::Wwn& node, const base::Wwn& port, const base::PortId& id) const {
        return first({kAll, node, port, id});
    }
    Record* find(const base::Wwn& node, const base::Wwn& port) const {
        return first({kNames, node, port, {}});
    }
    Record* find(const base::Wwn& port) const { return first({kPort, {}, port, {}}); }
    Record* find(const base::PortId& id) const { return first({kId, {}, {}, id}); }

    auto begin() const { return records_.begin(); }
    auto end() const { return records_.end(); }
    std::size_t size() const { return records_.size(); }
    bool empty() const { return records_.empty(); }
    const std::shared_ptr<Record>& operator[](std::size_t i) const { return records_[i]; }

  private:
    enum Parts : u8 { kAll, kNames, kPort, kId };
    struct Key {  // bytes without gaps, so that they can be hashed as they stand
        Parts parts;
        base::Wwn node, port;
        base::PortId id;
        bool operator==(const Key&) const = default;
    };
    static_assert(sizeof(Key) == 20);
    struct Hash {
        std::size_t operator()(const Key& key) const {
            return std::hash<std::string_view>()({reinterpret_cast<const char*>(&key), sizeof(key)});
        }
    };

    Record* first(const Key& key) const {
        auto found = first_.find(key);
        return found == first_.end() ? nullptr : found->second;
    }

    std::vector<std::shared_ptr<Record>> records_;
    std::unordered_map<Key, Record*, Hash> first_;
};
