#include "fc/persist/features/driver.h"

#include "base/text.h"
#include "core/board/board.h"
#include "core/driver/store_kind.h"
#include "core/runtime/command.h"
#include "core/runtime/console.h"
#include "core/runtime/log.h"
#include "port/info/port_text.h"
#include "report/xml.h"

namespace {

constexpr std::size_t kFeatures = std::size(User_Feature_Entry);

// The driver's lists are a count with the entries behind it.
template <typename Entry>
struct ListOf {
    u32 count = kFeatures;
    Entry entries[kFeatures] = {};
};

const FEATURE_GET_ENTRY* FindFeatureInFeatureGetList(const FeatureList& features, u32 feature) {
    const auto found = std::ranges::find(features, feature, &FEATURE_GET_ENTRY::Feature);
    return found == features.end() ? nullptr : &*found;
}

constexpr struct {
    DriverFeature feature;
    const char* group;  // that begins with it
    const char *text, *xml;
} kLines[] = {
    {kFeaturePersistentPlusNew, "Driver Settings - Group: Persistent",
     "Present targets that are persistently bound plus any new target(s)   : %s",
     "\t\t<Info PersistentPlusNew=\"%s\""},
    {kFeaturePersistentOnly, nullptr,
     "Present targets that are persistently bound Only                     : %s",
     "\t\tPersistentOnly=\"%s\""},
    {kFeatureNewOnly, nullptr, "Present target with driver default                                   : %s",
     "\t\tNewOnly=\"%s\""},
    {kFeatureBindByPortName, "Driver Settings - Group: Binding", "Bind by World Wide Port Name      : %s",
     "\t\tBindbyWWPN=\"%s\""},
    {kFeatureBindByPortId, nullptr, "Bind by Port ID                   : %s", "\t\tBindbyPortID=\"%s\"/>"},
};

const char* state_of(const FeatureList& features, DriverFeature feature) {
    const FEATURE_GET_ENTRY* entry = FindFeatureInFeatureGetList(features, feature);
    return entry && entry->Current == 1 ? "Enable" : "Disable";
}

bool is_offered(const SDMDevice& port, u32 feature) {
    return feature != kFeatureNewOnly || has_failover_driver(port);
}

void print_title(const std::string& title) {
    const std::string rule(title.size(), '-');
    for (const std::string& line : {rule, title, rule}) dkmoPrint(line);
}

void PrintHBAFeatureList(SDMDevice& port, const FeatureList& features) {
    PrintHBAHeader(port);
    for (const auto& line : kLines) {
        if (line.group) print_title(line.group);
        if (is_offered(port, line.feature))
            dkmoPrint(base::format(line.text, state_of(features, line.feature)));
    }
}

int report_unreadable(const SDMDevice& port) {
    return report(told_of(port, kDriverSettingReadFailed,
                          "Unable to retrieve current driver feature settings of this HBA (Instance %u)!"));
}

Told not_modified(const SDMDevice& port, int status) {
    return told_of(port, status, "Unable to modify driver feature settings of this HBA (Instance %u)!");
}

Told SetFeatures(const SDMDevice& port, const FeatureRequest& request) {
    ListOf<FEATURE_SET_ENTRY> list;
    std::ranges::copy(request, list.entries);
    const u32 status = SDSetHbaFeatureList(port.DeviceHandle, reinterpret_cast<FEATURE_SET_LIST*>(&list));
    if (status == SDM_OK)
        return told_of(
            port, kSuccess,
            "Driver Settings - The commit operation completed. Please reboot the system for the changes "
            "to take effect.");
    VTCXLogMessage(kDebug,
                   "SetFeatures: Second call to SDSetHbaSupportedFeatureList failed with error: %x %s.\n",
                   status, SDGetErrorString(status));
    return not_modified(port, kDriverSettingReadFailed);
}

}  // namespace

std::optional<FeatureList> GetFeatures(const SDMDevice& port) {
    ListOf<FEATURE_GET_ENTRY> list;
    const u32 status =
        SDGetHbaSupportedFeatureList(port.DeviceHandle, reinterpret_cast<FEATURE_GET_LIST*>(&list));
    if (status == SDM_OK) return FeatureList(list.entries, list.entries + list.count);
    VTCXLogMessage(kDebug, "GetFeatures: SDGetHbaSupportedFeatureList failed with error:  %d", status);
    return std::nullopt;
}

u32 GetFeatureConfig(const SDMDevice& port, DriverFeature feature) {
    const FeatureList features = GetFeatures(port).value_or(FeatureList());
    const FEATURE_GET_ENTRY* entry = FindFeatureInFeatureGetList(features, feature);
    return entry ? entry->Current : 0;
}

void XML_EmitHBAFeatureList(const SDMDevice& port, const FeatureList& features) {
    const XmlElement element("DriverSettings");
    for (const auto& line : kLines)
        if (command.bXmlOutPut2 || is_offered(port, line.feature))
            xml_line(line.xml, state_of(features, line.feature));
}

int GetHBAFeatureList(SDMDevice& port) {
    const auto features = GetFeatures(port);
    if (!features) return report_unreadable(port);
    const XmlDocument document;
    const XmlPort element(&port);
    command.xml() ? XML_EmitHBAFeatureList(port, *features) : PrintHBAFeatureList(port, *features);
    return kSuccess;
}

