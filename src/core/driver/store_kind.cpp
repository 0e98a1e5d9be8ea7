#include "core/driver/store_kind.h"

#include <array>
#include <cstdio>

#include "core/board/device.h"
#include "hbacli/failover.h"

namespace {

constexpr u32 kNewStore = 0x08;  // in the flags of the library's table
constexpr u32 kReadsOlderStore = 1u << 24, kReadsNewerStore = 1u << 23;  // in a port's DeviceStateFlags
constexpr int kMostInstances = 31;                                       // the table ends with an empty place

using Version = std::array<u32, 4>;  // the last one counts betas

StoreKind kind_of_version(const Version& version) {
    constexpr Version kFirst = {6, 6, 0, 0}, kLastOlderBeta = {6, 6, 0, 8};
    if (version[0] == 0) return StoreKind::kUnknown;
    const bool newer = version == kFirst || version > kLastOlderBeta;
    return newer ? StoreKind::kNewer : StoreKind::kOlder;
}

StoreKind kind_of_text(const std::string& text) {
    Version version{};
    const int numbers =
        std::sscanf(text.c_str(), "%u.%u.%ub%u", &version[0], &version[1], &version[2], &version[3]);
    return numbers < 2 ? StoreKind::kUnknown : kind_of_version(version);
}

// Old drivers do not know the first question, and a busy one leaves it unanswered: the text of its version
// tells them apart.
StoreKind ask_driver(int instance, u32 handle) {
    std::array<u8, 64> specifics{};
    u32 no_answer = 0;
    const bool answered =
        cvapi_get_driver_specifics(instance, specifics.data(), specifics.size(), &no_answer) == 0;
    if (answered && !no_answer && specifics[0])
        return kind_of_version({specifics[0], specifics[1], specifics[2], specifics[3]});
    DRIVERPROPERTY driver{};
    const bool described = SDGetHbaDeviceDriverProperty(handle, &driver) == SDM_OK;
    return described ? kind_of_text(base::field_text(driver.Version)) : StoreKind::kUnknown;
}

StoreKind open_and_ask(int instance) {
    u32 handle = 0;
    if (SDOpenDevice(static_cast<u32>(instance), &handle) != SDM_OK) return StoreKind::kUnknown;
    const StoreKind kind = ask_driver(instance, handle);
    SDCloseDevice(handle);
    return kind;
}

}  // namespace

std::optional<int> instance_of(const base::Wwn& adapter) {
    const auto known = std::ranges::find_if(api_priv_data, [&](const ApiInstance& row) {
        return row.InUse && base::Wwn(row.PortName) == adapter;
    });
    if (known == std::end(api_priv_data)) return std::nullopt;
    return static_cast<int>(known - std::begin(api_priv_data));
}

std::optional<std::string> driver_of(const base::Wwn& adapter) {
    const auto instance = instance_of(adapter);
    return instance ? std::optional(base::field_text(api_priv_data[*instance].DriverName)) : std::nullopt;
}

StoreKind store_kind(int instance) {
    if (instance < 0 || instance >= kMostInstances) return StoreKind::kUnknown;
    ApiInstance& adapter = api_priv_data[instance];
    if (!adapter.InUse) return StoreKind::kUnknown;
    if (adapter.Flags & kNewStore) return StoreKind::kNewer;
    SDMDevice* port = GetDeviceList().find(base::Wwn(adapter.PortName));
    if (port && port->DeviceStateFlags & kReadsNewerStore) return StoreKind::kNewer;
    if (port && port->DeviceStateFlags & kReadsOlderStore) return StoreKind::kOlder;
    const StoreKind kind = adapter.Handle ? ask_driver(instance, adapter.Handle) : open_and_ask(instance);
    if (kind == StoreKind::kNewer) adapter.Flags |= kNewStore;
    if (port && kind != StoreKind::kUnknown)
        port->DeviceStateFlags |= kind == StoreKind::kNewer ? kReadsNewerStore : kReadsOlderStore;
    return kind;
}

std::optional<StoreKind> store_kind(const std::string& driver) {
    std::optional<StoreKind> kind;
    for (int instance = 0; instance < kMostInstances && api_priv_data[instance].InUse; ++instance) {
        if (base::field_text(api_priv_data[instance].DriverName) != driver) continue;
        kind = store_kind(instance);
        if (kind != StoreKind::kUnknown) break;
    }
    return kind;
}

int cvapi_hba_support_new_cfg_store(u32 handle, int) {
    int instance = 0;
    return cvapi_get_api_inst_by_handle(handle, &instance) == 0 && store_kind(instance) == StoreKind::kNewer;
}

int cvapi_drvr_support_new_cfg_store(const char* driver, int* found) {
    const auto kind = store_kind(driver);
    *found = kind.has_value();
    return kind == StoreKind::kNewer;
}
