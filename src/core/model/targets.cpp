// The targets of a port, from three sources: those that the driver sees, the library's port database, and
// those that only the persistent store knows.
#include <span>

#include "core/driver/failover.h"
#include "core/model/discovery.h"
#include "core/model/ready_test.h"
#include "core/runtime/log.h"
#include "core/runtime/settings.h"

namespace {

// Two bytes are enough to tell a name that was never filled in.
bool is_null_node(const u8 (&name)[8]) { return name[0] == 0 && name[4] == 0; }

// The beacon as it was left; false when nothing is stored.
bool read_beacon(const SDMDevice& port, SDMTarget& target) {
    // The key is made from the port's device number and the target's port name. When the lookup
    // fails, BeaconControlFlags keeps the value it had.
    int state = 0;
    if (CoreGetTargetBeaconState(CoreBuildTargetBeaconKey(port.DeviceNumber, target.port()), state) != 0)
        return false;
    target.BeaconControlFlags = static_cast<u32>(state);
    return true;
}

// Some arrays give every LUN the same name.
void UpdateTargetWithOEMParameters(SDMTarget& target) {
    // Sets the flag first, then takes it from the one model whose vendor and product texts both
    // begin as given. Those texts come from the INQUIRY that probe stores just before this call.
    target.TargetAbilityFlags |= kTargetHasLunNames;
    auto begins = [](const auto& field, std::string_view text) {
        return base::field_text(field).starts_with(text);
    };
    if (begins(target.TargetVendorID, "VORN") && begins(target.TargetProductID, "TZ418"))
        target.TargetAbilityFlags &= ~kTargetHasLunNames;
}

// Asks a configured target about itself and its LUNs. One that is not ready stays listed, offline.
void probe(const SDMDevice& port, SDMTarget& target, const char* failure) {
    // The order counts: readiness is tried from LUN 0, a target that is not ready gets no further
    // commands from here, and the INQUIRY has to be stored before its vendor and product are
    // compared.
    scsi::Lun at{port.DeviceHandle, target.port(), 0};
    ReadyAnswer answer = CheckTargetReady(at);
    if (!answer.ready) {
        VTCXLogMessage(kInfo, failure, NAME_BYTES(target.DiscTargetProperty.PortWWN));
        return;
    }
    target.TargetFlags |= kTargetOnline;
    // Carries to RetrieveLunsForTarget what is already known of LUN 0: whether it answered without
    // sense data, and its INQUIRY data, left empty unless that command succeeds. A failed INQUIRY
    // does not keep the LUNs from being retrieved.
    LunZero known{answer.good, {}};
    scsi::InquiryData inquiry;
    if (scsi::inquiry(at, inquiry).good()) {
        scsi::store_inquiry(inquiry, target.TargetInquiryHeader, target.TargetVendorID,
                            target.TargetProductID, target.TargetRevision);
        known.inquiry = inquiry;
    }
    UpdateTargetWithOEMParameters(target);
    RetrieveLunsForTarget(port, target, known);
}

}  // namespace

