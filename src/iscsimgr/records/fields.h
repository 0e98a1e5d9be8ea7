// A record of the API and a block of the firmware, tied together by a table of fields.
#pragma once
#include "iscsimgr/ground/record.h"

namespace iscsi {

enum class Form : u8 {
    Plain,
    Reversed,  // the bytes in the other order
    Address,   // 4 or 16 bytes; the record has an IscsiIpAddress
    Name,      // the record has a terminator behind it
};

// Marks of a field; a conversion leaves out the fields that have a mark it names.
enum FieldMark : u8 {
    kReadOnly = 0x01,
    kSecondPart = 0x02,  // of the block, which older models lack
    kOfIpv4 = 0x04,
    kOfIpv6 = 0x08,
    kWithAddressBlock = 0x20,
};

struct Field {
    u16 in_block;
    u16 in_record, width;
    u8 marks = 0;
    Form form = Form::Plain;
};
using Fields = std::span<const Field>;

// The second and third column of a row.
#define MEMBER(Record, member) offsetof(Record, member), sizeof(Record::member)

// What no field names stays as it is.
void fields_to_record(Fields fields, u8 left_out, base::Bytes block, base::MutableBytes record);
void fields_to_block(Fields fields, u8 left_out, base::Bytes record, base::MutableBytes block);

}  // namespace iscsi
