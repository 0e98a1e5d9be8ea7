#include "fc/persist/tables.h"

#include "core/driver/failover.h"

namespace {

template <typename Call, typename Table>
u32 ask(Call call, const SDMDevice& port, Table* table, TableSource source) {
    const FOHBADATA key = failover_key(port);
    return call(port.DeviceHandle, static_cast<int>(port.DeviceNumber), &key, table, source);
}

}  // namespace

u32 TargetTable::read(const SDMDevice& port, TableSource source) {
    table_->EntryCount = 0;
    return source == kStored ? load_failover_tables(port, nullptr, table_.get())
                             : ask(ISDFoGetTargetData, port, table_.get(), source);
}

u32 TargetTable::write(const SDMDevice& port, TableSource source) const {
    return ask(ISDFoSetTargetData, port, table_.get(), source);
}

u32 LunTable::read(const SDMDevice& port, TableSource source) {
    // A driver may know fewer LUNs than the table: the others are not disabled for that.
    if (source == kLive)
        for (FOEXTERNALLUNDATAENTRY& entry : table_->DataEntry)
            std::ranges::fill(entry.Data, default_lun_flags());
    table_->EntryCount = 0;
    const u32 status = source == kStored ? load_failover_tables(port, table_.get(), nullptr)
                                         : ask(ISDFoGetLunData, port, table_.get(), source);
    by_names_.clear();
    for (FOEXTERNALLUNDATAENTRY& entry : entries())
        by_names_.emplace(std::pair(base::Wwn(entry.NodeName), base::Wwn(entry.PortName)), &entry);
    return status;
}

u32 LunTable::write(const SDMDevice& port, TableSource source) const {
    return ask(ISDFoSetLunData, port, table_.get(), source);
}

FOEXTERNALLUNDATAENTRY* LunTable::find(const base::Wwn& node, const base::Wwn& port) const {
    const auto found = by_names_.find({node, port});
    return found == by_names_.end() ? nullptr : found->second;
}
