#include "fc/persist/save.h"

#include <algorithm>
#include <memory>
#include <set>

#include "base/text.h"
#include "core/driver/binding.h"
#include "core/driver/failover.h"
#include "core/model/database.h"
#include "core/runtime/log.h"
#include "fc/persist/refusals.h"

namespace {
constexpr u8 kNoChange = 0xFF;

template <typename Entry>
constexpr bool kIsLunTable = std::is_same_v<Entry, FOEXTERNALLUNDATAENTRY>;

constexpr char kTargetTableName[] = "FOPortSummaryList";

std::string logged(const auto& name) { return base::lower(base::to_text(name)); }

void log_left_out(const char* why, const SDMTarget& target, const char* table) {
    CoreLogMessage(kDebug, "%s target (%s) to %s [mp=%02x, nmp=%02x]", why, logged(target.port()).c_str(),
                   table, target.TargetMultipathControl, target.TargetNewMultipathControl);
}

// What a target's entry takes from its marks.
void mark(const SDMTarget& target, FOEXTERNALLUNDATAENTRY& entry) {
    if (!(target.TargetAgentFlags & kTargetLunsEdited)) return;
    for (const SDMLun& lun : target.LunList)
        if (lun.LunID < std::size(entry.Data)) entry.Data[lun.LunID] = lun.LunNewData;
}
void mark(const SDMTarget& target, FOPORTSUMMARYENTRY& entry) {
    entry.MultipathControl = target.TargetNewMultipathControl;
    entry.TargetId = static_cast<u8>(target.DiscTargetProperty.TargetID);
}

// The entry of a target that the driver does not know yet.
void describe(const SDMTarget&, FOEXTERNALLUNDATAENTRY& entry) {
    std::fill(std::begin(entry.Data), std::end(entry.Data), kLunEnabled);
}
void describe(const SDMTarget& target, FOPORTSUMMARYENTRY& entry) {
    entry.LoopId = 0xFFFF;
    entry.PathId = static_cast<u8>(target.DiscTargetProperty.BusNumber);
    entry.DeviceFlags = target.TargetFlags;
    entry.BaseLunNumber = target.TargetBaseLunNumber;
    std::copy(std::begin(target.DiscTargetProperty.PortID), std::end(target.DiscTargetProperty.PortID),
              entry.PortId);
}

// The target table holds configured targets only; the LUN table also those that are not configured now and
// stay so.
template <typename Entry>
bool left_out(const SDMTarget& target) {
    bool configured = !(target.TargetMultipathControl & kNotConfigured);
    u8 wanted = target.TargetNewMultipathControl;
    if (target.TargetBindFlags == kUnbound || (!configured && wanted == kNoChange)) return true;
    return (wanted & kNotConfigured) && (configured || !kIsLunTable<Entry>);
}

// Fills a table with the entries of the driver's live table whose targets are still there, then with the
// targets that the driver does not know. Returns their number.
template <typename Entry, std::size_t N, typename Find>
u16 build(const SDMDevice& port, std::span<Entry> live, const Find& find, Entry (&table)[N]) {
    constexpr const char* kName = kIsLunTable<Entry> ? "FOLunDataList" : kTargetTableName;
    u16 count = 0;
    std::set<const SDMTarget*> known;
    auto add = [&](const SDMTarget& target, const Entry& entry) {
        if (count == N || !known.insert(&target).second) return false;
        if (left_out<Entry>(target)) {
            log_left_out("Not adding unconfigured/unbound", target, kName);
            return false;
        }
        table[count] = entry;
        mark(target, table[count++]);
        return true;
    };
    for (const Entry& entry : live)
        if (const SDMTarget* target = find(entry)) add(*target, entry);
    auto fresh = std::make_unique<Entry>();
    for (const auto& target : *port.Targets) {
        if (known.contains(target.get())) continue;
        *fresh = {};
        target->node().store(fresh->NodeName);
        target->port().store(fresh->PortName);
        fresh->TargetId = static_cast<u8>(target->DiscTargetProperty.TargetID);
        describe(*target, *fresh);
        if (!add(*target, *fresh)) continue;
        const std::string id = kIsLunTable<Entry> ? "" : base::format("with target 0x%x  ", fresh->TargetId);
        CoreLogMessage(kDebug, "Adding newly configured target (%s) %sto %s", logged(target->port()).c_str(),
                       id.c_str(), kName);
    }
    return count;
}

// What fails is logged in the name of the caller.
bool done(u32 status, const char* caller, const char* what, int level = kError) {
    if (status != SDM_OK)
        CoreLogMessage(level, "%s: Unable to %s (0x%x) (%s)", caller, what, status, SDGetErrorString(status));
    return status == SDM_OK;
}

// The target of an entry: by its names, in the target table as the driver binds it.
class Finder {
  public:
    Finder(const SDMDevice& port, bool by_port_name) : port_(port), by_port_name_(by_port_name) {}

