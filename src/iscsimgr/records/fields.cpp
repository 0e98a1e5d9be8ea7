#include "iscsimgr/records/fields.h"

#include "iscsimgr/types.h"

namespace iscsi {

namespace {
base::MutableBytes copy(const Field& field, base::Bytes from, u16 source, base::MutableBytes to, u16 place) {
    const auto bytes = base::part(from, source, field.width);
    if (!bytes) throw base::OutOfView();
    base::store_bytes(to, place, *bytes);
    return to.subspan(place, field.width);
}
}  // namespace

void fields_to_record(Fields fields, u8 left_out, base::Bytes block, base::MutableBytes record) {
    for (const Field& field : fields) {
        if (field.marks & left_out) continue;
        const base::MutableBytes bytes = copy(field, block, field.in_block, record, field.in_record);
        if (field.form == Form::Reversed) std::ranges::reverse(bytes);
        if (field.form == Form::Name) base::store_u8(record, field.in_record + field.width, 0);
        if (field.form == Form::Address)
            base::store_le16(record, field.in_record + offsetof(IscsiIpAddress, addressType),
                             field.width > 4 ? ISCSI_IPV6 : ISCSI_IPV4);
    }
}

void fields_to_block(Fields fields, u8 left_out, base::Bytes record, base::MutableBytes block) {
    for (const Field& field : fields) {
        if (field.marks & (left_out | kReadOnly)) continue;
        const base::MutableBytes bytes = copy(field, record, field.in_record, block, field.in_block);
        if (field.form == Form::Reversed) std::ranges::reverse(bytes);
    }
}

}  // namespace iscsi