int RetrieveTargetSummaryForDevice(SDMDevice& port) {
    // Starts the list afresh, while the other two retrievals only add to it. This one has to run
    // before them, or the targets they found are lost.
    port.Targets->clear();
    for (u16 i = 0; i < port.DevicePortProperty.DiscTargetCount; ++i) {
        auto found = std::make_unique<SDMTarget>();
        DISCTARGETPROPERTY& names = found->DiscTargetProperty;
        u32 status = SDGetDiscTargetProperty(port.DeviceHandle, 0, i, 0, &names);
        // A failure costs only this index: the loop goes on, and the function still returns 0.
        if (status != SDM_OK) {
            VTCXLogMessage(kInfo, "Unable to query target (%d) - (0x%x) (%s)", i, status,
                           SDGetErrorString(status));
            continue;
        }
        if (is_null_node(names.NodeWWN)) {
            VTCXLogMessage(kDebug,
                           "Skipping null Target (%d) [Node=(%02x-%02x-%02x-%02x-%02x-%02x-%02x-%02x)]", i,
                           NAME_BYTES(names.NodeWWN));
            continue;
        }
        VTCXLogMessage(kInfo, "Adding Target (%d) [Port=(%02x-%02x-%02x-%02x-%02x-%02x-%02x-%02x)]", i,
                       NAME_BYTES(names.PortWWN));
        // The list takes ownership here and gives back null for a duplicate. `names` refers into
        // the object handed over, so from now on only `target` is used.
        SDMTarget* target = port.Targets->add(std::move(found));
        if (!target) {
            VTCXLogMessage(kDebug, "*Not* adding duplicate target (%d)", i);
            continue;
        }
        target->TargetAgentFlags = kTargetConfigured;
        // An assignment, so it must come before probe. Done afterwards, it would give
        // kTargetHasLunNames back to the model that probe has just taken it from.
        target->TargetAbilityFlags = kTargetBufferTest | kTargetHasLunNames;
        probe(port, *target,
              "Unable to query target (%02x-%02x-%02x-%02x-%02x-%02x-%02x-%02x) for inquiry/lun data");
        if (!read_beacon(port, *target))
            VTCXLogMessage(kWarning, "RetrieveTargetSummaryForDevice: Unable to read persist target beacon");
    }
    return 0;
}

// Port database

namespace {

// `type` is the number handed to the library; `name` appears only in log messages.
struct Query {
    u32 type;
    const char* name;
};
// Configured targets must come first. A target met again in a later query is left alone, but one
// first added by the fabric or loop query would stay marked unconfigured, because a later match
// does not change TargetAgentFlags.
constexpr Query kQueries[] = {{7, "Known/Visible/Hidden"}, {8, "Fabric"}, {16, "Loop"}};
// Must agree with the types in the table above: target_of and add_entry compare against them to
// choose how an entry is treated.
constexpr u32 kConfigured = 7, kFabric = 8;

// The library's answer to a query, in a buffer that serves all of them.
class PortDatabase {
  public:
    u32 read(u32 handle, u32 type) {
        // Clears the counts of the query before, so a call that fails without writing anything
        // cannot pass them off as its own. Entries further back may be old, but entries() stops at
        // the count returned.
        std::fill_n(buffer_.begin(), sizeof(DEVICEINFO), u8{0});
        return SDGetPortDatabase(handle, type, info(), static_cast<u32>(buffer_.size()));
    }
    // Room for all that the last answer counted; false when that cannot be true.
    bool grow() {
        // Checked before the size is computed, so an absurd count cannot lead to a huge
        // allocation.
        constexpr u32 kMost = 0x10000;
        if (info()->TotalDevices > kMost) return false;
        // Leaves one entry to spare: a count of 100 makes room for 101. Resizing may move the
        // bytes, which is why info() works out its pointer at each call and why a span from
        // entries() must not be kept across this.
        buffer_.resize(kHead + (info()->TotalDevices + 1) * sizeof(DEVICEINFOENTRY));
        return true;
    }
    const DEVICEINFO& counts() const { return *info(); }
    std::span<const DEVICEINFOENTRY> entries() const {
        // The returned count is held to what the buffer can contain: with room for 64 entries, a
        // claim of 80 yields 64.
        std::size_t room = (buffer_.size() - kHead) / sizeof(DEVICEINFOENTRY);
        return {&info()->EntryList[0], std::min<std::size_t>(info()->ReturnListEntryCount, room)};
    }