    SDMTarget* operator()(const FOEXTERNALLUNDATAENTRY& entry) const { return target_of(port_, entry); }
    SDMTarget* operator()(const FOPORTSUMMARYENTRY& entry) const {
        return find_target(port_, by_port_name_, base::Wwn(entry.NodeName), base::Wwn(entry.PortName),
                           port_id_of(entry));
    }

  private:
    const SDMDevice& port_;
    const bool by_port_name_;
};

// LUNs that are away at the moment keep what was stored for them.
void keep_stored_luns(const SDMDevice& port, const LunTable& stored, FOLUNDATALIST& luns) {
    for (FOEXTERNALLUNDATAENTRY& entry : std::span(luns.DataEntry, luns.EntryCount)) {
        const SDMTarget& target = *target_of(port, entry);
        const FOEXTERNALLUNDATAENTRY* before = stored.find(target);
        if (!before || !(target.TargetAgentFlags & kTargetLunsEdited)) continue;
        std::ranges::copy(before->Data, entry.Data);
        mark(target, entry);
    }
}

// Targets that are away at the moment keep their id and their LUNs. False when the tables are full.
bool keep_away(const Finder& find, const TargetTable& stored, const LunTable& stored_luns, const Keeps& keeps,
               FOLUNDATALIST& luns, FOPORTSUMMARYLISTBUFFER& targets) {
    std::set<base::Wwn> saved;
    for (const FOPORTSUMMARYENTRY& entry : std::span(targets.Entry, targets.EntryCount))
        saved.emplace(entry.PortName);
    for (FOPORTSUMMARYENTRY& away : stored.entries()) {
        const base::Wwn name(away.PortName);
        if (find(away) || saved.contains(name) || (keeps && !keeps(away))) continue;
        if (targets.EntryCount == std::size(targets.Entry) || luns.EntryCount == std::size(luns.DataEntry))
            return false;
        targets.Entry[targets.EntryCount++] = away;
        const FOEXTERNALLUNDATAENTRY* selection = stored_luns.find(base::Wwn(away.NodeName), name);
        if (selection) luns.DataEntry[luns.EntryCount++] = *selection;
    }
    return true;
}

void update(const SDMTarget& target, FOEXTERNALLUNDATAENTRY& entry) {
    if (target.TargetBindFlags == kUnbound) log_left_out("LUN Not adding unbound", target, kTargetTableName);
    entry.TargetId = static_cast<u8>(target.DiscTargetProperty.TargetID);
    mark(target, entry);
    const bool goes = ~target.TargetMultipathControl & target.TargetNewMultipathControl & kNotConfigured;
    if (!goes || !(target.TargetAgentFlags & kTargetLunsEdited)) return;
    for (const SDMLun& lun : target.LunList)
        if (lun.LunID < std::size(entry.Data)) entry.Data[lun.LunID] = 0;
}

void update(const SDMTarget* target, FOPORTSUMMARYENTRY& entry) {
    if (!target) {
        CoreLogMessage(kDebug, "Target Not found from FO data WWPN (%s), PID (%s)",
                       logged(base::Wwn(entry.PortName)).c_str(), logged(port_id_of(entry)).c_str());
        return;
    }
    if (target->TargetBindFlags == kUnbound)
        log_left_out("Target Not adding unbound", *target, kTargetTableName);
    mark(*target, entry);
}
}  // namespace

void take_lun_selection(SDMTarget& target, const FOEXTERNALLUNDATAENTRY* entry) {
    target.TargetAgentFlags &= static_cast<u16>(~kTargetLunsEdited);
    if (!entry) return;
    target.TargetAgentFlags |= kTargetLunsEdited;
    for (SDMLun& lun : target.LunList)
        if (lun.LunID < kLunsInTable) lun.LunNewData = entry->Data[lun.LunID] | kLunPreferred;
}

