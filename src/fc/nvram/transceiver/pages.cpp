/*
 * Prints a transceiver's image in two forms, as text or XML by the command's setting. PrintSFP()
 * walks the table of fields, turns each into a string by its type and prints the collected listing
 * line by line. PrintSFPDMI() first gathers the description of the module into a Media, then
 * converts the measurements into sensors and prints both. The two forms share the tables of codes
 * and the helpers that read flags and texts. Nothing is kept between calls.
 */
#include "fc/nvram/transceiver/pages.h"

#include "core/runtime/command.h"
#include "core/runtime/log.h"
#include "fc/nvram/transceiver/fields.h"
#include "report/fields.h"

using namespace base::transceiver;
using namespace transceiver;
using base::format;

namespace {

// The labels of the flags that are set, a blank behind each.
std::string GetBitDataCodeTable(const Image& image, u16 offset) {
    std::string list;
    // kOther is -1, with every bit set, so it would match any byte but zero. A null label must be
    // passed over before it is joined to a string.
    for (const SFPCodeEntry& flag : field_at(offset).codes)
        if (flag.code != kOther && flag.label && (image[offset] & flag.code))
            list += flag.label + std::string(" ");
    return list;
}

// A text without a letter or digit reads "0".
std::string GetAsciiData(const Image& image, Place place) {
    const std::string text = base::text_at(image, place.offset, place.length);
    // Setting bit 0x20 folds capitals onto small letters: 'A' is 0x41 and becomes 0x61, 'a'. A
    // field of blanks alone therefore ends up as "0".
    auto counts = [](char c) { return base::is_digit(c) || ((c | 0x20) >= 'a' && (c | 0x20) <= 'z'); };
    return std::ranges::any_of(text, counts) ? text : "0";
}

// --- The listing ---

std::string opening(const char* element) { return *element ? format("<%s>", element) : ""; }
// An empty name gives no tag, so the fields that continue another add their flags without an
// element around them.
std::string closing(const char* element) { return *element ? format("</%s>", element) : ""; }

std::string flag_lines(const Image& image, const SFPFieldEntry& field) {
    std::string lines;
    for (const SFPCodeEntry& flag : field.codes) {
        const int set = (image[field.place.offset] & flag.code) != 0;
        // The first line gets no indent here, because the caller's pattern has already filled
        // those 22 columns.
        if (!lines.empty()) lines += format("\n%22s", "");
        lines += command.xml() ? format("<%s> 0x%x </%s>", flag.word, set, flag.word)
                               : format("-%s: 0x%x", flag.label, set);
    }
    return lines;
}

std::string byte_lines(base::Bytes bytes) {
    std::string lines;
    for (std::size_t i = 0; i < bytes.size(); ++i) {
        // Eight bytes fill a line, so 32 bytes take four. The indent of 23 is the label's 21
        // columns plus the colon and blank.
        if (i != 0 && i % 8 == 0) lines += format("\n%23s", "");
        lines += format("0x%02x ", bytes[i]);
    }
    return lines;
}

std::string value_of(const Image& image, const SFPFieldEntry& field) {
    const base::Bytes bytes = field.place.in(image);
    switch (field.type) {
        case FieldType::Code: {
            // The search stops before the last row, so a failed one returns the position of just
            // that row, kOther, and the result can be used without a test.
            auto found =
                std::ranges::find(field.codes.begin(), field.codes.end() - 1, bytes[0], &SFPCodeEntry::code);
            return command.xml() ? found->word : found->label;
        }
        case FieldType::Flags:
            return flag_lines(image, field);
        case FieldType::FlagList:
            return GetBitDataCodeTable(image, field.place.offset);
        case FieldType::Number:
            return "0x" + base::lower(base::hex_pairs(bytes, ""));
        case FieldType::Bytes:
            return byte_lines(bytes);
        case FieldType::Text:
            return GetAsciiData(image, field.place) + " ";
        case FieldType::Heading:
            break;
    }
    return "";
}

std::string text_of(const Image& image, const SFPFieldEntry& field) {
    const char* pattern = field.type == FieldType::Heading ? "%s%s\n"
                          : field.type == FieldType::Flags ? "%22s%s\n"
                                                           : "%21s: %s\n";
    return format(pattern, field.label, value_of(image, field).c_str());
}

// Each type has always had its own blanks and line ends.
std::string element_of(const Image& image, const SFPFieldEntry& field) {
    // A FlagList has no line end, so the next element starts on the same line.
    const char* pattern = field.type == FieldType::FlagList ? "%22s%s%22s"
                          : field.type == FieldType::Flags  ? "%22s%s\n%22s"
                          : field.type == FieldType::Number ? "%21s%s%21s\n"
                          : field.type == FieldType::Bytes  ? "%21s %s\n%21s"
                                                            : "%21s%s\n%21s";
    std::string value = value_of(image, field);
    // Text alone holds characters taken from the module; the other types are made of table entries
    // and hex digits.
    if (field.type == FieldType::Text) value = xml_escaped(value);
    return format(pattern, opening(field.element).c_str(), value.c_str(), closing(field.element).c_str());
}

// --- What the module is ---

struct Media {
    Value vendor, type, part_number, speed, revision, serial_number, makers_own;
};
// Both printers walk this table, so text and XML have the same lines in the same order; a member
// without a value is left out.
constexpr struct {
    const char *label, *element;
    Value Media::*value;
} kMediaLines[] = {
    {"Vendor: ", "Vendor", &Media::vendor},
    {"Type: ", "Type", &Media::type},
    {"Part Number: ", "PartNumber", &Media::part_number},
    {"Speed: ", "Speed", &Media::speed},
    {"Revision: ", "Revision", &Media::revision},
    {"Serial Number: ", "SerialNumber", &Media::serial_number},
    {"Corvane SFP Installed: ", "CorvaneSFPInstalled", &Media::makers_own},
};

// "800 -M6 -SN -S ": the highest flag of each of four bytes.
std::string fc_type(const Image& image) {
    std::string type;
    // The code is replaced, not extended, so the last set flag wins. A media byte of 0x0C meets
    // M5, then M6, and keeps M6. A byte without a known flag leaves its dash bare, and four zero
    // bytes give "---", which media_of() relies on.
    for (u16 offset : {kFcSpeed, kFcMedia, kFcTechnology, kFcLinkLength}) {
        std::string code;
        for (const SFPCodeEntry& flag : field_at(offset).codes)
            if (image[offset] & flag.code) code = flag.word + std::string(" ");
        type += offset == kFcSpeed ? code : "-" + code;
    }
    return type;
}

Media media_of(const Image& image, bool showMakerLine) {
    std::string type = fc_type(image), ethernet_type;
    for (const Code& flag : EthernetTypeTbl)
        if (image[kEthernetCodes] & flag.code) ethernet_type = flag.label + std::string(" ");
    if (!command.xml()) {  // XML keeps the blanks
        std::erase(type, ' ');
        std::erase(ethernet_type, ' ');
    }
    // Two dashes meet when the media or the technology is empty, three when both are. XML asks for
    // three; text is content with two but also needs an Ethernet type. The blanks must be gone
    // from the text form first, or a word that is just a blank would keep the dashes apart.
    const bool ethernet = command.xml() ? type.find("---") != type.npos
                                        : type.find("--") != type.npos && !ethernet_type.empty();
    // The values stand in the order of Media's members, so a new member must be added at the same
    // place in both.
    return {GetAsciiData(image, kVendorName),
            ethernet ? ethernet_type : type,
            GetAsciiData(image, kPartNumber),
            GetBitDataCodeTable(image, ethernet ? kEthernetCodes : kFcSpeed),
            GetAsciiData(image, kRevision),
            GetAsciiData(image, kSerialNumber),
            showMakerLine ? Value(is_makers_own(image) ? "Yes" : "No") : std::nullopt};
}

void PrintMediaInformation(const Media& media) {
    for (const char* line : {kRule, "Media Information", kRule}) dkmoPrint(line);
    for (const auto& line : kMediaLines)
        if (const Value& value = media.*line.value) dkmoPrint(format("%22s%s", line.label, value->c_str()));
    dkmoPrint(kRule);
}

void XML_PrintMediaInformation(const Media& media) {
    const XmlElement element("\t<MediaInformation>");
    for (const auto& line : kMediaLines)
        if (const Value& value = media.*line.value)
            xml_line("\t\t<%s>%s</%s>", line.element, value->c_str(), line.element);
}

// --- What it measures ---

using Sensors = std::array<Sensor, std::size(kQuantities)>;

// Rows are indexed together with kQuantities and must keep its order. The first width ends the
// column at 14 + 10 = 24, under the unit "(C)".
constexpr struct {
    const char *element, *unit_element, *unit;
    int width, decimals;
} kColumns[] = {
    {"Temperature", "MeasuredTemperature", "(C)", 10, 2}, {"Voltage", "MeasuredVoltage", "(V)", 13, 2},
    {"TxBias", "MeasuredTxBiasUnit", "(mA)", 12, 2},      {"TxPower", "MeasuredTxPowerUnit", "(mW)", 12, 4},
    {"RxPower", "MeasuredRxPowerUnit", "(mW)", 12, 4},
};
constexpr struct {
    const char *label, *element;
    float Sensor::*number;  // null: the status
} kRows[] = {
    {"Value ", "Value", &Sensor::value},
    {"Status ", "Status", nullptr},
    {"High Alarm ", "HighAlarm", &Sensor::high_alarm},
    {"High Warning ", "HighWarning", &Sensor::high_warning},
    {"Low Warning ", "LowWarning", &Sensor::low_warning},
    {"Low Alarm ", "LowAlarm", &Sensor::low_alarm},
};

// A module without constants of calibration has zeros in their place.
Sensors CalculateDMIData(const Image& image) {
    Sensors sensors;
    for (std::size_t i = 0; i < sensors.size(); ++i) {
        const Calibration own = external_calibration(image, kQuantities[i]);
        // The received power has several terms, any of which shows that constants were given; for
        // the others the slope decides.
        const bool given =
            kQuantities[i] == Quantity::RxPower ? own.terms != Calibration().terms : own.slope() != 0;
        sensors[i] = read_sensor(image, kQuantities[i], given ? own : kUncalibrated);
        // Logs the module's own constants, even where kUncalibrated was used for the value.
        VTCXLogMessage(kDebug, "CalculateDMIData: %s slope=%f offset=%f value=%f", kColumns[i].element,
                       own.slope(), own.offset(), sensors[i].value);
    }
    VTCXLogMessage(kDebug, "CalculateDetailsDMIData done.");
    return sensors;
}

std::string cell(const Sensors& sensors, std::size_t column, float Sensor::*number) {
    if (number) return format("%.*f", kColumns[column].decimals, sensors[column].*number);
    const Level level = level_of(sensors[column]);
    if (level == Level::Normal) return "Normal";
    // Both alarms read "Fault", and the levels left over are the warnings.
    return level == Level::HighAlarm || level == Level::LowAlarm ? "Fault" : "Warning";
}

void print_sensors(const Sensors& sensors) {
    dkmoPrint(format("%28s%10s%12s%12s%12s", "Temperature", "Voltage", "Tx Bias", "Tx Power", "Rx Power"));
    dkmoPrint(format("%24s%12s%12s%12s%12s", "(C)", "(V)", "(mA)", "(mW)", "(mW)"));
    dkmoPrint(format("%28s%10s%12s%12s%12s", "--------------", "-------", "-------", "--------", "--------"));
    for (const auto& row : kRows) {
        std::string line = format("%14s", row.label);
        for (std::size_t i = 0; i < sensors.size(); ++i)
            line += format("%*s", kColumns[i].width, cell(sensors, i, row.number).c_str());
        dkmoPrint(line);
    }
}

void xml_sensors(const Sensors& sensors) {
    const XmlElement element("\t<Diagnostics>");
    for (std::size_t i = 0; i < sensors.size(); ++i) {
        const auto& column = kColumns[i];
        const XmlElement sensor(base::format("\t<%s>", column.element));
        xml_line("\t<%s>%s</%s>", column.unit_element, column.unit, column.unit_element);
        for (const auto& row : kRows)
            xml_line("\t<%s>%s</%s>", row.element, cell(sensors, i, row.number).c_str(), row.element);
    }
}

}  // namespace

void PrintSFP(const Image& image) {
    std::string listing;
    const char* section = "";  // sections follow each other; they do not nest
    for (const SFPFieldEntry& field : all_fields()) {
        if (!command.xml())
            listing += text_of(image, field);
        else if (field.type == FieldType::Heading)
            listing += closing(std::exchange(section, field.element)) + opening(field.element);
        else
            listing += element_of(image, field);
    }
    // Closes the last section, which no heading follows. In text the name is still empty and this
    // adds nothing.
    listing += closing(section);
    for (std::string_view line : base::lines(listing))
        dkmoPrint(std::string(line.substr(0, line.find('\n'))));
}

void PrintSFPDMI(const Image& image, bool showMakerLine) {
    const Media media = media_of(image, showMakerLine);
    if (command.xml()) {
        XML_PrintMediaInformation(media);
        xml_sensors(CalculateDMIData(image));
    } else {
        PrintMediaInformation(media);
        // Text omits the table for a module without diagnostics, while XML writes the section
        // regardless.
        if (has_diagnostics(image)) print_sensors(CalculateDMIData(image));
    }
}
