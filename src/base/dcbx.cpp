/*
 * Translates between a port's flash region and Settings. stored_fields pairs each place in the
 * region with a member, depending on the family; read copies from place to member and merge the
 * other way, so a field added to that table works in both directions. Values that follow from
 * others are worked out in read alone.
 */
#include "base/dcbx.h"

#include <vector>

namespace base::dcbx {

namespace {
// The firmware keeps lists in 32-bit words, the first entry in the highest bits.
BitField byte_in_list(u32 start, u32 index) { return {static_cast<u16>(start + (index ^ 3))}; }
// An even index is the upper half of the byte, an odd one the lower.
BitField nibble(u32 byte, u32 index) {
    return {static_cast<u16>(byte), static_cast<u8>(index % 2 ? 0 : 4), 4};
}

// The places in cee count from the start of the block, wherever it lies; here `willing` moves from
// byte 2 to byte 338.
BitField in_cee_block(BitField field) {
    field.byte += cee::kInRegion;
    return field;
}

struct Stored {
    BitField place;
    u32* value;
};

// The result points into `s`, which must outlive it and stay where it is.
std::vector<Stored> stored_fields(Family family, Settings& s) {
    std::vector<Stored> fields = {{{32, 4, 1}, &s.enabled}, {{32, 5, 2}, &s.pause_type}};
    auto add = [&](std::initializer_list<Stored> more) { fields.insert(fields.end(), more); };
    if (family == Family::R7V) {
        add({{{78, 0, 1}, &s.willing},
             {{78, 1, 1}, &s.lan_to_san},
             {{78, 2, 1}, &s.san_to_lan},
             {{86}, &s.san_percent}});
        return fields;
    }
    add({{in_cee_block(cee::willing), &s.willing},
         {in_cee_block(cee::allowNICToExceedETSBW), &s.lan_to_san},
         {in_cee_block(cee::allowFCoEToExceedETSBW), &s.san_to_lan},
         {in_cee_block(cee::strict_priority), &s.strict_priority},
         {in_cee_block(cee::storage_class), &s.storage_class}});
    for (u32 i = 0; i < 8; ++i) add({{in_cee_block(cee::BWPercentGroup(i)), &s.group_percent[i]}});
    if (family != Family::Breska) return fields;

    add({{in_cee_block(cee::FcoeEnablePri), &s.cee_fcoe_mask},
         {in_cee_block(cee::PFCEnablePri), &s.cee_pfc_mask},
         {in_cee_block(cee::Num_TC_PFCs), &s.cee_pfc_classes},
         {in_cee_block(cee::iSCSIEnablePri), &s.cee_iscsi_mask},
         {{408}, &s.ieee_fcoe_mask},
         {{409}, &s.ieee_pfc_mask},
         {{412, 0, 1}, &s.ets_willing},
         {{412, 1, 1}, &s.pfc_willing},
         {{412, 2, 1}, &s.make_recommendation},
         {{412, 3, 1}, &s.ieee_enabled},
         {{512}, &s.ieee_pfc_classes},
         {{513}, &s.ieee_iscsi_mask}});
    // Priorities 0 and 1 share byte 391, priorities 6 and 7 byte 388.
    for (u32 i = 0; i < 8; ++i)
        add({{nibble(391 - i / 2, i), &s.ieee_class_of_priority[i]},
             {byte_in_list(392, i), &s.ieee_class_percent[i]},
             {byte_in_list(400, i), &s.ieee_class_algorithm[i]}});
    return fields;
}
}  // namespace

// Group 0 is in byte 11 of the block, group 3 in byte 8 and group 4 in byte 15.
BitField cee::BWPercentGroup(u32 group) { return byte_in_list(8, group); }
BitField cee::PriGroupForCoS(u32 service_class) {
    // Class 5 belongs to pair 2 and is odd: the lower half of byte 43.
    constexpr u32 kByteOfPair[] = {37, 36, 43, 42};
    return nibble(kByteOfPair[service_class / 2 % 4], service_class);
}

FlashRegionCode region_of(Family family, u32 port) {
    constexpr FlashRegionCode kRegions[] = {kRegionDcbx0, kRegionDcbx1, kRegionDcbx2, kRegionDcbx3};
    // Higher ports share the last region: port 3 of an R7V gets kRegionDcbx1.
    return kRegions[std::min(port, family == Family::R7V ? 1u : 3u)];
}

Settings read(Bytes region, Family family) {
    Settings settings;
    for (const Stored& field : stored_fields(family, settings)) *field.value = field.place.get(region);
    if (family != Family::R7V) {
        for (u32 i = 0; i < 8; ++i)
            settings.group_of_class[i] = in_cee_block(cee::PriGroupForCoS(i)).get(region);
        // If the storage class is 3, its group 1 and that group's share 60, SAN gets 60 percent
        // and LAN 40. A group has four bits and can be 8 to 15, which group_percent lacks; both
        // shares then stay 0.
        const u32 group = settings.group_of_class[settings.storage_class];
        if (group >= settings.group_percent.size()) return settings;  // no group, no shares
        settings.san_percent = settings.group_percent[group];
    }
    if (settings.san_percent <= 100) settings.lan_percent = 100 - settings.san_percent;  // 255: erased
    return settings;
}

// Writes every field of the family's table, zeros too, so `settings` should come from read with
// only the wanted members altered. Shares outside R7V change through group_percent: san_percent is
// not stored there, and lan_percent and group_of_class nowhere.
bool merge(MutableBytes region, Family family, const Settings& settings) {
    // The table needs pointers to members that are not const, hence the copy.
    Settings wanted = settings;
    bool changed = false;
    for (const Stored& field : stored_fields(family, wanted)) {
        const u8 before = field.place.get(region);
        field.place.set(region, *field.value);
        // Compares what the region holds before and after, not the wanted value, so rewriting the
        // same content reports no change.
        changed |= field.place.get(region) != before;
    }
    return changed;
}

}  // namespace base::dcbx
