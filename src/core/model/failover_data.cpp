// What the failover driver knows about a port's targets and LUNs, laid over the records that discovery made.
#include <map>
#include <span>

#include "core/driver/failover.h"
#include "core/model/discovery.h"
#include "core/runtime/log.h"

// Returns -1 when the table cannot be read or when an entry has no matching target; in the second
// case the other entries are still applied. Targets that the table does not name keep the LUN
// flags they had.
int RetrieveLunDataForTargets(SDMDevice& port) {
    VTCXLogMessage(kDebug, "RetrieveLunDataForTargets: Enter");
    const FOHBADATA key = failover_key(port);
    for (auto [which, name] : {std::pair("Node", key.NodeName), {"Port", key.PortName}})
        VTCXLogMessage(kDebug, "RetrieveLunDataForTargets: %s=(%02x-%02x-%02x-%02x-%02x-%02x-%02x-%02x)",
                       which, NAME_BYTES(name));
    LiveLunTable table;
    u32 status = table.read(port.DeviceHandle, static_cast<int>(port.DeviceNumber));
    if (status != SDM_OK) {
        VTCXLogMessage(kWarning, "RetrieveLunDataForTargets: Unable to get lun data (0x%x) (%s)", status,
                       SDGetErrorString(status));
        return -1;
    }
    int result = 0;
    for (std::size_t i = 0; i < table.size(); ++i) {
        LiveLunTable::Entry entry = table[i];
        // An entry without a port name cannot belong to a target. It is skipped and does not turn
        // the result into -1.
        if (entry.port.empty()) {
            VTCXLogMessage(kDebug,
                           "RetrieveLunDataForTargets:: Invalid LUN data entry (Entry %d: "
                           "%02x-%02x-%02x-%02x-%02x-%02x-%02x-%02x)",
                           static_cast<int>(i), NAME_BYTES(entry.port.bytes));
            continue;
        }
        SDMTarget* target = port.Targets->find(entry.node, entry.port);
        if (!target) {
            VTCXLogMessage(kInfo,
                           "Unable to find target (%02x-%02x-%02x-%02x-%02x-%02x-%02x-%02x) for lun data",
                           NAME_BYTES(entry.port.bytes));
            result = -1;
            continue;
        }
        // A LUN number beyond the entry's flags gets 0 and so counts as not enabled.
        // RetrieveTargetDataForTargets() then clears its device name.
        for (SDMLun& lun : target->LunList)
            lun.LunData = lun.LunID < entry.flags.size() ? entry.flags[lun.LunID] : 0;
        target->TargetAgentFlags |= kTargetLunFlagsApplied;
    }
    return result;
}

// Needs the flags from RetrieveLunDataForTargets(), since device names are kept for enabled LUNs
// only. As there, an entry without a target gives -1 but does not stop the rest.
int RetrieveTargetDataForTargets(SDMDevice& port, bool by_port_name) {
    FOHBADATA key = failover_key(port);
    auto table = std::make_unique<FOPORTSUMMARYLISTBUFFER>();
    u32 status =
        ISDFoGetTargetData(port.DeviceHandle, static_cast<int>(port.DeviceNumber), &key, table.get(), 0);
    if (status != SDM_OK) {
        VTCXLogMessage(kWarning, "RetrieveTargetDataForTargets: Unable to get target data (0x%x) (%s)",
                       status, SDGetErrorString(status));
        return -1;
    }
    int result = 0;
    for (const FOPORTSUMMARYENTRY& entry : std::span(table->Entry, table->EntryCount)) {
        SDMTarget* target = find_target(port, by_port_name, base::Wwn(entry.NodeName),
                                        base::Wwn(entry.PortName), port_id_of(entry));
        if (!target) {
            VTCXLogMessage(kInfo,
                           "Unable to find target (%02x-%02x-%02x-%02x-%02x-%02x-%02x-%02x) for target data",
                           NAME_BYTES(entry.PortName));
            result = -1;
            continue;
        }
        target->TargetMultipathControl = entry.MultipathControl;
        target->TargetNewMultipathControl = 0;
        // Has to be set before the loop: GetSingleTargetsOSMapping() hands this id to the library
        // to look up the device name.
        target->DiscTargetProperty.TargetID = entry.TargetId;
        for (SDMLun& lun : target->LunList) {
            // Names were looked up at discovery under the id in LunsNamedForID, and are asked for
            // again only when the driver reports another id. If discovery used 3 and the entry
            // says 5, each enabled LUN is looked up again under 5; a further run that still finds
            // 5 asks nothing.
            if (!(lun.LunData & kLunEnabled) || target->TargetMultipathControl & kNoDeviceNames) {
                lun.LunOSSDeviceName.clear();
            } else if (target->LunsNamedForID != entry.TargetId) {
                VTCXLogMessage(kDebug,
                               "RetrieveLunDataForTargets:: getting GetSingleTargetsOSMapping for lun "
                               "(%02x-%02x-%02x-%02x-%02x-%02x-%02x-%02x) for LUN id %d, 0x%x, 0x%x",
                               NAME_BYTES(entry.PortName), lun.LunID, target->TargetMultipathControl,
                               lun.LunData);
                lun.LunOSSDeviceName = GetSingleTargetsOSMapping(port, *target, lun.LunID);
            }
        }
        // Changed only after the loop, because each LUN in it is compared with the old id.
        target->LunsNamedForID = entry.TargetId;
    }
    return result;
}

