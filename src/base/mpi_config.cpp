#include "base/mpi_config.h"

#include <bit>

#include "base/checksum.h"

namespace base::mpi {

namespace {
// The region and both sections begin alike.
constexpr u32 kChecksum = 4, kHeaderSize = 8, kDataSize = 12, kHead = 16;
constexpr Record kSectionHead{0, kHead};

u64 declared_length(Bytes head) { return u64{load_le32(head, kHeaderSize)} + load_le32(head, kDataSize); }

// What a checksum covers; nothing when a size leads out of the region, or hides the checksum.
template <typename View>
std::optional<View> summed_from(View region, u32 start) {
    if (!holds(region, start, kHead)) return std::nullopt;
    const u64 length = declared_length(region.subspan(start)) / 4 * 4;
    return length < kHead ? std::nullopt : part(region, start, length);
}

bool renew_checksum(MutableBytes region, u32 start) {
    const auto summed = summed_from(region, start);
    if (!summed) return false;
    store_le32(*summed, kChecksum, 0);
    store_le32(*summed, kChecksum, -sum32(*summed));
    return true;
}
}  // namespace

void switch_pause(MutableBytes port_config, Pause kind, bool on) {
    if (on || PauseConfiguration.get(port_config) & kind)
        PauseConfiguration.set(port_config, on ? kind : kNoPause);
}

u8 fcoe_class(Bytes port_config) {
    const u8 classes = CoSTagsInFCoEFIFO.get(port_config);
    return static_cast<u8>(classes ? std::countr_zero(classes) : 0);
}

void set_fcoe_class(MutableBytes port_config, u32 service_class) {
    CoSTagsInFCoEFIFO.set(port_config, service_class < 8 ? 1u << service_class : 0);
}

bool updateMPICheckSums(MutableBytes region) {
    // The header's sum goes over the sections too, so it comes last.
    return renew_checksum(region, kSectionHead.offset(0)) && renew_checksum(region, kSectionHead.offset(1)) &&
           declared_length(region) <= region.size() && renew_checksum(region, 0);
}

bool is_sound(Bytes region) {
    constexpr u32 kSignature = 0x5555AAAA;
    const auto sums_up = [&](u32 start) {
        const auto summed = summed_from(region, start);
        return summed && sum32(*summed) == 0;
    };
    return sums_up(0) && load_le32(region, 0) == kSignature && sums_up(kSectionHead.offset(0)) &&
           sums_up(kSectionHead.offset(1));
}

u64 getMPIBufLen(Bytes region) { return region.size() > 32 ? declared_length(region) : region.size(); }

}  // namespace base::mpi
