#include "port/bridge/field_table.h"

#include "base/host.h"
#include "base/text.h"
#include "core/runtime/command.h"
#include "core/runtime/console.h"
#include "report/xml.h"

namespace {

using base::format;
using Field = FieldTableEntry;

bool lies_in(const Field& field, base::Bytes block) { return base::holds(block, field.offset, field.size); }

std::string next_line(std::size_t blanks) { return "\n" + std::string(blanks, ' '); }

std::string Vestra_GetByteTableDataCode(const Field& field, u8 value, bool xml) {
    if (field.codeTable.empty()) return "";
    auto entry = std::ranges::find(field.codeTable, value, &FieldCodeEntry::code);
    if (entry == field.codeTable.end()) entry--;
    return xml ? entry->xmlOpen : entry->label;
}

std::string Vestra_GetBitDataCodeTable(const Field& field, u8 value) {
    std::string names;
    for (const FieldCodeEntry& bit : field.codeTable)
        if (value & bit.code) names += bit.label + " ";
    return names;
}

std::string bit_flags(const Field& field, u8 value) {
    std::string lines;
    for (const FieldCodeEntry& bit : field.codeTable) {
        const int set = (value & bit.code) != 0;
        if (!lines.empty()) lines += next_line(22);
        lines += command.xml() ? format("%s 0x%x %s", bit.xmlOpen.c_str(), set, bit.xmlClose.c_str())
                               : format("-%s: 0x%x", bit.label.c_str(), set);
    }
    return lines;
}

// The last byte first.
std::string raw_bytes(base::Bytes bytes) {
    std::string text;
    for (std::size_t place = bytes.size(); place > 0; place--) {
        text += format("0x%02x ", bytes[place - 1]);
        if (place % 8 == 0 && place != bytes.size()) text += next_line(23);
    }
    return text;
}

std::string value_text(const Field& field, base::Bytes block) {
    const base::Bytes bytes = block.subspan(field.offset, field.size);
    const u8 first = bytes.empty() ? 0 : bytes[0];
    switch (field.type) {
        case Field::kCode:
            return Vestra_GetByteTableDataCode(field, first, command.xml());
        case Field::kBitNames:
            return Vestra_GetBitDataCodeTable(field, first);
        case Field::kBitFlags:
            return bit_flags(field, first);
        case Field::kRawBytes:
            return raw_bytes(bytes);
        case Field::kText: {
            const std::string text = Vestra_GetAsciiData(field, block).substr(0, 31) + " ";
            return command.xml() ? xml_escaped(text) : text;
        }
        default:
            return std::to_string(Vestra_getDataValue(field, block));
    }
}

void print_value(const Field& field, base::Bytes block) {
    const std::string value = value_text(field, block);
    if (command.xml())
        dkmoPrint(format("%21s%s%21s", ("<" + field.element + ">").c_str(), value.c_str(),
                         ("</" + field.element + ">").c_str()));
    else
        dkmoPrint(format(field.type == Field::kBitFlags ? "%22s%s" : "%21s: %s", field.label.c_str(),
                         value.c_str()));
}

void print_time() {
    const std::string now = base::host::time_text("%a %b %e %H:%M:%S %Y\n");
    dkmoPrint(command.xml() ? "\n<DateTime>\n" + now + "</DateTime>" : "\n" + now);
}

}  // namespace

void print_field_table(const FieldTable& table, base::Bytes block) {
    std::optional<XmlElement> group;
    for (const Field& field : table) {
        if (!lies_in(field, block)) break;
        if (field.type == Field::kTime) {
            print_time();
        } else if (field.type != Field::kHeading) {
            print_value(field, block);
        } else if (command.xml()) {
            group.reset();
            group.emplace(field.element);
        } else {
            dkmoPrint(field.label);
        }
    }
}

const FieldTableEntry* Vestra_GetFieldEntry(const FieldTable& table, base::Bytes block,
                                            std::string_view label) {
    for (const Field& field : table)
        if (base::same_word(field.label, label)) return lies_in(field, block) ? &field : nullptr;
    return nullptr;
}

u64 Vestra_getDataValue(const FieldTableEntry& field, base::Bytes block) {
    u64 value = 0;
    if (!lies_in(field, block)) return value;
    for (std::size_t i = field.size; i > 0; i--) value = value << 8 | block[field.offset + i - 1];
    return value;
}

std::string Vestra_GetByteData(const FieldTableEntry& field, base::Bytes block, u32 index) {
    return lies_in(field, block) && index < field.size ? format("%x", block[field.offset + index]) : "";
}

std::string Vestra_GetAsciiData(const FieldTableEntry& field, base::Bytes block) {
    return lies_in(field, block) ? base::text_at(block, field.offset, field.size) : "";
}

std::string Vestra_GetFieldData(const FieldTable& table, base::Bytes block, u16 offset) {
    const auto field =
        std::ranges::find_if(table, [&](const Field& one) { return one.size > 0 && one.offset == offset; });
    if (field == table.end() || !lies_in(*field, block)) return "";
    if (field->type == Field::kBitNames) return value_text(*field, block);
    if (field->type == Field::kText) return Vestra_GetAsciiData(*field, block);
    std::string digits;
    if (field->type == Field::kCounter)
        for (u32 index = 0; index < field->size; index++) digits += Vestra_GetByteData(*field, block, index);
    return digits;
}

std::string Vestra_PrintByteTableDataCode(const FieldTableEntry& field, base::Bytes block) {
    if (command.xml()) dkmoDiagnosticsPrint(format("%21s", ("</" + field.element + ">").c_str()));
    return field.offset < block.size() ? Vestra_GetByteTableDataCode(field, block[field.offset], false) : "";
}

u8 Vestra_GetRawData(const FieldTableEntry& field, base::Bytes block, bool print) {
    if (field.size == 0 || !lies_in(field, block)) return 0;
    const base::Bytes bytes = block.subspan(field.offset, field.size);
    if (!print) return bytes.back();
    for (std::size_t i = 0; i < bytes.size(); i++)
        dkmoDiagnosticsPrint((i > 0 && i % 8 == 0 ? next_line(23) : "") + format("0x%02x ", bytes[i]));
    return 0;
}