  private:
    // The entries begin at kHead, behind the counts, and the buffer starts with room for 64 of
    // them. Only a longer answer needs grow() and a second call.
    static constexpr std::size_t kHead = offsetof(DEVICEINFO, EntryList), kUsualRoom = 64;
    DEVICEINFO* info() const { return reinterpret_cast<DEVICEINFO*>(const_cast<u8*>(buffer_.data())); }
    std::vector<u8> buffer_ = std::vector<u8>(kHead + kUsualRoom * sizeof(DEVICEINFOENTRY));
};

// 0 when `database` holds the answer, 1 when there is nothing to take, -1 after a failure.
int read_entries(PortDatabase& database, u32 handle, const Query& query) {
    // Asks with the buffer as it is and repeats the query only if that was too small.
    // SDM_BUFFER_TOO_SMALL is therefore no failure at this point, because the counts are still
    // used, and SDM_NOT_SUPPORTED becomes 1 so that the caller does not report an error.
    u32 status = database.read(handle, query.type);
    if (status != SDM_OK && status != SDM_BUFFER_TOO_SMALL) {
        VTCXLogMessage(kWarning,
                       "SDGetPortDatabase: Returned non-standard error while querying count (0x%x) (%s)",
                       status, SDGetErrorString(status));
        return status == SDM_NOT_SUPPORTED ? 1 : -1;
    }
    if (database.counts().TotalDevices == 0) {
        VTCXLogMessage(kDebug, "Query of **%s** port-summary yields none - skipping...", query.name);
        return 1;
    }
    if (status == SDM_OK) return 0;

    // Kept for the log message below, since the second read overwrites the counts.
    u32 counted = database.counts().TotalDevices;
    if (!database.grow()) {
        CoreLogMessage(kError, "Unable to allocate memory for port database information");
        return -1;
    }
    status = database.read(handle, query.type);
    if (status == SDM_OK) return 0;
    if (status != SDM_BUFFER_TOO_SMALL) {
        VTCXLogMessage(kInfo, "SDGetPortDatabase: Failed while querying information (0x%x) (%s)", status,
                       SDGetErrorString(status));
        return -1;
    }
    // It grew between the two calls: what is new will be found when its event arrives.
    VTCXLogMessage(kDebug, "SDGetPortDatabase: Count yields (%d) ret (%d) : query yields (%d) ret (%d)",
                   counted, 0, database.counts().TotalDevices, database.counts().ReturnListEntryCount);
    return -1;
}

// Builds a target from a database entry without sending it any command. The query decides the
// rest: a configured target takes its control flags and its bus and target numbers from the entry,
// the others get fixed values that mark them as having none.
std::unique_ptr<SDMTarget> target_of(const DEVICEINFOENTRY& entry, u32 query) {
    auto target = std::make_unique<SDMTarget>();
    DISCTARGETPROPERTY& names = target->DiscTargetProperty;
    base::Wwn(entry.NodeWWN).store(names.NodeWWN);
    base::Wwn(entry.PortWWN).store(names.PortWWN);
    base::PortId(entry.PortID).store(names.PortID);
    target->TargetAbilityFlags = kTargetBufferTest;
    target->TargetBaseLunNumber = entry.BaseLunNumber;
    target->TargetLoopID = entry.LoopID;
    if (query == kConfigured) {
        target->TargetAgentFlags = kTargetConfigured;
        target->TargetMultipathControl = entry.ControlFlags;
        // The online bit is masked out because for a configured target only probe may set it,
        // after a ready answer. Unconfigured ones are not probed, so they are set online below.
        target->TargetFlags = entry.DeviceFlags & ~kTargetOnline;
        names.BusNumber = entry.BusNumber;
        names.TargetID = entry.TargetID;
    } else {
        target->TargetAgentFlags = kTargetUnconfigured;
        target->TargetMultipathControl = target->TargetNewMultipathControl = kNotConfigured;
        target->TargetFlags = kTargetOnline;
        names.BusNumber = names.TargetID = 0xFFFF;
        // Only a fabric entry loses its loop ID; one from the loop query keeps the ID copied
        // above.
        if (query == kFabric) target->TargetLoopID = 0xFFFF;
    }
    return target;
}

void add_entry(SDMDevice& port, const DEVICEINFOENTRY& entry, u32 query, bool by_port_name) {
    base::PortId id(entry.PortID);
    // When targets are not matched by port name, an entry without a port ID is dropped before the
    // search.
    if (!by_port_name && id.empty()) return;
    SDMTarget* known =
        find_target(port, by_port_name, base::Wwn(entry.NodeWWN), base::Wwn(entry.PortWWN), id);
    if (known) {
        // Only the configured query may update a target that is already listed. It refreshes four
        // fields and returns, so the target is neither probed again nor has its LUNs read a second
        // time.
        if (query != kConfigured) return;
        known->TargetLoopID = entry.LoopID;
        known->TargetBaseLunNumber = entry.BaseLunNumber;
        known->TargetMultipathControl = entry.ControlFlags;
        known->DiscTargetProperty.TargetID = entry.TargetID;
        return;
    }
    if (is_null_node(entry.NodeWWN)) {
        VTCXLogMessage(kDebug,
                       "Skipping null port-summary recognized target "
                       "[Node=(%02x-%02x-%02x-%02x-%02x-%02x-%02x-%02x)]",
                       NAME_BYTES(entry.NodeWWN));
        return;
    }

    VTCXLogMessage(kInfo,
                   "Adding port-summary recognized target [Port=(%02x-%02x-%02x-%02x-%02x-%02x-%02x-%02x)]",
                   NAME_BYTES(entry.PortWWN));
    // The entry stays in the database buffer, so the messages below can still use its names after
    // the new target has gone to the list.
    SDMTarget* target = port.Targets->add(target_of(entry, query));
    if (!target) {
        VTCXLogMessage(kDebug, "*Not* adding duplicate target - shouldn't occur");
        return;
    }
    if (!read_beacon(port, *target))
        VTCXLogMessage(kWarning,
                       "RetrievePortSummaryForDevice: Unable to read persist target beacon, may not exist");
    // An exact comparison works because target_of assigns one of two values and nothing is added
    // in between. Unconfigured targets get no commands, hence no INQUIRY data and no LUNs from
    // here.
    if (target->TargetAgentFlags == kTargetConfigured)
        probe(port, *target,
              "Unable to query port (%02x-%02x-%02x-%02x-%02x-%02x-%02x-%02x) for inquiry/lun data");
    else
        VTCXLogMessage(kDebug, "Port-summary target (%02x-%02x-%02x-%02x-%02x-%02x-%02x-%02x) - UNCONFIGURED",
                       NAME_BYTES(entry.PortWWN));
}

}  // namespace

