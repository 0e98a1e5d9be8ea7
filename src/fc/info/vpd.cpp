/*
 * Reads the vital product data of a board, checks the image and shows its fields as text lines or
 * as attributes of one XML element. read_sound_vpd fetches and checks the image, walk_lines
 * matches its items with kLines, and the text and XML printers differ in what they let it hide. A
 * chip whose vpd_size is 0 has no data and is not read. The reports for all ports repeat the
 * single-port path, each with its own rule for the ports to skip.
 */
#include "fc/info/vpd.h"

#include <algorithm>
#include <set>
#include <utility>

#include "base/cli_status.h"
#include "base/host.h"
#include "base/text.h"
#include "core/board/board.h"
#include "core/board/vpd.h"
#include "core/model/ports.h"
#include "core/runtime/command.h"
#include "core/runtime/log.h"
#include "core/runtime/prompt.h"
#include "port/info/port_text.h"
#include "report/fields.h"
#include "report/report.h"

namespace {

// Left out where the flash image has one version as a whole.
enum class PartOnly { No, InText, Everywhere };

// One row for a keyword that the reports can show. Rows are found by keyword, so the output
// follows the order of the items in the image, not that of the table.
struct VpdLine {
    std::string_view keyword;  // empty: the text that identifies the board
    const char* label;
    const char* attribute;  // with its indentation, which always was uneven
    // Tells which outputs lose the line when the versions are hidden. The order of the enum's
    // values matters, because walk_lines compares them.
    PartOnly part_only = PartOnly::No;
    bool trimmed = false;  // in text
};

constexpr VpdLine kLines[] = {
    {"", "Product Identifier", "\t\t<VPD ProductIdentifier"},
    {"PN", "Part Number", "\t\tPartNumber"},
    {"EC", "Engineering Date Code", "EnginerringDateCode"},
    {"SN", "Serial Number", "SerialNumber"},
    {"V0", "Misc. Information", "MiscInformation"},
    {"V2", "Manufacturing Date Code", "ManufacturingDateCode", PartOnly::InText},
    {"MN", "Manufacturing Id", "ManufacturingId"},
    {"V1", "EFI Driver Version", "EFIDriverVersion", PartOnly::Everywhere, true},
    {"V3", "Firmware Version", "FirmwareVersion", PartOnly::Everywhere, true},
    {"V4", "BIOS Version", "BIOSVersion", PartOnly::Everywhere, true},
    {"V5", "FCode Version", "FCodeVersion", PartOnly::Everywhere, true},
    {"VV", "Flash Image Version (Vorn)", "FlashImageVersion"},
    {"RM", "Flash Image Version", "FlashImageVersion", PartOnly::No, true},
    {"V9", "Flash Image Version", "FlashImageVersion", PartOnly::No, true},
    {"FC", "FC Code", "FcCode"},
    {"FN", "Fru Number", "FRUNumber"},
};

// Calls `show(line, text)` for each item that the port's report has a line for.
template <typename Show>
void walk_lines(bool one_version, base::Bytes image, PartOnly hidden_from, Show show) {
    base::VpdWalk walk(image);
    while (auto item = walk.next()) {
        auto line = std::ranges::find(kLines, item->name, &VpdLine::keyword);
        if (line == std::end(kLines)) continue;
        // hidden_from is the lowest value that is left out. V2 has InText: the text report passes
        // InText and drops the line, while XML passes Everywhere and keeps it.
        if (one_version && line->part_only >= hidden_from) continue;
        show(*line, base::text_at(item->data, 0, item->data.size()));
    }
}

void DisplayVdpInfo(const SDMDevice& port, base::Bytes image) {
    for (const std::string& line : vpd_lines(image, chip_of(port).image_version)) dkmoPrint(line);
}

void PrintVdpXML(const SDMDevice& port, base::Bytes image) {
    std::set<std::string_view> written;  // an element has no two attributes of one name
    walk_lines(chip_of(port).image_version, image, PartOnly::Everywhere,
               [&](const VpdLine& line, const std::string& text) {
                   // VV, RM and V9 share the attribute FlashImageVersion, so the one that comes
                   // first in the image wins. The attribute name becomes part of the format and
                   // must not contain a percent sign; the text from the board is passed as an
                   // argument.
                   if (written.insert(line.attribute).second)
                       xml_line((std::string(line.attribute) + "=\"%s\"").c_str(), text.c_str());
               });
    // Closes the tag that the identifier's attribute text opened. For an XML command is_sound
    // accepts only an image whose first item is the identifier, so the tag is open before other
    // attributes follow.
    xml_line("/>");
}

// The second schema knows identifiers of 44 characters only.
bool is_sound(base::Bytes image) {
    // Text output needs both tags intact but, unlike XML, does not ask here for an identifier as
    // the first item.
    if (!command.xml()) return verifyVpdStartTag(image) == 0 && verifyVpdEndTag(image) == 0;
    auto first = base::VpdWalk(image).next();
    bool identified = first && first->name.empty();
    if (!identified) {
        VTCXLogMessage(kDebug, "RetrieveSpecificVPDField: No start tag found (error=%d)", kVpdCorrupted);
        return false;
    }
    // Here the length of the identifier decides alone, without a look at the end tag.
    if (command.bXmlOutPut2) return first->data.size() == 44;
    int failed = verifyVpdEndTag(image);
    if (failed) VTCXLogMessage(kDebug, "RetrieveSpecificVPDField: No end tag found (error=%d)", failed);
    return !failed;
}

// A sound image, or why there is none.
struct Reading {
    std::vector<u8> image;
    // Not 0 when the read or the check failed; problem then holds the message, and the image is
    // not to be shown.
    int status = 0;
    std::string problem;
};

Reading read_sound_vpd(const SDMDevice& port) {
    Reading reading;
    if (u32 status = read_vpd(port, reading.image); status != SDM_OK) {
        reading.status = command.xml() ? kVpdReadFailed : kVpdKeywordNotFound;
        reading.problem = base::format("Unable to read VPD of this HBA (Instance %u). Error=(x%x) (%s)!",
                                       port.DeviceNumber, status, SDGetErrorString(status));
    } else if (!is_sound(reading.image)) {
        reading.status = kVpdCorrupted;
        reading.problem =
            base::format("VPD data of this HBA appears to be corrupted (Instance %u)!", port.DeviceNumber);
    }
    return reading;
}

Reading vpd_element(const SDMDevice& port) {
    const XmlElement element("VPD");
    // For a chip without data this stays as it is, with status 0, so the empty element counts as a
    // success.
    Reading reading;
    if (!chip_of(port).vpd_size)
        xml_line("\t\t<VPD ProductIdentifier=\"\"/>");
    else if (reading = read_sound_vpd(port); !reading.status)
        PrintVdpXML(port, reading.image);
    return reading;
}

int vpd_document(const SDMDevice& port) {
    const XmlDocument document;
    const XmlPort element(&port);
    const Reading reading = vpd_element(port);
    return reading.status ? report(reading.status, reading.problem) : 0;
}

// Old chips are left out, and so are the boards of the entry line.
int XML_EmitAllHBAsVPDData() {
    const XmlDocument document;
    int status = 0;
    for (const auto& port : GetMyDeviceList()) {
        if (!chip_of(*port).vpd_size || isDaskenAdapter(*port)) continue;
        const XmlPort element(port.get());
        status = XML_EmitHbaVPDInfo(*port);
    }
    return status ? report(status, "Unable to get VPD data for all HBAs!") : 0;
}

}  // namespace

