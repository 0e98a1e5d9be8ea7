#include "cna/mpi_table.h"

#include "base/mpi_config.h"
#include "base/text.h"
#include "core/board/board.h"
#include "core/model/board_ports.h"
#include "core/runtime/command.h"
#include "core/runtime/console.h"
#include "core/runtime/paths.h"
#include "core/runtime/per_command.h"
#include "flash_update.h"
#include "port/regions/factory_forms.h"
#include "port/templates/overlay.h"
#include "port/templates/writer.h"

namespace {

constexpr u32 kTableSize = 4352, kLargestRegion = 0x10000, kSignature = 0x5555AAAA;

PerCommand<std::optional<MpiCfgVersion>> g_pMpiCfgVersion;

bool has_mpi_table(const SDMDevice& port) { return chip_of(port).converged.family == Family::Kallor; }

MpiCfg_Header_t header_of(base::Bytes image) { return base::load_record<MpiCfg_Header_t>(image); }

bool has_right_sum(base::Bytes image) {
    return cvfuVerifyMpiCfgParamsHeaderChkSum(header_of(image), image.data(), kTableSize);
}

void keep_version(base::Bytes image, MpiCfgVersion::Numbers MpiCfgVersion::*side) {
    if (!*g_pMpiCfgVersion) g_pMpiCfgVersion->emplace();
    const MpiCfg_Header_t header = header_of(image);
    (**g_pMpiCfgVersion).*side = {header.revision[2], header.revision[1], header.revision[0]};
}

// An id of 0 fits every board, and becomes the board's own.
bool take_id(base::MutableBytes image, u64 place, u16 own) {
    const u16 given = base::load_le16(image, place);
    base::store_le16(image, place, own);
    return given == 0 || given == own;
}

constexpr Message kMessages[] = {
    {kFileSignatureInvalid, "Incorrect MPI config file for HBA instance %u - %s!"},
};

Told save_table(const SDMDevice& port, const std::string& file) {
    if (auto obstacle = refuse_port(kMpiTableLoad, port)) return *obstacle;
    std::vector<u8> image;
    if (auto obstacle = read_mpi_table(port, image)) return *obstacle;
    if (!base::mpi::is_sound(image)) return damaged_mpi_table(port);
    const DataFile& layout = installed_template(installed_folder("nvramdefs") + "/mpicfg91.dat");
    if (layout.status() != kSuccess) return told_about_file(kTemplateFileMissing, port, file);

    print_unless_xml(about(port, "Saving current MPI config table of HBA instance %d - %s to ") + file +
                     "...");
    const int status = WriteMpiBufferToFile(image, layout, file);
    return {status, base::format(status ? "Unable to save MPI config settings of HBA instance %u to %s!"
                                        : "MPI config table of HBA instance %u has been saved to file %s.",
                                 port.DeviceNumber, file.c_str())};
}

}  // namespace

constexpr RegionLoad kMpiTableLoad = {
    .serves = has_mpi_table,
    .region = kRegionMpiConfig,
    .image_size = kTableSize,
    .build = build_mpi_table,
    .messages = kMessages,
    .progress = "Updating MPI config table of HBA instance %d - %s...",
    .no_reset = true,  // the links stay up until the host restarts
    .name = "MPI Config Table",
    .write_failed = kMbiMpiConfigFailed,
    .success = kRebootPlease,
};

int build_mpi_table(const SDMDevice& port, const DataFile& file, base::MutableBytes image) {
    if (int status = updateBufferFromHex32File(file, image, sizeof(MpiCfg_Header_t))) return status;
    cvfuPrintMpiCfgParamsHeaderInfo(header_of(image));
    if (header_of(image).cookie != kSignature) return kFileSignatureInvalid;
    if (int status = updateBufferFromHex32File(file, image, kTableSize)) return status;  // not a cut one
    const bool sums_up = has_right_sum(image);
    const BoardIds own = board_ids(port);
    if (!take_id(image, offsetof(MpiCfg_Header_t, vendor_id), own.vendor) ||
        !take_id(image, offsetof(MpiCfg_Header_t, device_id), own.device))
        return kSubsystemIdMismatch;
    if (!sums_up) return kChecksumIncorrect;
    // With wrong sizes in the ports' sections, sums that are right for those would not hold for the header.
    return base::mpi::updateMPICheckSums(image) && has_right_sum(image) ? kSuccess : kFileDataInvalid;
}

