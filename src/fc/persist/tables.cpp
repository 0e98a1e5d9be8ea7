#include "fc/persist/tables.h"

#include "core/driver/failover.h"

namespace {

template <typename Call, typename Table>
u32 ask(Call call, const SDMDevice& port, Table* table, TableSource source) {
    const FOHBADATA key = failover_key(port);
    return call(port.DeviceHandle, static_cast<int>(port.DeviceNumber), &key, table, source);
}

template <typename Call, typename Table>
u32 read_table(Call call, const SDMDevice& port, Table& table, TableSource source) {
    table.EntryCount = 0;
    const u32 status = ask(call, port, &table, source);
    const bool nothing_stored = source == kStored &&
                                (status == SDM_INVALID_STORE || status == SDM_FILE_ERROR) &&
                                !is_store_unreadable(port);
    return nothing_stored ? u32{SDM_OK} : status;
}

}  // namespace

u32 TargetTable::read(const SDMDevice& port, TableSource source) {
    return read_table(ISDFoGetTargetData, port, *table_, source);
}

u32 TargetTable::write(const SDMDevice& port, TableSource source) const {
    return ask(ISDFoSetTargetData, port, table_.get(), source);
}

u32 LunTable::read(const SDMDevice& port, TableSource source) {
    // A driver may know fewer LUNs than the table: the others are not disabled for that.
    if (source == kLive)
        for (FOEXTERNALLUNDATAENTRY& entry : table_->DataEntry)
            std::ranges::fill(entry.Data, default_lun_flags());
    const u32 status = read_table(ISDFoGetLunData, port, *table_, source);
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
