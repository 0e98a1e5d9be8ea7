#include "flash/regions/areas/xtb.h"

#include "base/checksum.h"
#include "base/text.h"
#include "core/model/board_ports.h"
#include "core/runtime/command.h"
#include "core/runtime/console.h"
#include "core/runtime/log.h"
#include "core/runtime/paths.h"
#include "core/runtime/writing.h"
#include "flash/regions/areas/builders.h"
#include "port/regions/factory_forms.h"
#include "report/report.h"
#include "report/xml.h"

namespace {

constexpr u32 kVersionPlace = 4;
constexpr auto has_xtb = of_family<kFactoryTamber>;

constexpr Message kMessages[] = {
    {kFileSignatureInvalid, "Incorrect XTB board config file for HBA instance %u - %s!"},
};

constexpr RegionLoad kLoad = {
    .serves = has_xtb,
    .region = kRegionXtbBoardConfig,
    .image_size = kXtbImageSize,
    .build = for_port<updateXTBBoardConfigBuffer>,
    .messages = kMessages,
    .progress = "Updating XTB Board Config of HBA instance %d - %s...",
    .name = "XTB Board Config",
    .write_failed = kXtbConfigHbaMissing,
    .success = kRebootPlease,
};

int read_version(base::Bytes image, XTBVersion& version) {
    const auto summed = base::part(image, 0, kXtbImageSize);
    if (!summed || base::load_le32(image, 0) != kXtbSignature || base::sum32(*summed) != 0)
        return kImageHeaderInvalid;
    base::store_be32(version, 0, base::load_le32(image, kVersionPlace));
    return kSuccess;
}

std::string closing_line(int status, const SDMDevice& port, const DataFile& file) {
    if (status == kXtbConfigOlder)
        return about(port,
                     "Update not needed. The XTB board config version of HBA %d (%s) is newer than the "
                     "version of this file.");
    if (status == kXtbConfigSame)
        return about(port,
                     "Update not needed. The XTB board config version of HBA %d (%s) is the same as "
                     "version of this file.");
    return base::format("Unable to continue. File validation failed (%s)!", file.path().c_str());
}

enum XTBComparison : u32 { kXtbFileOlder = 32768, kXtbSameVersion, kXtbFileNewer };  // as the log has them

// Any file is newer than a damaged configuration, for it brings a whole one; so is a bad file, for the load
// tells what is wrong with it.
XTBComparison CompareXTBBoardConfigVersion(const SDMDevice& port, base::Bytes present, const DataFile& file) {
    XTBVersionPair pair;
    XTBComparison order = kXtbFileNewer;
    if (read_version(present, pair.adapter) == kSuccess &&
        ReadXTBBoardConfigBufferFromFile(port, file, pair) == kSuccess && pair.file <= pair.adapter)
        order = pair.file == pair.adapter ? kXtbSameVersion : kXtbFileOlder;
    VTCXLogMessage(kDebug, "CompareXTBBoardConfigVersion: return 0x%x", order);
    return order;
}

Told load_if_newer(const SDMDevice& port, const DataFile& file, bool force) {
    if (isVirtualPortHBA(port) || !has_xtb(port)) return {kHbaNotFound};
    const UpdatePort role = CheckAdapterFlashUpdateStatus(&port, false);
    if (role != UpdatePort::Yes && role != UpdatePort::SecondPair) {
        VTCXLogMessage(kDebug,
                       "UpdateAdapterXTBBoardConfigFromFile: HBA instance %u is updated by another port",
                       port.DeviceNumber);
        return {kXtbConfigPortRefused};
    }
    if (auto obstacle = refuse_file(file)) return *obstacle;
    if (force) return UpdateXTBBrdCfgFromDatFile(port, file);
    std::vector<u8> present;
    if (auto obstacle = read_region(port, kRegionXtbBoardConfig, 0, present)) return *obstacle;
    if (auto order = CompareXTBBoardConfigVersion(port, present, file); order != kXtbFileNewer) {
        const int status = order == kXtbSameVersion ? kXtbConfigSame : kXtbConfigOlder;
        return {status, closing_line(status, port, file)};
    }
    // A document has room for one message, and that of the load says more.
    const Told loaded = UpdateXTBBrdCfgFromDatFile(port, file);
    if (loaded.status() == kSuccess || command.xml()) return loaded;
    tell(loaded);
    return {loaded.outcome, closing_line(loaded.status(), port, file)};
}

// An adapter that has a newer configuration or gets no file leaves the work undone.
int load_all(bool named, bool force, const std::function<const DataFile*(const SDMDevice&)>& file_for) {
    if (GetMyDeviceList().empty()) return report(kXtbConfigPortRefused, kNoAdaptersText);
    const auto is_meant = [&](const SDMDevice& port) {
        return named && has_xtb(port) && holds_board_flash(port);
    };
    for (const auto& port : GetMyDeviceList())
        if (is_meant(*port)) file_for(*port);  // is read before an adapter has the turn to be written

    const PortBlocks document;
    std::optional<int> refused;  // a bad file ends the work
    const Tally tally = change_all_flash([&](SDMDevice& port) -> Outcome {
        if (refused || !is_meant(port)) return passed_over();
        const DataFile* file = file_for(port);
        if (!file) return kXtbConfigHbaMissing;
        if (auto obstacle = refuse_file(*file)) return refused.emplace(document.add(&port, *obstacle).status);
        const Told told = load_if_newer(port, *file, force);
        document.add(&port, told);
        return told.status() == kSuccess || told.status() == kXtbConfigSame ? kSuccess : kXtbConfigHbaMissing;
    });
    return refused.value_or(tally.result());
}

const DataFile* FindMatchingPayloadFile(const std::string& directory, BoardIds ids) {
    const DataFile& file = installed_template(
        base::format("%s/x%04Xx%04X", installed_folder(directory).c_str(), ids.vendor, ids.device));
    if (file.status() != kFileOpenFailed) return &file;
    VTCXLogMessage(kDebug, "FindMatchingPayloadFile: No file %s", file.path().c_str());
    return nullptr;
}

}  // namespace

