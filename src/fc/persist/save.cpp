#include "fc/persist/save.h"

#include <algorithm>
#include <memory>
#include <set>

#include "base/text.h"
#include "core/driver/binding.h"
#include "core/driver/failover.h"
#include "core/model/database.h"
#include "core/runtime/log.h"

namespace {
constexpr u8 kNoChange = 0xFF;

template <typename Entry>
constexpr bool kIsLunTable = std::is_same_v<Entry, FOEXTERNALLUNDATAENTRY>;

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
    if (target.TargetBindFlags == 1 || (!configured && wanted == kNoChange)) return true;
    return (wanted & kNotConfigured) && (configured || !kIsLunTable<Entry>);
}

// Fills a table with the entries of the driver's live table whose targets are still there, then with the
// targets that the driver does not know. Returns their number.
template <typename Entry, std::size_t N, typename Find>
u16 build(const SDMDevice& port, const Entry (&live)[N], std::size_t live_count, Find find,
          Entry (&table)[N]) {
    constexpr const char* kName = kIsLunTable<Entry> ? "FOLunDataList" : "FOPortSummaryList";
    u16 count = 0;
    std::set<const SDMTarget*> known;
    auto add = [&](const SDMTarget& target, const Entry& entry) {
        if (count == N || !known.insert(&target).second) return;
        if (left_out<Entry>(target)) {
            CoreLogMessage(kDebug, "Not adding unconfigured/unbound target (%s) to %s [mp=%02x, nmp=%02x]",
                           base::lower(to_text(target.port())).c_str(), kName, target.TargetMultipathControl,
                           target.TargetNewMultipathControl);
            return;
        }
        table[count] = entry;
        mark(target, table[count++]);
    };
    for (std::size_t i = 0; i < std::min(live_count, N); ++i)
        if (const SDMTarget* target = find(live[i])) add(*target, live[i]);
    auto fresh = std::make_unique<Entry>();
    for (const auto& target : *port.Targets) {
        *fresh = {};
        target->node().store(fresh->NodeName);
        target->port().store(fresh->PortName);
        fresh->TargetId = static_cast<u8>(target->DiscTargetProperty.TargetID);
        describe(*target, *fresh);
        add(*target, *fresh);
    }
    return count;
}

// The driver's tables of a port, live or persistent. What fails is logged in the name of the caller.
class DriverTables {
  public:
    DriverTables(const char* caller, const SDMDevice& port)
        : caller_(caller),
          port_(port),
          adapter_(failover_key(port)),
          by_port_name_(binds_by_port_name(port)) {}

    bool read(FOLUNDATALIST& luns) const {
        return done(ISDFoGetLunData(port_.DeviceHandle, instance(), &adapter_, &luns, 0), "get lun data");
    }
    bool read(FOPORTSUMMARYLISTBUFFER& targets) const {
        return done(ISDFoGetTargetData(port_.DeviceHandle, instance(), &adapter_, &targets, 0),
                    "get target data", kWarning);
    }
    bool write(const FOLUNDATALIST& luns, int persistent) const {
        return done(ISDFoSetLunData(port_.DeviceHandle, instance(), &adapter_, &luns, persistent),
                    "update lun data -");
    }
    bool write(const FOPORTSUMMARYLISTBUFFER& targets, int persistent) const {
        return done(ISDFoSetTargetData(port_.DeviceHandle, instance(), &adapter_, &targets, persistent),
                    "update target data -");
    }

    // The target of an entry: by its names, in the target table as the driver binds it.
    SDMTarget* find(const FOEXTERNALLUNDATAENTRY& entry) const {
        return port_.Targets->find(base::Wwn(entry.NodeName), base::Wwn(entry.PortName));
    }
    SDMTarget* find(const FOPORTSUMMARYENTRY& entry) const {
        return find_target(port_, by_port_name_, base::Wwn(entry.NodeName), base::Wwn(entry.PortName),
                           port_id_of(entry));
    }

  private:
    int instance() const { return static_cast<int>(port_.DeviceNumber); }
    bool done(u32 status, const char* what, int level = kError) const {
        if (status != SDM_OK)
            CoreLogMessage(level, "%s: Unable to %s (0x%x) (%s)", caller_, what, status,
                           SDGetErrorString(status));
        return status == SDM_OK;
    }

    const char* caller_;
    const SDMDevice& port_;
    const FOHBADATA adapter_;
    const bool by_port_name_;
};
}  // namespace

// The LUN table first: a stored target without it would have no LUNs.
int SaveLinuxDeviceConfiguration(const SDMDevice& port) {
    DriverTables driver("SaveLinuxDeviceConfiguration", port);
    auto find = [&](const auto& entry) { return driver.find(entry); };

    auto live_luns = std::make_unique<FOLUNDATALIST>(), luns = std::make_unique<FOLUNDATALIST>();
    if (!driver.read(*live_luns)) return -1;
    luns->EntryCount = build(port, live_luns->DataEntry, live_luns->EntryCount, find, luns->DataEntry);
    if (!driver.write(*luns, 1)) return -1;

    auto live = std::make_unique<FOPORTSUMMARYLISTBUFFER>(),
         targets = std::make_unique<FOPORTSUMMARYLISTBUFFER>();
    if (!driver.read(*live)) return -1;
    targets->EntryCount = build(port, live->Entry, live->EntryCount, find, targets->Entry);
    return driver.write(*targets, 1) ? 0 : -1;
}

int UpdateDeviceConfiguration(const SDMDevice& port, int persistent) {
    if (port.Targets->empty()) return 0;
    for (const auto& target : *port.Targets)
        if (target->TargetBindFlags == 1) target->TargetNewMultipathControl = kNotConfigured;
    DriverTables driver("UpdateDeviceConfiguration", port);
    auto luns = std::make_unique<FOLUNDATALIST>();
    if (!driver.read(*luns)) return -1;
    for (std::size_t i = 0; i < luns->EntryCount; ++i) {
        FOEXTERNALLUNDATAENTRY& entry = luns->DataEntry[i];
        const SDMTarget* target = driver.find(entry);
        if (!target) continue;
        entry.TargetId = static_cast<u8>(target->DiscTargetProperty.TargetID);
        bool goes = ~target->TargetMultipathControl & target->TargetNewMultipathControl & kNotConfigured;
        mark(*target, entry);
        if (goes && (target->TargetAgentFlags & kTargetLunsEdited))
            for (const SDMLun& lun : target->LunList)
                if (lun.LunID < std::size(entry.Data)) entry.Data[lun.LunID] = 0;
    }
    if (!driver.write(*luns, persistent)) return -1;

    auto targets = std::make_unique<FOPORTSUMMARYLISTBUFFER>();
    if (!driver.read(*targets)) return -1;
    for (std::size_t i = 0; i < targets->EntryCount; ++i)
        if (const SDMTarget* target = driver.find(targets->Entry[i])) mark(*target, targets->Entry[i]);
    return driver.write(*targets, persistent) ? 0 : -1;
}

int ApplyDeviceConfiguration() {
    int status = -1;
    for (const auto& port : GetDeviceList()) {
        status = SaveLinuxDeviceConfiguration(*port);
        if (status == 0) status = UpdateDeviceConfiguration(*port, 0);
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