Obstacle read_mpi_table(const SDMDevice& port, std::vector<u8>& image) {
    if (auto obstacle = read_region(port, kRegionMpiConfig, kTableSize, image)) return obstacle;
    return header_of(image).cookie == kSignature ? Obstacle() : damaged_mpi_table(port);
}

Told damaged_mpi_table(const SDMDevice& port) {
    return {kFlashRegionInvalid, damaged_region(port, kRegionMpiConfig).text};
}

const MpiCfgVersion* GetMpiCfgVersion() { return *g_pMpiCfgVersion ? &**g_pMpiCfgVersion : nullptr; }
void FreeMpiCfgVersion() { g_pMpiCfgVersion->reset(); }

int GetMpiCfgVersionFromAdapter(const SDMDevice& port) {
    if (!has_mpi_table(port)) return kHbaFeatureUnsupported;
    std::vector<u8> image;
    if (auto obstacle = read_mpi_table(port, image)) return obstacle->status();
    keep_version(image, &MpiCfgVersion::adapter);
    return kSuccess;
}

int GetMpiCfgVersionFromFile(const SDMDevice& port, const DataFile& file) {
    if (file.status() == kFileOpenFailed || file.status() == kFileReadFailed) return kFileOpenFailed;
    if (!has_mpi_table(port)) return kHbaFeatureUnsupported;
    std::vector<u8> image(kLargestRegion);
    if (updateBufferFromHex32File(file, image, sizeof(MpiCfg_Header_t))) return kMpiFileVersionMissing;
    if (int status = build_mpi_table(port, file, image)) return status;
    keep_version(image, &MpiCfgVersion::file);
    return kSuccess;
}

int CompareMpiCfgVersion() {
    const MpiCfgVersion* record = GetMpiCfgVersion();
    return record ? version_text(record->file).compare(version_text(record->adapter)) : 0;
}

std::string version_text(const MpiCfgVersion::Numbers& version) {
    return base::format("%d.%d.%d", version[0], version[1], version[2]);
}

void PrintMpiCfgVersionFromAdapter(const SDMDevice& port) {
    const MpiCfgVersion* record = has_mpi_table(port) ? GetMpiCfgVersion() : nullptr;
    dkmoPrint("\n    MPI Config Table (CNA ): ");
    dkmoPrint("\t    Current Version: " + (record ? "v" + version_text(record->adapter) : "N/A") + "\n");
}

int UpdateAdapterMpiCfgFromDatFile(const SDMDevice& port, const DataFile& file) {
    return load_and_tell(kMpiTableLoad, port, file);
}

int UpdateAllAdaptersWithMpiCfgFile(const DataFile& file) {
    const auto is_meant = [](const SDMDevice& port) {
        return !refuse_port(kMpiTableLoad, port) && holds_board_flash(port);
    };
    if (std::ranges::none_of(GetMyDeviceList(), [&](const auto& port) { return is_meant(*port); }))
        return report_no_adapters();
    if (auto obstacle = refuse_file(file)) return report(*obstacle);
    const auto load = [&](const SDMDevice& port) -> std::optional<Told> {
        if (!is_meant(port)) return std::nullopt;
        Told told = load_region(kMpiTableLoad, port, file);
        if (is_misfit(told.status())) told.outcome = for_other_hardware(told.status());
        return told;
    };
    return tell_each_port(load, change_all_flash).result();
}

int SaveAdapterMpiCfgToDatFile(const SDMDevice& port, const std::string& file) {
    return report(save_table(port, file));
}