int getXTBBrdCfgVersionFromAdapter(const SDMDevice& port, XTBVersionPair& pair) {
    if (isVirtualPortHBA(port)) return kVportUnsupported;
    std::vector<u8> image;
    if (!has_xtb(port) || read_region(port, kRegionXtbBoardConfig, 0, image)) return kHbaNotFound;
    return read_version(image, pair.adapter);
}

int ReadXTBBoardConfigBufferFromFile(const SDMDevice& port, const DataFile& file, XTBVersionPair& pair) {
    if (!has_xtb(port)) return report_unsupported_feature(port);
    if (auto obstacle = refuse_file(file)) return command.xml() ? obstacle->status() : report(*obstacle);
    std::vector<u8> image(kXtbImageSize);
    if (int status = updateXTBBoardConfigBuffer(port, file, image)) return status;
    return read_version(image, pair.file);
}

int RetrieveXTBBrdCfgVersionFromAdapter(const SDMDevice& port, std::string& text) {
    XTBVersionPair pair;
    const int status = getXTBBrdCfgVersionFromAdapter(port, pair);
    const auto [a, b, c, d] = pair.adapter;
    text = status == kSuccess ? base::format("%d.%d.%d.%d", a, b, c, d) : "";
    return status;
}

int DisplayXTBBrdCfgVersionFromAdapter(const SDMDevice& port) {
    if (!has_xtb(port)) return kSuccess;
    std::string version;
    if (int status = RetrieveXTBBrdCfgVersionFromAdapter(port, version))
        return report(status, about(port, "Unable to read XTB board cfg version of HBA instance %d %s"));
    const std::string line = about(port, "HBA %d (%s): XTB board cfg version=") + version;
    command.xml() ? xml_status({0, line}) : dkmoPrint(line);
    return kSuccess;
}

Told UpdateXTBBrdCfgFromDatFile(const SDMDevice& port, const DataFile& file) {
    return load_region(kLoad, port, file);
}

int UpdateAdapterXTBBoardConfigFromFile(const SDMDevice& port, const DataFile& file, bool force) {
    const WritingAdapter writing;
    return tell(load_if_newer(port, file, force));
}

int UpdateXTBBoardConfigFromFileCmdLineToAllHBAs(const DataFile& file, bool force) {
    return load_all(true, force, [&](const SDMDevice&) { return &file; });
}

int UpdateXTBBoardConfigFromFileToAllHBAs(const std::string& directory, FactoryFamily family, bool force) {
    return load_all(family == kFactoryTamber, force, [&](const SDMDevice& port) {
        return FindMatchingPayloadFile(directory, board_ids(port));
    });
}
