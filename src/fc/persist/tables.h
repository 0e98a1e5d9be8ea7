// A port's two tables in the driver: as it works with them now, or as it finds them at its next start.
//
// A store that is missing counts as empty. Results are status words of the FC library.
#pragma once
#include <map>
#include <memory>
#include <span>

#include "core/board/device.h"

enum TableSource : int { kLive = 0, kStored = 1 };

class TargetTable {
  public:
    u32 read(const SDMDevice& port, TableSource source);
    u32 write(const SDMDevice& port, TableSource source) const;
    std::span<FOPORTSUMMARYENTRY> entries() const { return {table_->Entry, table_->EntryCount}; }
    const FOPORTSUMMARYLISTBUFFER& operator*() const { return *table_; }

  private:
    std::unique_ptr<FOPORTSUMMARYLISTBUFFER> table_ = std::make_unique<FOPORTSUMMARYLISTBUFFER>();
};

// It has a megabyte: read it once for a port, and look its targets up.
class LunTable {
  public:
    u32 read(const SDMDevice& port, TableSource source);
    u32 write(const SDMDevice& port, TableSource source) const;
    std::span<FOEXTERNALLUNDATAENTRY> entries() const { return {table_->DataEntry, table_->EntryCount}; }
    const FOLUNDATALIST& operator*() const { return *table_; }

    // Null when it has no such entry.
    FOEXTERNALLUNDATAENTRY* find(const base::Wwn& node, const base::Wwn& port) const;
    FOEXTERNALLUNDATAENTRY* find(const SDMTarget& target) const { return find(target.node(), target.port()); }

  private:
    std::unique_ptr<FOLUNDATALIST> table_ = std::make_unique<FOLUNDATALIST>();
    std::map<std::pair<base::Wwn, base::Wwn>, FOEXTERNALLUNDATAENTRY*> by_names_;
};

constexpr std::size_t kLunsInTable = sizeof(FOEXTERNALLUNDATAENTRY::Data);  // higher ones cannot be selected

// The discovered target with the names of an entry of either table; null when there is none.
template <typename Entry>
SDMTarget* target_of(const SDMDevice& port, const Entry& entry) {
    return port.Targets->find(base::Wwn(entry.NodeName), base::Wwn(entry.PortName));
}