int PopulateUserFeaturesTable(const SDMDevice& port, FeatureValues which, UserFeatures& wanted) {
    const auto features = GetFeatures(port);
    if (!features) return report_unreadable(port);
    wanted = {};
    for (const FEATURE_GET_ENTRY& entry : *features) {
        const bool current = which == FeatureValues::kCurrent || entry.Feature == kFeatureNewOnly;
        if (is_offered(port, entry.Feature))
            AddUserFeatureConfig(wanted, static_cast<DriverFeature>(entry.Feature),
                                 current ? entry.Current : entry.Default);
    }
    return is_offered(port, kFeatureNewOnly) ? kSuccess : kDriverSettingInvalid;
}

int UpdateFeatureFromUser(const SDMDevice& port, const UserFeatures& wanted, FeatureRequest& request) {
    const auto features = GetFeatures(port);
    if (!features) return kDriverSettingReadFailed;
    for (const FeatureName& row : User_Feature_Entry) {
        const FEATURE_GET_ENTRY* own = FindFeatureInFeatureGetList(*features, row.feature);
        const auto value = RetrieveSpecificUserFeatureConfigData(wanted, row.feature);
        if (!value && !own) return kDriverSettingReadFailed;
        request.push_back({row.feature, value ? *value : own->Current, value ? 0 : own->Operation, 0});
    }
    return wanted.new_only_named && !is_offered(port, kFeatureNewOnly) ? kDriverSettingUnsupported : kSuccess;
}

void PrintFeatureConfigTable(SDMDevice& port, const FeatureRequest& request) {
    PrintHBAHeader(port);
    print_title("Feature Configuration");
    for (const FEATURE_SET_ENTRY& entry : request)
        if (is_offered(port, entry.Feature))
            dkmoPrint(
                base::format("Feature:%d (0x%x)  Value: %d", entry.Feature, entry.Feature, entry.Current));
    dkmoPrint(std::string(62, '-'));
}

void PrintHBAFeatureSetList(const FeatureRequest& request) {
    for (const FEATURE_SET_ENTRY& entry : request)
        for (const FeatureName& row : User_Feature_Entry)
            if (row.feature == entry.Feature)
                dkmoPrint(
                    base::format("Feature: %d (%s) Current: %d", entry.Feature, row.name, entry.Current));
}

static Told store_features(const SDMDevice& port, const UserFeatures& wanted) {
    PrintUserFeatureConfigData(wanted);
    FeatureRequest request;
    if (const int status = UpdateFeatureFromUser(port, wanted, request))
        return told_of(
            port, status,
            "Unsupported driver feature settings on this HBA (Instance %u). Not a failover driver!");
    return SetFeatures(port, request);
}

std::optional<bool> changes_to_port_ids(const SDMDevice& port, const UserFeatures& wanted) {
    const auto features = GetFeatures(port);
    if (!features) return std::nullopt;
    const FEATURE_GET_ENTRY* entry = FindFeatureInFeatureGetList(*features, kFeatureBindByPortId);
    const u32 current = entry ? entry->Current : 0;
    const auto requested = RetrieveSpecificUserFeatureConfigData(wanted, kFeatureBindByPortId);
    VTCXLogMessage(kDebug, "BindByPortID=%d.", current);
    VTCXLogMessage(kDebug, "bNewDrvBindOpt %d.", requested.has_value());
    VTCXLogMessage(kDebug, "ModBindByPortID %d.", requested.value_or(-1));
    return requested.value_or(0) != 0 && current == 0;
}

int SetHBAFeatureList(const SDMDevice& port, const UserFeatures& wanted) {
    VTCXLogMessage(kDebug, "SetHBAFeatureList: Enter...");
    if (isVirtualPortHBA(port)) return report(ignored_virtual_port(port));
    const ChangingDriverStore changing;
    return report(store_features(port, wanted));
}

int commit_features(const SDMDevice& port, UserFeatures wanted, LunsAfterwards luns) {
    const ChangingDriverStore changing;
    const XmlDocument document;
    const auto changes = changes_to_port_ids(port, wanted);
    if (!changes) return report_unreadable(port);
    if (!*changes) return SetHBAFeatureList(port, wanted);
    VTCXLogMessage(kDebug, "Calling GetPersistentDeviceList...");
    TargetItems bound;
    const bool all_read = read_persistent_devices(bound);
    VTCXLogMessage(kDebug, "Returns from GetPersistentDeviceList...");
    if (!all_read) return report(kPersistentDataReadFailed, kStoreUnreadable);
    VTCXLogMessage(kDebug, "iBoundTargets=%zu", bound.size());

    // The settings come first: a driver that presents bound targets only would be left without any.
    AddUserFeatureConfig(wanted, kFeaturePersistentPlusNew, 1);
    const auto before = OptionsFile::open(driver_of(port.port()).value_or(""));
    const Told stored = store_features(port, wanted);
    if (stored.status() != kSuccess || bound.empty()) return report(stored);
    const Tally unbound = unbind_driver(port, luns);
    if (!unbound.has_failed()) return report(stored);
    if (unbound.done == 0 && before && before->save()) {
        publish_driver_options();
        return report(not_modified(port, unbound.result()));
    }
    return report(
        unbound.result(),
        "Driver Settings - The commit operation completed, but not all persistent bindings could be "
        "removed. Please reboot the system for the changes to take effect.",
        true);
}