int RetrievePortSummaryForDevice(SDMDevice& port, bool by_port_name) {
    // A failed query does not stop the ones after it, but its -1 is kept: outcomes of -1, 1 and 0
    // add the loop entries and still return -1. The database object is shared, so a buffer that
    // has grown stays large for the next query.
    int result = 0;
    PortDatabase database;
    for (const Query& query : kQueries) {
        VTCXLogMessage(kDebug, "Querying **%s** port-summary devices (Mode = 0x%x)", query.name, query.type);
        int outcome = read_entries(database, port.DeviceHandle, query);
        if (outcome < 0) result = outcome;
        if (outcome != 0) continue;
        for (const DEVICEINFOENTRY& entry : database.entries())
            add_entry(port, entry, query.type, by_port_name);
    }
    return result;
}

// Persistent store

int RetrieveTargetPersistForDevice(SDMDevice& port) {
    // Should run after the other two retrievals, as it passes over port IDs that are already
    // listed. Run earlier, it would add live targets as kTargetOnlyStored, and add_entry would not
    // take that mark away. A store that cannot be read also gives 0.
    FOHBADATA adapter = failover_key(port);
    auto stored = std::make_unique<FOPORTSUMMARYLISTBUFFER>();
    if (ISDFoGetTargetData(port.DeviceHandle, static_cast<int>(port.DeviceNumber), &adapter, stored.get(),
                           1) != SDM_OK)
        return 0;

    // The stored count is limited to the size of the array, so a wrong one cannot lead past its
    // end.
    std::size_t count = std::min<std::size_t>(stored->EntryCount, std::size(stored->Entry));
    for (const FOPORTSUMMARYENTRY& entry : std::span(stored->Entry, count)) {
        base::Wwn node(entry.NodeName), name(entry.PortName);
        base::PortId id = port_id_of(entry);
        // An entry without a port id holds only LUNs, from the time when the driver bound by name.
        if (node.empty() || name.empty() || id.empty() || port.Targets->find(id)) continue;

        auto target = std::make_unique<SDMTarget>();
        node.store(target->DiscTargetProperty.NodeWWN);
        name.store(target->DiscTargetProperty.PortWWN);
        id.store(target->DiscTargetProperty.PortID);
        target->DiscTargetProperty.TargetID = entry.TargetId;
        target->TargetMultipathControl = entry.MultipathControl;
        // Marked as configured and as known from the store alone. Such a target is not probed
        // here, so it does not get kTargetOnline and no LUNs are retrieved for it.
        target->TargetAgentFlags = kTargetConfigured | kTargetOnlyStored;
        target->TargetAbilityFlags = kTargetBufferTest | kTargetHasLunNames;
        if (!read_beacon(port, *target))
            VTCXLogMessage(kWarning, "RetrieveTargetPersistForDevice: Unable to read persist target beacon");
        VTCXLogMessage(kInfo, "Adding Target (%d) [Node=(%02x-%02x-%02x-%02x-%02x-%02x-%02x-%02x)]",
                       entry.TargetId, NAME_BYTES(entry.NodeName));
        VTCXLogMessage(kInfo, "Adding Target (%d) [Port=(%02x-%02x-%02x-%02x-%02x-%02x-%02x-%02x)]",
                       entry.TargetId, NAME_BYTES(entry.PortName));
        VTCXLogMessage(kInfo, "Adding Target (%d) [Port ID=(%02x-%02x-%02x)]", entry.TargetId,
                       entry.PortId[0], entry.PortId[1], entry.PortId[2]);
        // The search above went by port ID alone, so the list may still refuse the target. The
        // message takes its number from `entry`, as `target` has been moved away.
        if (!port.Targets->add(std::move(target)))
            VTCXLogMessage(kDebug, "*Not* adding duplicate target (%d)", entry.TargetId);
    }
    return 0;
}

