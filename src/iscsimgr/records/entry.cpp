#include "iscsimgr/records/entry.h"

#include "iscsimgr/ground/models.h"
#include "iscsimgr/records/fields.h"
#include "iscsimgr/targets.h"

namespace iscsi {

namespace {
constexpr u32 kAddress = 48, kLink = 448, kChapIndex = 450, kCookie = 508, kSlotLength = 510;
constexpr u16 kSlotInUse = 0x9034;

#define DDB(member) MEMBER(IscsiDdbEntry, member)
#define DDB_AT(member, width) offsetof(IscsiDdbEntry, member), width

// What the default entry gives to a new one.
constexpr Field kSettings[] = {
    {0, DDB(options)},
    {2, DDB(settings.ddbWord2)},
    {4, DDB(ddbWord4)},
    {6, DDB(settings.ddbByte6)},
    {7, DDB(settings.ddbByte7)},
    {8, DDB(settings.iscsiOptions)},
    {10, DDB(settings.v4Word10), kOfIpv4},
    {10, DDB(settings.v6Word10), kOfIpv6},
    {12, DDB(settings.v4Word12), kOfIpv4},
    {12, DDB(settings.v6Word12), kOfIpv6},
    {14, DDB(settings.ddbWord14)},
    {20, DDB(ddbWord20)},
    {22, DDB(settings.ddbWords22)},
    {40, DDB(settings.ipv4Port), kOfIpv4},
    {40, DDB(settings.ipv6Port), kOfIpv6},
    {42, DDB(settings.ddbWord42)},
    {44, DDB(settings.ddbWord44)},
    {46, DDB_AT(ddbWord46, 2), kReadOnly},
    {454, DDB(settings.v4Byte454), kOfIpv4},
    {454, DDB(settings.v6Byte454), kOfIpv6},
    {455, DDB(settings.v4Byte455), kOfIpv4},
    {455, DDB(settings.v6Byte455), kOfIpv6},
};
constexpr Field kOwnFields[] = {
    {32, DDB(ddbBytes32), 0, Form::Reversed},
    {38, DDB(ddbWord38)},
    {kAddress, DDB_AT(targetAddress, 16)},
    {64, DDB(ddbText64)},
    {96, DDB(settings.ddbText96)},
    {128, DDB(ddbWord128)},
    {132, DDB(ddbWord132)},
    {134, DDB(v4Byte134), kOfIpv4},
    {134, DDB(v6Byte134), kOfIpv6},
    {135, DDB(ddbBytes135)},
    {192, DDB_AT(iscsiName, 224), 0, Form::Name},
    {416, DDB_AT(ipv6Address416, 16), 0, Form::Address},
    {kLink, DDB(flashDdbLink)},
    {kChapIndex, DDB(chapIndex)},
    {452, DDB(ddbWord452)},
};

bool is_ipv6(u32 model, u16 options) { return has_ipv6(model) && (options & ISCSI_ENTRY_IPV6); }

// An unknown model has the table of the oldest.
bool is_chap_index(u32 model, u16 index) {
    return index < std::max(traits_of(model).chap_entries, kModels[0].chap_entries);
}
}  // namespace

bool has_chap_index(u32 model, const IscsiDdbEntry& record) { return is_chap_index(model, record.chapIndex); }

void to_record(u32 model, base::Bytes entry, IscsiDdbEntry& record) {
    const bool ipv6 = is_ipv6(model, base::load_le16(entry, 0));
    record.ddbWord46 = 0;  // wider than the firmware's
    for (Fields fields : {Fields(kSettings), Fields(kOwnFields)})
        fields_to_record(fields, ipv6 ? kOfIpv4 : kOfIpv6, entry, room_of(record));
    record.targetAddress.addressType = ipv6 ? ISCSI_IPV6 : ISCSI_IPV4;
    if (!has_chap_index(model, record)) record.chapIndex = 0;
}

void to_block(u32 model, const IscsiDdbEntry& record, base::MutableBytes entry) {
    const bool ipv6 = is_ipv6(model, record.options);
    for (Fields fields : {Fields(kSettings), Fields(kOwnFields)})
        fields_to_block(fields, ipv6 ? kOfIpv4 : kOfIpv6, base::bytes_of_record(record), entry);
    if (!ipv6) base::store_bytes(entry, kAddress + 4, std::array<u8, 12>{});
    if (!has_chap_index(model, record)) base::store_le16(entry, kChapIndex, 0);
}

void mergeFlashAndRAMDDB(u32 model, IscsiDdbEntry& destination, const IscsiDdbEntry& source) {
    const u32 read_only = source.ddbWord46;
    FlashSlot entry{};
    to_block(model, source, entry);
    to_record(model, entry, destination);
    destination.ddbWord46 = read_only;
}

void translateDefaultDDB(IscsiDdbEntry& destination, const IscsiDdbEntry& source) {
    for (const Field& field : kSettings)
        if (!(field.marks & kOfIpv6))
            base::store_bytes(room_of(destination), field.in_record,
                              base::bytes_of_record(source).subspan(field.in_record, field.width));
    destination.ddbWord46 = source.ddbWord46;
    std::ranges::fill(destination.reserved12, 0);
    std::ranges::fill(std::span(destination.reserved468).last(10), 0);
}

void cvutil_SetFLASHDDBConversion(u32 model, const IscsiDdbEntry& record, FlashSlot& slot) {
    const bool was_in_use = is_in_use(slot);
    if (!was_in_use) slot = {};
    const u16 link = base::load_le16(slot, kLink), chap_index = base::load_le16(slot, kChapIndex);
    to_block(model, record, slot);
    if (was_in_use) {
        base::store_le16(slot, kLink, link);  // in the record it tells of the entry in RAM
        const bool uses_chap = record.settings.iscsiOptions & ISCSI_LOGIN_CHAP;
        if (!uses_chap && record.chapIndex == 0 && !is_chap_index(model, chap_index))  // it was read as 0
            base::store_le16(slot, kChapIndex, chap_index);
    }
    mark_in_use(slot, record.ddbState);
    base::store_le16(slot, kSlotLength, sizeof slot);
}

bool is_in_use(base::Bytes slot) { return base::load_le16(slot, kCookie) == kSlotInUse; }
void mark_in_use(FlashSlot& slot, bool in_use) { base::store_le16(slot, kCookie, in_use ? kSlotInUse : 0); }

void cvutil_sdmToIntCHAPConversion(const ChapTableEntry& entry, FlashChapEntry& stored) {
    stored.entry = entry;
    stored.cookie = entry.name[0] ? FlashChapEntry::kInUse : FlashChapEntry::kFree;
}

}  // namespace iscsi
