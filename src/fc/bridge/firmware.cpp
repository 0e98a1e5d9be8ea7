#include "fc/bridge/firmware.h"

#include <filesystem>

#include "base/file.h"
#include "base/maker.h"
#include "core/board/board.h"
#include "core/runtime/command.h"
#include "core/runtime/log.h"
#include "core/runtime/writing.h"
#include "fc/bridge/engine.h"
#include "port/bridge/access.h"
#include "port/info/port_text.h"
#include "port/walk/told.h"
#include "report/fields.h"

namespace {

constexpr u64 kLargestFirmware = 0x60000;

std::string dotted(const char* pattern, u32 version) {
    return base::format(pattern, version >> 16 & 0xFF, version >> 8 & 0xFF, version & 0xFF);
}

std::string running_version(const SDMDevice& port) {
    const VestraVersion version = GetVestraFWVersion(port);
    if (version.Status) return "N/A";
    if (!version.GoldenImage) return dotted("%d.%d.%d (Operational)", version.FwVersion);
    return dotted(command.xml() ? "%x.%x.%x (Golden)" : "%d.%d.%d (Golden)", version.FwVersion);
}

void PrintVestraGenInfo(const SDMDevice& port) {
    dkmoPrint(kRule);
    print_field("Host Name", host_name());
    print_model(port);
    print_field("Running Firmware Version", running_version(port));
}

std::string GetVestraFirmwareVersionFromImage(base::Bytes image) {
    constexpr u64 kVersionAt = 8;
    return dotted("%x.%x.%x", base::holds(image, kVersionAt, 4) ? base::load_le32(image, kVersionAt) : 0);
}

bool isVestraFirmwareImage(base::Bytes image) {
    constexpr std::size_t kFamilyAt = 82, kLastTagPlace = 128;
    VTCXLogMessage(kDebug, "isVestraFirmwareImage: bufSize=%d (%x)", static_cast<int>(image.size()),
                   static_cast<u32>(image.size()));
    const auto tag = base::find(image, "Firmware", 1);
    return base::find(image, BRIDGE_CHIP_FAMILY, kFamilyAt) == kFamilyAt && tag && *tag <= kLastTagPlace;
}

bool validateVestraFirmware(base::Bytes image, const SDMDevice& port) {
    constexpr u16 kEnginesChip = 0x9510;
    return port.DeviceChipProperty.DeviceID == kEnginesChip && isVestraFirmwareImage(image);
}

Told refused_file(int status, const std::string& file) {
    return {
        status,
        file + " is not an acceptable flash FW file, wrong size and wrong file for this specific adapter!"};
}

// Nothing when all is well.
std::optional<Told> read_image(const std::string& file, std::vector<u8>& image) {
    std::error_code error;
    if (!std::filesystem::exists(file, error))
        return Told{kFileUnreadable, "Unable to open file '" + file + "'!"};
    if (std::filesystem::file_size(file, error) > kLargestFirmware && !error)
        return refused_file(kFileSizeIncorrect, file);
    auto content = error ? std::nullopt : base::file::read(file, kLargestFirmware);
    if (!content) return Told{kFileUnreadable, "Selected file (" + file + ") appears to be corrupted!"};
    if (content->empty()) return Told{kOutOfMemory, "Unable to allocate memory for read buffer!"};
    image = std::move(*content);
    return {};
}

int load_image(const SDMDevice& port, base::Bytes image) {
    if (const int status = UpdateVestraFirmware(port, image).Status)
        return report_about_engine(status, "Failed to update firmware on", port);
    const std::string done = "Firmware update completed successfully " + instance_and_model(port);
    command.xml() ? xml_status({0, done}) : dkmoPrint(done);
    return kSuccess;
}

}  // namespace

void XML_EmitVestraGenInfo(const SDMDevice& port) {
    XmlElement engine("Vestra");
    xml_line("\t\t<GeneralInfo HostName=\"%s\"", host_name().c_str());
    xml_line("\t\tModel=\"%s\"", model_text(port).c_str());
    xml_line("\t\tDescription=\"%s\"", port.Description.c_str());
    xml_line("\t\tFirmwareVersion=\"%s\" />", running_version(port).c_str());
}

int DisplayVestraGeneralInfo(SDMDevice& port) {
    if (!isFCOeHBA(port)) return report_no_engine(port);
    if (command.xml()) {
        XmlDocument document;
        XmlPort element(nullptr);
        XML_EmitVestraGenInfo(port);
    } else {
        PrintVestraGenInfo(port);
        dkmoPrint(kRule);
    }
    return kSuccess;
}

int VestraFirmwareUpdate(SDMDevice& port, const std::string& file) {
    std::vector<u8> image;
    const auto obstacle = read_image(file, image);  // others may write while a slow file is read
    WritingAdapter until_the_document_is_whole;
    XmlDocument document;
    XmlPort element(&port);
    if (obstacle) return report(*obstacle);

    if (!command.xml())
        dkmoPrint("Updating to firmware version " + GetVestraFirmwareVersionFromImage(image) +
                  ", please wait...");
    if (!validateVestraFirmware(image, port)) return report(refused_file(kFirmwareFileMismatch, file));
    return load_image(port, image);
}

int ResetVestraChip(SDMDevice& port) {
    WritingAdapter not_while_another_process_loads_firmware;
    if (const int status = ResetVestraASIC(port).Status)
        return report(status, "Unable to reset FCoE engine " + instance_and_model(port) + "!");
    return report(kSuccess, "Vestra reset completed successfully " + instance_and_model(port));
}
