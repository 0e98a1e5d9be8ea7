#include "flash/regions/tables/versions.h"

#include "base/text.h"
#include "core/runtime/console.h"
#include "core/runtime/per_command.h"
#include "flash/regions/tables/builders.h"
#include "port/regions/load.h"

namespace {

PerCommand<std::optional<FwPreloadVersionRecord>> g_pFwPreloadVersion;
PerCommand<std::optional<SerdesVersionRecord>> g_pSerdesVersion;

template <typename Record>
Record& made(std::optional<Record>& record) {
    return record ? *record : record.emplace();
}

TableVersion version_at(base::Bytes image, u16 major) {
    return {base::load_u8(image, major), base::load_u8(image, major - 1), base::load_u8(image, major - 2)};
}

using Retriever = int (*)(const SDMDevice&, base::Bytes, Side);

int read_from_adapter(const SDMDevice& port, u32 region, Retriever retrieve) {
    if (!chip_of(port).regions.reads_tables) return kHbaFeatureUnsupported;
    std::vector<u8> image;
    if (auto obstacle = read_region(port, region, 0, image)) return obstacle->status();
    return retrieve(port, image, Side::Adapter);
}

int sign_of(std::strong_ordering order) { return order < 0 ? -1 : order > 0; }

void print_version(const char* heading, const SDMDevice* port, const std::optional<std::string>& version) {
    dkmoPrint(heading);
    if (port && !chip_of(*port).regions.reads_tables)
        dkmoPrint("\tCurrent Version: N/A\n");
    else
        dkmoPrint(version ? "\tCurrent Version: v" + *version + "\n" : "N/A\n");
}

}  // namespace

const FwPreloadVersionRecord* GetFwPreloadVersion() {
    return *g_pFwPreloadVersion ? &**g_pFwPreloadVersion : nullptr;
}
const SerdesVersionRecord* GetSerdesVersion() { return *g_pSerdesVersion ? &**g_pSerdesVersion : nullptr; }
void FreeFwPreloadVersion() { g_pFwPreloadVersion->reset(); }
void FreeSerdesVersion() { g_pSerdesVersion->reset(); }
u32 GetFwPreloadSignatureFromFile() { return GetFwPreloadVersion() ? GetFwPreloadVersion()->signature : 0; }

int RetrieveFwPreloadVersion(const SDMDevice& port, base::Bytes image, Side side) {
    FwPreloadVersionRecord& record = made(*g_pFwPreloadVersion);
    const PreloadForm* form = chip_of(port).regions.preload;
    if (!form) return kSuccess;
    if (!base::holds(image, std::max(form->major, form->ids), sizeof(u32))) return kFlashRegionReadFailed;
    (side == Side::Adapter ? record.adapter : record.file) = version_at(image, form->major);
    if (side == Side::Adapter && form->ids) {
        record.ssvid = base::load_le16(image, form->ids);
        record.ssdid = base::load_le16(image, form->ids + sizeof(u16));
    }
    return kSuccess;
}

int RetrieveSerdesVersion(const SDMDevice& port, base::Bytes image, Side side) {
    SerdesVersionRecord& record = made(*g_pSerdesVersion);
    const SerdesForm* form = chip_of(port).regions.serdes;
    if (!form) return kHbaNotSupported;
    if (!base::holds(image, form->entries, sizeof(u16))) return kFlashRegionReadFailed;
    TableVersion version = version_at(image, form->major);
    if (!form->is_part()) version.third = version.minor;
    (side == Side::Adapter ? record.adapter : record.file) = version;
    (side == Side::Adapter ? record.adapter_signature : record.file_signature) = base::load_le32(image, 0);
    record.entries = base::load_le16(image, form->entries);
    return kSuccess;
}

int GetFwPreloadVersionFromAdapter(const SDMDevice& port) {
    return read_from_adapter(port, kRegionPreloadTable, RetrieveFwPreloadVersion);
}

