#include "core/driver/features.h"

#include <algorithm>
#include <array>
#include <new>

#include "base/bytes.h"
#include "base/outside/sdm.h"
#include "core/driver/guard.h"
#include "core/driver/store_options.h"

namespace {
enum Option { kBind, kConfigRequired };
constexpr const char* kKeys[] = {"Bind=", "ConfigRequired="};

struct Feature {
    FEATURE_GET_ENTRY entry;
    Option option;
    i32 value;  // of the option, when the feature is on
};
constexpr Feature sup_features[] = {
    //       number           group  range default, now
    {{1, 88, kFeaturePersistentOnly, 2, 0, 1, 0, 0, 2, 0, "Persistent Only", {}}, kConfigRequired, 1},
    {{1, 88, kFeaturePersistentPlusNew, 2, 0, 1, 1, 1, 2, 0, "Persistent+New", {}}, kConfigRequired, 0},
    {{1, 88, kFeatureNewOnly, 2, 0, 2, 2, 2, 2, 0, "New Only", {}}, kConfigRequired, 2},
    {{1, 88, kFeatureBindByPortName, 1, 0, 1, 1, 1, 2, 0, "Bind by WWPN", {}}, kBind, 0},
    {{1, 88, kFeatureBindByPortId, 1, 0, 1, 0, 0, 2, 0, "Bind by PID", {}}, kBind, 1},
};
constexpr u32 kFeatures = std::size(sup_features);

const Feature* find_feature(u32 number) {
    auto found = std::find_if(std::begin(sup_features), std::end(sup_features),
                              [&](const Feature& row) { return row.entry.Feature == number; });
    return found == std::end(sup_features) ? nullptr : found;
}

// What a call does with an option of the driver's line.
struct IntFeatureEntry {
    std::optional<i32> value;  // that it has, or shall have
    bool remove = false;
};
using IntFeatures = std::array<IntFeatureEntry, std::size(kKeys)>;

// A driver without a line has all defaults. Nothing when the line cannot be read.
std::optional<IntFeatures> fea_load_int_features(const std::string& driver) {
    auto file = OptionsFile::open(driver);
    if (!file) return std::nullopt;
    IntFeatures options;
    for (std::size_t i = 0; i < options.size(); ++i) options[i].value = file->number(kKeys[i]);
    return options;
}

// Options without a value stay as they are, or become `others` where they stand.
u32 fea_write_int_features(const std::string& driver, const IntFeatures& options,
                           std::optional<i32> others = std::nullopt) {
    const ChangingDriverStore changing;
    auto file = OptionsFile::open(driver);
    if (!changing.lock || !file) return SDM_FILE_ERROR;
    for (std::size_t i = 0; i < options.size(); ++i) {
        const bool stands = file->has(kKeys[i]);
        const std::optional<i32> value = options[i].value || !stands ? options[i].value : others;
        if (!value || file->number(kKeys[i]) == value) continue;
        if (stands && options[i].remove)
            file->remove(kKeys[i]);
        else
            file->set(kKeys[i], std::to_string(*value));
    }
    bool saved = file->save();
    publish_driver_options();
    return saved ? SDM_OK : SDM_FILE_ERROR;
}

FEATURE_GET_ENTRY current_entry(const Feature& row, const IntFeatures& options) {
    FEATURE_GET_ENTRY entry = row.entry;
    entry.Attribute |= 0x60;
    const IntFeatureEntry& option = options[row.option];
    if (!option.value) return entry;
    entry.Attribute |= 0x10;
    if (row.entry.Feature == kFeaturePersistentOnly)
        entry.Current = static_cast<u32>(*option.value);
    else if (row.option == kConfigRequired || option.value == 0 || option.value == 1)
        entry.Current = option.value == row.value;
    return entry;
}

u32 choose(u32 number, u32 current, u32 operation, IntFeatures& options) {
    if (operation > 1) return SDM_INVALID_PARAMETER;
    const Feature* row = find_feature(number);
    if (!row) return SDM_INVALID_REQUEST;
    if (operation != 0 || current != 1) return SDM_OK;
    IntFeatureEntry& option = options[row->option];
    // By port name is how a driver binds without the option; it wins over a port id in the same list.
    option.remove |= number == kFeatureBindByPortName;
    option.value = option.remove ? 0 : row->value;
    return SDM_OK;
}
}  // namespace

std::optional<std::string> driver_of(u32 handle) {
    int instance = 0;
    if (cvapi_get_api_inst_by_handle(handle, &instance) != 0 || instance < 0 ||
        instance >= static_cast<int>(std::size(api_priv_data)) || !api_priv_data[instance].InUse)
        return std::nullopt;  // the library's table ends before it
    return base::field_text(api_priv_data[instance].DriverName);
}

u32 SDGetHbaFeature(u32 handle, u32 feature, FEATURE_GET_ENTRY* entry) {
    return driver_call([&]() -> u32 {
        auto driver = driver_of(handle);
        if (!entry || !driver) return SDM_INVALID_PARAMETER;
        const Feature* row = find_feature(feature);
        if (!row) return SDM_INVALID_REQUEST;
        const auto options = fea_load_int_features(*driver);
        if (!options) return SDM_FILE_ERROR;
        *entry = current_entry(*row, *options);
        return SDM_OK;
    });
}

u32 SDGetHbaSupportedFeatureList(u32 handle, FEATURE_GET_LIST* list) {
    return driver_call([&]() -> u32 {
        auto driver = driver_of(handle);
        if (!list || !driver) return SDM_INVALID_PARAMETER;
        bool fits = list->NoOfEntries >= kFeatures;
        list->NoOfEntries = kFeatures;
        if (!fits) return SDM_BUFFER_TOO_SMALL;
        const auto options = fea_load_int_features(*driver);
        if (!options) return SDM_FILE_ERROR;
        FEATURE_GET_ENTRY* entry = list->Entry;
        for (const Feature& row : sup_features) *entry++ = current_entry(row, *options);
        return SDM_OK;
    });
}

u32 SDSetHbaFeature(u32 handle, u32 feature, u32 current, u32 operation) {
    return driver_call([&]() -> u32 {
        auto driver = driver_of(handle);
        if (!driver) return SDM_INVALID_PARAMETER;
        IntFeatures options;
        const u32 status = choose(feature, current, operation, options);
        return status == SDM_OK ? fea_write_int_features(*driver, options) : status;
    });
}

u32 SDSetHbaFeatureList(u32 handle, const FEATURE_SET_LIST* list) {
    return driver_call([&]() -> u32 {
        auto driver = driver_of(handle);
        if (!list || !driver) return SDM_INVALID_PARAMETER;
        IntFeatures options;
        const FEATURE_SET_ENTRY* entry = list->Entry;
        for (u32 i = 0; i < list->NoOfEntries; ++i, ++entry)
            if (u32 status = choose(entry->Feature, entry->Current, entry->Operation, options);
                status != SDM_OK)
                return status;
        return fea_write_int_features(*driver, options, 0);
    });
}