std::vector<std::string> vpd_lines(base::Bytes image, bool hideVersions) {
    std::vector<std::string> lines;
    walk_lines(hideVersions, image, PartOnly::InText, [&](const VpdLine& line, std::string text) {
        if (line.keyword == "VV") {  // its digits alone, and a line end where there is room for it
            // Measured before the other characters go, since the result may not grow beyond it:
            // "VER 12" becomes "12" with a line end, but "12" fills its room and gets none.
            std::size_t room = text.size();
            std::erase_if(text, [](char letter) { return letter < '0' || letter > '9'; });
            text = (text + '\n').substr(0, room);
        }
        if (line.trimmed) text = std::string(base::trim(text));
        // Label and colon take 33 characters, so at most 222 characters of the text survive the
        // cut at 255.
        lines.push_back(base::format("%-31s: %s", line.label, text.c_str()).substr(0, 255));
    });
    return lines;
}

int GetHBAVPDData(SDMDevice& port) {
    if (command.xml()) return vpd_document(port);
    if (!chip_of(port).vpd_size) return report(kVpdUnsupported, unsupported_feature(port));
    Reading reading = read_sound_vpd(port);
    // The header is printed only after this test, so a failed read gives the message alone.
    if (reading.status) return report(reading.status, reading.problem);
    PrintHBAHeader(port);
    DisplayVdpInfo(port, reading.image);
    return 0;
}

int GetAllHBAsVPDData() {
    if (command.xml()) return XML_EmitAllHBAsVPDData();
    int result = 0;
    bool first = true;
    for (const auto& port : GetMyDeviceList()) {
        if (isFCOeHBA(*port)) continue;
        if (!std::exchange(first, false)) base::host::wait(std::chrono::seconds(1));  // to rest the adapters
        int status = GetHBAVPDData(*port);
        // An unsupported chip does not count as a failure, and a later success does not erase an
        // earlier failure.
        if (status != 0 && status != kVpdUnsupported) result = status;
        if (command.bMenu) press_enter_to_continue();
    }
    return result;
}

// Drops the message of a failed reading, so the caller has to report the status itself.
int XML_EmitHbaVPDInfo(const SDMDevice& port) { return vpd_element(port).status; }
