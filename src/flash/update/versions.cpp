#include "flash/update/versions.h"

#include "base/file.h"
#include "base/text.h"
#include "core/board/board.h"
#include "core/board/vpd.h"
#include "core/runtime/command.h"
#include "core/runtime/log.h"
#include "flash/lib/components.h"
#include "flash/multiboot/image.h"
#include "flash/update/request.h"
#include "port/regions/access.h"
#include "report/report.h"
#include "report/xml.h"

using base::format;

#define EXISTING_VERSION(component) offsetof(MultibootVersions, Existing##component##VersionMajor)

namespace {

// The number that some characters of a text begin with.
u8 number_at(const std::string& text, std::size_t first, std::size_t count) {
    return first < text.size() ? static_cast<u8>(std::atoi(text.substr(first, count).c_str())) : 0;
}

std::string keyword_text(const SDMDevice& port, const char* keyword) {
    std::string text;
    if (int status = retrieveSpecificVpdField(port, keyword, text))
        VTCXLogMessage(kDebug, "GetExistingCNAFlashImageVersions: Unable to read VPD field %s (%d)", keyword,
                       status);
    return text;
}

int read_vpd_versions(const SDMDevice& port, MultibootVersions& versions, ImageVersion& image) {
    constexpr std::pair<const char*, std::size_t> kBootVersions[] = {
        {"V1", EXISTING_VERSION(EFI)}, {"V4", EXISTING_VERSION(Bios)}, {"V5", EXISTING_VERSION(FCode)}};
    for (auto [keyword, field] : kBootVersions) {
        const std::string text = keyword_text(port, keyword);
        flash::file_version(versions, field, {number_at(text, 0, 2), number_at(text, 3, 2)});
    }
    std::vector<std::string> parts = base::split(keyword_text(port, "V3"), '.');
    parts.resize(3);
    flash::file_version(versions, EXISTING_VERSION(RiscFw),
                        {number_at(parts[0], 0, 3), number_at(parts[1], 0, 3), number_at(parts[2], 0, 3)});
    std::string digits;
    const int status = vpd_image_version(port, digits, {"VV", "RM", "V9"});
    image = {number_at(digits, 0, 2), number_at(digits, 2, 2), number_at(digits, 4, 2)};
    return status;
}

int read_file(const std::string& file, std::vector<u8>& content) {
    u32 size;
    if (measure_file(file, size) == kFileOpenFailed) return kFileOpenFailed;
    auto read = base::file::read(file);
    if (!read) return kFileReadFailed;
    content = std::move(*read);
    return content.empty() ? kOutOfMemory : kSuccess;
}

std::optional<ILT_Header_t> table_header(base::Bytes content) {
    if (content.size() < sizeof(ILT_Header_t) || !flash::has_layout_signature(content)) return std::nullopt;
    return base::load_record<ILT_Header_t>(content);
}

int RetrieveCRBInitVersionFromAdapter(const SDMDevice& port, std::string& text) {
    constexpr std::size_t kCrbInitSize = 0x4000;
    if (isVirtualPortHBA(port)) return kVportUnsupported;
    std::vector<u8> region;
    if (GetOptionROMRegionData(port, region, kRegionCrbInit) != kSuccess) return kHbaNotFound;
    flash::LogScope log(kEngineLogs);
    MultibootVersions found = {};
    const auto table = base::part(base::Bytes(region), 0, kCrbInitSize);
    if (!table || !flash::check_crbinit({{}, *table}, 0, found)) {
        VTCXLogMessage(kDebug, "GetCRBinitVersion: CRBinit Image validation failed!");
        return kImageHeaderInvalid;
    }
    text = format("%d.%02d.%02d", found.NewCRBinitVersionMajor, found.NewCRBinitVersionMinor,
                  found.NewCRBinitVersionSubMinor);
    VTCXLogMessage(kDebug, "GetCRBinitVersion: CRBinit Image version %s", text.c_str());
    return kSuccess;
}

// One version of an adapter, in both forms.
struct VersionPage {
    const char *element, *shown, *unread;
};
constexpr VersionPage kImagePage = {"\t\t<MBIVersion>%s</MBIVersion>", "HBA %u (%s): Flash Image Version=%s",
                                    "Unable to read multiboot version of HBA instance %u %s"};
constexpr VersionPage kCrbInitPage = {"\t\t<CRBInitVersion>%s</CRBInitVersion>",
                                      "HBA %u (%s): CRBInit Version=%s",
                                      "Unable to read CRBInit version of HBA instance %u %s"};

int show(const VersionPage& page, const SDMDevice& port, int status, const std::string& version) {
    XmlDocument document;
    if (command.xml()) {
        XmlPort element(&port);
        XmlElement info("Info");
        xml_line("\t\t<Model>%s</Model>", base::field_text(port.DeviceNodeProperty.Model).c_str());
        xml_line(page.element, version.c_str());
    }
    return report(status, format(status ? page.unread : page.shown, port.DeviceNumber,
                                 model_text(port).c_str(), version.c_str()));
}

}  // namespace

