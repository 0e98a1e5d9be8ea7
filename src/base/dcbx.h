// Data center bridging as a port of an R7V, Orvell or Breska adapter keeps it in flash: a region for each
// port.
#pragma once
#include <array>

#include "base/bit_field.h"
#include "base/converged.h"
#include "base/flash_regions.h"

namespace base::dcbx {

constexpr std::size_t kRegionSize = 1024;  // a shorter region is not valid, and must not be passed in here

FlashRegionCode region_of(Family family, u32 port);

// A block of 48 bytes, in these regions and in the MPI configuration of Kallor adapters.
namespace cee {
constexpr u32 kInRegion = 336;
constexpr BitField willing{2, 0, 1}, allowNICToExceedETSBW{2, 1, 1}, allowFCoEToExceedETSBW{2, 2, 1},
    strict_priority{2, 3, 1}, storage_class{2, 4, 3};
constexpr BitField numTCClasses{41}, FcoeEnablePri{44}, PFCEnablePri{45}, Num_TC_PFCs{46}, iSCSIEnablePri{47};
BitField BWPercentGroup(u32 group);
BitField PriGroupForCoS(u32 service_class);
}  // namespace cee

// What a family does not store is 0.
struct Settings {
    u32 enabled = 0;
    u32 pause_type = 0;  // 0 none, 1 link pause, 2 priority pause
    u32 willing = 0;
    u32 lan_to_san = 0, san_to_lan = 0;  // may exceed its share
    u32 san_percent = 0;                 // only R7V stores it; the others: that of the storage class's group

    // Orvell and Breska.
    u32 strict_priority = 0, storage_class = 0;
    std::array<u32, 8> group_percent{};

    // Breska. Masks have a bit for each priority.
    u32 cee_fcoe_mask = 0, cee_pfc_mask = 0, cee_pfc_classes = 0, cee_iscsi_mask = 0;
    u32 ieee_enabled = 0, make_recommendation = 0, pfc_willing = 0, ets_willing = 0;
    u32 ieee_fcoe_mask = 0, ieee_pfc_mask = 0, ieee_pfc_classes = 0, ieee_iscsi_mask = 0;
    std::array<u32, 8> ieee_class_of_priority{}, ieee_class_percent{}, ieee_class_algorithm{};

    // Never stored.
    u32 lan_percent = 0;
    std::array<u32, 8> group_of_class{};  // Orvell and Breska
};
constexpr u32 kSanPriorityClass = 3;  // what every reader reports

Settings read(Bytes region, Family family);
bool merge(MutableBytes region, Family family, const Settings& settings);  // true when a byte has changed

}  // namespace base::dcbx