// Beacons

namespace {
// A target flashes while it answers.
u32 flash(const SDMDevice& port, const SDMTarget& target) {
    // Sends up to three INQUIRY commands just for the activity they cause and drops their data.
    // The first failure ends the loop, is logged once and becomes the result.
    constexpr int kInquiries = 3;
    u32 status = SDM_OK;
    for (int i = 0; i < kInquiries && status == SDM_OK; ++i) {
        scsi::InquiryData ignored;
        status =
            scsi::inquiry({port.DeviceHandle, target.port(), target.lunNumberForInquiry}, ignored).status;
    }
    if (status != SDM_OK)
        CoreLogMessage(kError, "CoreHandleTargetBeacon: Error retrieving SCSI inquiry data");
    return status;
}
}  // namespace

int CoreHandleTargetBeacon() {
    // Stays SDM_OK when no target has its beacon on; otherwise it ends as the status of the last
    // target flashed.
    u32 status = SDM_OK;
    for (const auto& port : GetDeviceList())
        for (const auto& target : *port->Targets) {
            if (!read_beacon(*port, *target))
                CoreLogMessage(kError, "CoreHandleTargetBeacon: Unable to read persist target beacon");
            // Tests the value just read or, if the store gave none, the one the target already
            // had.
            if (target->BeaconControlFlags == 1) status = flash(*port, *target);
        }
    return static_cast<int>(status);
}