int GetSerdesVersionFromAdapter(const SDMDevice& port) {
    return read_from_adapter(port, serdes_form(chip_of(port).regions).region, RetrieveSerdesVersion);
}

int GetFwPreloadVersionFromFile(const SDMDevice& port, const DataFile& file) {
    if (file.status() == kFileOpenFailed) return kFileOpenFailed;
    const PreloadForm* form = chip_of(port).regions.preload;
    if (!form) return kHbaFeatureUnsupported;
    std::vector<u8> image(form->region_size);
    if (int status = ValidateFirmwareDataFile(port, kRegionPreloadTable, file, image)) return status;
    made(*g_pFwPreloadVersion).signature = base::load_le32(image, 0);
    return RetrieveFwPreloadVersion(port, image, Side::File);
}

int GetSerdesVersionFromFile(const SDMDevice& port, const DataFile& file) {
    if (file.status() == kFileOpenFailed) return kFileOpenFailed;
    if (!chip_of(port).regions.reads_tables) return kHbaFeatureUnsupported;
    const SerdesForm& form = serdes_form(chip_of(port).regions);
    std::vector<u8> image(form.region_size);
    if (int status = ValidateFirmwareDataFile(port, form.region, file, image)) return status;
    return RetrieveSerdesVersion(port, image, Side::File);
}

int CompareFwPreloadVersion() {
    const FwPreloadVersionRecord* record = GetFwPreloadVersion();
    return record ? sign_of(record->file <=> record->adapter) : 0;
}

int CompareSerdesTableVersion() {
    const SerdesVersionRecord* record = GetSerdesVersion();
    const auto counted = [](const TableVersion& version) { return std::pair(version.major, version.minor); };
    return record ? sign_of(counted(record->file) <=> counted(record->adapter)) : 0;
}

std::string version_text(const TableVersion& version) {
    return base::format("%d.%d.%d", version.major, version.minor, version.third);
}

std::string serdes_version_text(const SDMDevice& port, const TableVersion& version) {
    const SerdesForm* form = chip_of(port).regions.serdes;
    return form && !form->is_part() ? base::format("%d.%d", version.major, version.minor)
                                    : version_text(version);
}

void print_preload(const char* heading, const SDMDevice* port, TableVersion FwPreloadVersionRecord::*side) {
    const FwPreloadVersionRecord* record = GetFwPreloadVersion();
    print_version(heading, port, record ? std::optional(version_text(record->*side)) : std::nullopt);
}

void print_serdes(const char* heading, const SDMDevice* port, TableVersion SerdesVersionRecord::*side) {
    const SerdesVersionRecord* record = GetSerdesVersion();
    print_version(heading, port,
                  record && port ? std::optional(serdes_version_text(*port, record->*side)) : std::nullopt);
}

void PrintFwPreloadVersionFromAdapter(const SDMDevice& port) {
    print_preload("\n    Adapter Firmware Preload Table: ", &port, &FwPreloadVersionRecord::adapter);
}
void PrintSerdesPreloadVersionFromAdapter(const SDMDevice& port) {
    print_serdes("\n    Adapter Firmware Serdes Table: ", &port, &SerdesVersionRecord::adapter);
}

int DisplayAdapterFwPreloadTablesVersion(const SDMDevice& port) {
    if (int status = GetFwPreloadVersionFromAdapter(port)) {
        announce(port, "Unable to retrieve preload table version of HBA instance %d (%s)");
        return status;
    }
    const std::string line = "Current firmware preload table version of HBA instance %d (%s) is  v" +
                             version_text(GetFwPreloadVersion()->adapter);
    announce(port, line.c_str());
    FreeFwPreloadVersion();
    return kSuccess;
}

int DisplayAdapterSerdesTablesVersion(const SDMDevice& port) {
    if (int status = GetSerdesVersionFromAdapter(port)) return status;
    const std::string line = "Current serdes table version of HBA instance %d (%s) is  v" +
                             serdes_version_text(port, GetSerdesVersion()->adapter);
    announce(port, line.c_str());
    FreeSerdesVersion();
    return kSuccess;
}
