// The MPI port configuration of Kallor adapters (kRegionMpiConfig): a header and a section for each of the
// two ports, each of which sums to zero. It is read whole, changed in memory, and written whole.
#pragma once
#include "base/bit_field.h"

namespace base::mpi {

// The records of a port's section. Every port number but 0 means the second section.
struct Record {
    u32 in_section, size;
    constexpr u32 offset(u32 port) const { return (port == 0 ? 1280 : 2816) + in_section; }
    // Nothing when the region is too short.
    std::optional<MutableBytes> in(MutableBytes region, u32 port) const {
        return part(region, offset(port), size);
    }
};
constexpr Record kPortConfig{32, 40}, kWolConfig{76, 4}, kDcbxConfig{752, 48};

// In kPortConfig.
enum Pause : u8 { kNoPause = 0, kLinkPause = 1, kPriorityPause = 2 };
constexpr BitField DCBXEnable{4, 4, 1}, PauseConfiguration{4, 5, 2};
constexpr BitField CoSTagsInFCoEFIFO{28};  // a bit for each class of service
constexpr BitField FCoEPctLinkBW{36, 0, 7}, FCoEStrictPriMode{36, 7, 1}, FCoEStrictPriCos{37, 0, 3},
    FCoEBandwidthRefresh{37, 3, 1}, NicBandwidthRefresh{38, 0, 1};

// One kind of pause on or off. On displaces the other kind; off leaves it alone.
void switch_pause(MutableBytes port_config, Pause kind, bool on);
u8 fcoe_class(Bytes port_config);                                  // the lowest one that FCoE has, or 0
void set_fcoe_class(MutableBytes port_config, u32 service_class);  // above 7: none

// In kWolConfig.
constexpr BitField EnableMagicPacket{0, 1, 1}, EnablePatternFilter{0, 2, 1}, EnableWakeOnUnicast{0, 3, 1},
    EnableWakeOnMulticast{0, 4, 1}, EnableWakeOnBroadcast{0, 5, 1}, EnableLinkUp{0, 6, 1},
    EnableLinkDown{0, 7, 1}, WOLModeAtPowerDown{2, 0, 1}, WOLModeAtBoot{2, 1, 1};

// The fields of kDcbxConfig are those of base::dcbx::cee.

bool is_sound(Bytes region);  // by its signature and the three checksums

// Renews the three checksums; false when a size in the region leads out of it, or hides a checksum.
bool updateMPICheckSums(MutableBytes region);
u64 getMPIBufLen(Bytes region);  // how much of it is to be written back

}  // namespace base::mpi
