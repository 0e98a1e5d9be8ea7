// The fields of a transceiver's memory that users see, with their names in text and in XML.
#pragma once
#include "base/transceiver.h"

namespace transceiver {

constexpr i16 kOther = -1;  // the last row of a table of codes

struct SFPCodeEntry {
    i16 code;           // a byte's value, or one of its bits; bits ascend
    const char* label;  // null: the listing passes over this bit
    const char* word;   // in XML the value or the element; in a list of flags, the short form
};

enum class FieldType : u8 {
    Heading,
    Code,      // one of a table
    Flags,     // a line for each
    FlagList,  // those that are set, in one line
    Number,
    Bytes,
    Text,
};

struct SFPFieldEntry {
    base::transceiver::Place place;
    FieldType type;
    const char* label;
    const char* element;  // a field without one continues the field before it
    std::span<const SFPCodeEntry> codes = {};
};

std::span<const SFPFieldEntry> all_fields();  // in the order of the memory
const SFPFieldEntry& field_at(u16 offset);    // which must be a field's

}  // namespace transceiver