int GetExistingCNAFlashImageVersions(const SDMDevice& port, MultibootVersions& versions) {
    ImageVersion image = {};
    const int status = chip_of(port).flash.version_block ? getMBImageVersionInFirmwareFromAdapter(port, image)
                                                         : read_vpd_versions(port, versions, image);
    flash::file_version(versions, EXISTING_VERSION(Multiboot), {image[0], image[1], image[2]});
    return status;
}

int CompareCNAFlashImageVersion(const MultibootVersions& versions) {
    const base::Bytes record = base::bytes_of_record(versions);
    const auto offered = base::load_record<ImageVersion>(record, NEW_VERSION(Multiboot));
    const auto existing = base::load_record<ImageVersion>(record, EXISTING_VERSION(Multiboot));
    return offered < existing ? -1 : offered > existing;
}

int GetFlashImageVersionPreUpdateInfo(const SDMDevice& port, const std::string& file,
                                      MultibootVersions& versions) {
    constexpr int kCannotOpen = -1, kNoMultibootFile = -2;
    const int status = GetExistingCNAFlashImageVersions(port, versions);
    VTCXLogMessage(kDebug, "GetExistingAndNewFlashImageVersions: versions of the adapter read with status %d",
                   status);
    std::vector<u8> content;
    if (read_file(file, content) == kFileOpenFailed) return kCannotOpen;
    const auto header = table_header(content);
    if (!header) {
        VTCXLogMessage(kDebug, "GetILTImageBuildDate: ILT signature not match!");
        return kNoMultibootFile;
    }
    flash::LogScope log(kEngineLogs);
    flash::multiboot::GetILTImageBuildDate(*header, versions);
    flash::file_version(versions, NEW_VERSION(Multiboot), header->imageVersion);
    const bool same = CompareCNAFlashImageVersion(versions) == 0;
    VTCXLogMessage(kDebug, "GetFlashImageVersionPreUpdateInfo: Updating to %s version",
                   same ? "the same" : "a new");
    return same ? 0 : 1;
}

int getMBImageVersionInFromFile(const std::string& file, VersionPlace place,
                                std::optional<ImageVersion>& version) {
    constexpr std::size_t kBlock = 0xBFFC0;
    std::vector<u8> content;
    if (int status = read_file(file, content)) return status;
    version.reset();
    if (auto header = table_header(content); header && place == VersionPlace::TableOrBlock)
        version = std::to_array(header->imageVersion);
    else if (auto block = base::part(base::Bytes(content), kBlock, kVersionBlockSize))
        version = getMBImageVersionInFirmware(*block);
    if (version)
        VTCXLogMessage(kDebug, "getMBImageVersionInFirmwareFromFile:  MBI version (File) = %d.%02d.%02d",
                       (*version)[0], (*version)[1], (*version)[2]);
    return kSuccess;
}

int RetrieveFirmwareMBImageVersionFromFile(const std::string& file, std::string& text) {
    std::optional<ImageVersion> found;
    const int status = getMBImageVersionInFromFile(file, VersionPlace::TableOrBlock, found);
    const ImageVersion version = found.value_or(ImageVersion{});
    text = status ? "" : format("%02d.%02d.%02d", version[0], version[1], version[2]);
    return status;
}

int DisplayMBImageVersionFromFile(const std::string& file) {
    std::string text;
    const int status = RetrieveFirmwareMBImageVersionFromFile(file, text);
    XmlDocument document;
    if (command.xml()) {
        XmlElement info("Info");
        xml_line("\t\t<MBIFile>%s</MBIFile>", file.c_str());
        xml_line("\t\t<MBIVersion>%s</MBIVersion>", text.c_str());
    }
    return report(
        status, status ? "Unable to read multiboot version from image file " + file : "MBI version: " + text);
}

int DisplayMBImageVersionFromAdapter(SDMDevice& port) {
    std::string version;
    const int status = read_image_version(port, version);
    return show(kImagePage, port, status, version);
}

int DisplayCRBInitVersionFromAdapter(SDMDevice& port) {
    XmlDocument document;
    if (!chip_of(port).flash.crbinit) return kSuccess;
    std::string version;
    const int status = RetrieveCRBInitVersionFromAdapter(port, version);
    return show(kCrbInitPage, port, status, version);
}