namespace {
// The kind of name under which the driver knows a target's paths, and that name.
std::pair<u16, base::Wwn> path_address(const SDMTarget& target) {
    constexpr u16 kNodeName = 1, kPortName = 2;
    // The control bits come from RetrieveTargetDataForTargets(), so that has to run before paths
    // are asked for.
    return target.TargetMultipathControl & kPathsByPortName ? std::pair(kPortName, target.port())
                                                            : std::pair(kNodeName, target.node());
}
}  // namespace

bool has_paths(const SDMTarget& target) {
    return target.TargetAgentFlags & kTargetConfigured && target.TargetFlags & kTargetOnline;
}

u32 query_paths(const SDMDevice& port, const SDMTarget& target, FOPATHSINFO& paths) {
    const auto [kind, name] = path_address(target);
    FOGETPATHS query{};
    query.HbaInstance = static_cast<u8>(port.DeviceNumber);
    query.HbaAddr.AddressType = kind;
    // The name is stored through NodeWWN for both kinds; AddressType tells the driver whether it
    // is a node or a port name.
    name.store(query.HbaAddr.AddressUsing.NodeWWN);
    return ISDFoGetPaths(port.DeviceHandle, &query, &paths, 0);
}

int RetrievePathInfoForTargets(SDMDevice& port) {
    // Targets that one device shows on several ports share its paths: they are asked for once.
    std::map<std::pair<u16, base::Wwn>, std::vector<SDMTarget*>> devices;
    // The key is the very address that query_paths() sends, so the answer for the first target of
    // a group holds for the whole group. The plain pointers are good as long as the port's target
    // list is not changed.
    for (const auto& target : *port.Targets)
        if (has_paths(*target)) devices[path_address(*target)].push_back(target.get());

    int result = 0;
    for (const auto& [address, targets] : devices) {
        FOPATHSINFO paths{};
        u32 status = query_paths(port, *targets.front(), paths);
        if (status != SDM_OK) {
            VTCXLogMessage(
                kInfo,
                "ISDFoGetPaths: Unable to query target (%02x-%02x-%02x-%02x-%02x-%02x-%02x-%02x) for path "
                "information (0x%x) (%s)",
                NAME_BYTES(address.second.bytes), status, SDGetErrorString(status));
            // A device that does not answer makes the result -1, but the remaining devices are
            // still asked.
            result = -1;
            continue;
        }
        for (SDMTarget* target : targets)
            for (SDMLun& lun : target->LunList) {
                if (lun.LunID >= std::size(paths.CurrentPathIndex)) continue;
                // The index picks the path entry that is in use for this LUN. The LUN is marked
                // when that entry has the answering adapter's instance and this target's port
                // name. Suppose targets A and B share a device and the entry for LUN 2 names port
                // A: then LUN 2 is marked under A and not under B. Without path information the
                // LUN is marked as well. The mark is only set here, not taken away.
                u8 index = paths.CurrentPathIndex[lun.LunID];
                const FOPATHENTRY& path = paths.PathEntry[index];
                if (index == kNoPathInformation ||
                    (path.HbaInstance == paths.HbaInstance && base::Wwn(path.PortName) == target->port()))
                    lun.LunIsCurrentPath = true;
            }
    }
    return result;
}
