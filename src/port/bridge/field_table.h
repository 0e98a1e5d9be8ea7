// A block of data from the engine, shown by a table of its fields, as text or as XML elements.
#pragma once
#include <string>
#include <vector>

#include "base/bytes.h"

// The name of a byte's value, or of one of its bits. A table of values ends with the entry for all others.
struct FieldCodeEntry {
    int code;
    std::string label, xmlOpen = {}, xmlClose = {};
};

struct FieldTableEntry {
    enum Type {
        kHeading,   // `element` names the group of the fields behind it
        kTime,      // of the clock, not of the block
        kCounter,   // little-endian, of 2, 4 or 8 bytes
        kCode,      // one byte, by its name
        kBitNames,  // the names of the bits that are set
        kBitFlags,  // each bit with 0 or 1
        kRawBytes,
        kText,
    };
    Type type;
    std::string label = {}, element = {};  // a label may begin with an empty line
    u16 offset = 0, size = 0;
    std::vector<FieldCodeEntry> codeTable = {};
};
using FieldTable = std::vector<FieldTableEntry>;

// Up to the first field that does not lie wholly in the block.
void print_field_table(const FieldTable& table, base::Bytes block);

// The field with this label, and a counter's value; null and 0 when the block does not hold it.
const FieldTableEntry* Vestra_GetFieldEntry(const FieldTable& table, base::Bytes block,
                                            std::string_view label);
u64 Vestra_getDataValue(const FieldTableEntry& field, base::Bytes block);

// Values as texts; empty when the block does not hold the field.
std::string Vestra_GetByteData(const FieldTableEntry& field, base::Bytes block, u32 index);  // in hexadecimal
std::string Vestra_GetAsciiData(const FieldTableEntry& field, base::Bytes block);
// Of the field at an offset: a counter's bytes as they lie, the names of its bits, or its text.
std::string Vestra_GetFieldData(const FieldTable& table, base::Bytes block, u16 offset);
// The label of its code, also in XML; there the field's element is closed.
std::string Vestra_PrintByteTableDataCode(const FieldTableEntry& field, base::Bytes block);

// The field's last byte; or with `print` 0, and its bytes are shown, the first first.
u8 Vestra_GetRawData(const FieldTableEntry& field, base::Bytes block, bool print);