int SaveLinuxDeviceConfiguration(const SDMDevice& port, const Keeps& keeps) {
    const ChangingDriverStore changing;
    u32 by_port_name = 0;
    LunTable live_luns, stored_luns;
    TargetTable live_targets, stored_targets;
    if (!done(isBindByPortName(&port, by_port_name), __func__, "get driver settings") ||
        !done(live_luns.read(port, kLive), __func__, "get lun data") ||
        !done(stored_luns.read(port, kStored), __func__, "get lun data") ||
        !done(live_targets.read(port, kLive), __func__, "get target data", kWarning) ||
        !done(stored_targets.read(port, kStored), __func__, "get target data", kWarning))
        return -1;

    const Finder find(port, by_port_name != 0);
    auto luns = std::make_unique<FOLUNDATALIST>();
    luns->EntryCount = build(port, live_luns.entries(), find, luns->DataEntry);
    keep_stored_luns(port, stored_luns, *luns);
    auto targets = std::make_unique<FOPORTSUMMARYLISTBUFFER>();
    targets->EntryCount = build(port, live_targets.entries(), find, targets->Entry);
    const bool all_fit = keep_away(find, stored_targets, stored_luns, keeps, *luns, *targets);
    const u32 status = all_fit ? store_failover_tables(port, *luns, *targets) : u32{SDM_DRIVER_MEMORY};
    if (done(status, __func__, "update target data -")) return 0;
    return status == SDM_DRIVER_MEMORY ? kStoreIsFull : -1;
}

int UpdateDeviceConfiguration(const SDMDevice& port, TableSource source) {
    if (port.Targets->empty()) return 0;
    const ChangingDriverStore changing;
    for (const auto& target : *port.Targets)
        if (target->TargetBindFlags == kUnbound) target->TargetNewMultipathControl = kNotConfigured;
    const Finder find(port, binds_by_port_name(port));

    LunTable luns;
    if (!done(luns.read(port, kLive), __func__, "get lun data")) return -1;
    for (FOEXTERNALLUNDATAENTRY& entry : luns.entries())
        if (const SDMTarget* target = find(entry)) update(*target, entry);
    if (!done(luns.write(port, source), __func__, "update lun data -")) return -1;

    TargetTable targets;
    if (!done(targets.read(port, kLive), __func__, "get target data", kWarning)) return -1;
    for (FOPORTSUMMARYENTRY& entry : targets.entries()) update(find(entry), entry);
    return done(targets.write(port, source), __func__, "update target data -") ? 0 : -1;
}

int ApplyDeviceConfiguration() {
    int status = -1;
    for (const auto& port : GetDeviceList()) {
        status = SaveLinuxDeviceConfiguration(*port);
        if (status == 0) status = UpdateDeviceConfiguration(*port, kLive);
        if (status != 0) break;
    }
    CoreReinitializeDevices(1);
    return status;
}

int CoreTargetDeviceReplacement(const SDMDevice& port, const SDMTarget& old_target,
                                const SDMTarget& new_target) {
    auto described = [](const SDMTarget& target) {
        DEVICEINFOENTRY entry{};
        target.node().store(entry.NodeWWN);
        target.port().store(entry.PortWWN);
        target.port_id().store(entry.PortID);
        entry.ControlFlags = target.TargetMultipathControl;
        entry.BusNumber = target.DiscTargetProperty.BusNumber;
        entry.TargetID = target.DiscTargetProperty.TargetID;
        entry.DeviceFlags = target.TargetFlags;
        entry.LoopID = target.TargetLoopID;
        entry.BaseLunNumber = target.TargetBaseLunNumber;
        return entry;
    };
    DEVICEINFOENTRY before = described(old_target), after = described(new_target);
    if (u32 status = SDSwapTargetDevice(port.DeviceHandle, &before, &after); status != SDM_OK) {
        CoreLogMessage(kError,
                       "CoreTargetDeviceReplacement: Failed to perform device replacement (0x%x) (%s)",
                       status, SDGetErrorString(status));
        return -1;
    }
    CoreReinitializeDevices(1);
    return 0;
}
