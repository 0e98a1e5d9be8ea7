// An adapter for the update drivers that is nothing but memory. It takes every write and counts them; what is
// read is the chip as new.
#pragma once
#include <map>
#include <utility>

#include "base/flash_regions.h"
#include "flash/multiboot/update.h"
#include "sim/machine/chip/chip.h"

namespace support {

// Each object appends its regions to the static list `all`, and its adapter carries the index
// there as handle, by which the plain callback functions find the content again. Entries stay
// after their object is gone, so handles never shift. `writes` is shared by all objects too and is
// not reset here, so a test has to compare it with an earlier value or clear it.
class MemoryFlash {
  public:
    // No region is larger than `largest`.
    explicit MemoryFlash(const sim::ChipFacts& chip, u32 largest = ~0u)
        : adapter{.flash = {kCalls, kLogs, static_cast<u32>(all.size())},
                  .boot_rules = flash::kEngineRules,
                  .device = chip.fc.at(0).device,
                  .subsystem_vendor = chip.subvendor,
                  .subsystem_device = chip.subdevice,
                  .chip_revision = chip.revision,
                  .model = chip.model,
                  .takes_phy_firmware = true} {
        // The handle was taken from the list's size in the initializers, before this entry was
        // added: the first object gets 0, which is its index.
        Regions& regions = all.emplace_back();
        for (sim::Region region : sim::regions_of(chip)) {
            // Left out of the map, so layout does not list it and a read of it throws in at().
            if (region.code == kRegionWholeFlash) continue;
            // With `largest` 0x1000, a region of 0x40000 bytes keeps 0x1000. Pieces that do not
            // fit into what is left are skipped, not cut.
            region.size = std::min(region.size, largest);
            // 0xFF is what erased flash reads as, so gaps between the pieces look unwritten.
            std::vector<u8>& content = regions[region.code] = std::vector<u8>(region.size, 0xFF);
            for (const sim::Piece& piece : sim::new_region(chip, region))
                if (base::holds(content, piece.offset, piece.data.size()))
                    base::store_bytes(content, piece.offset, piece.data);
        }
    }

    const flash::multiboot::Adapter adapter;
    static inline u32 writes = 0;

  private:
    using Regions = std::map<u32, std::vector<u8>>;
    static inline std::vector<Regions> all;  // by handle

    static u32 layout(u32 handle, SDM_OPT_ROM_LAYOUT* record) {
        // Takes the caller's room and leaves the true count in one step. With room for 2 of 5
        // regions the record says 5 and no entry is written, so the caller can come back with
        // enough.
        const u32 room = std::exchange(record->NoOfRegions, static_cast<u32>(all[handle].size()));
        if (room < record->NoOfRegions) return SDM_BUFFER_TOO_SMALL;
        auto* entry = record->Region;
        for (const auto& [code, content] : all[handle]) *entry++ = {code, static_cast<u32>(content.size())};
        return SDM_OK;
    }

    // Generic, so that one lambda converts to callbacks with different parameters.
    static constexpr auto kTake = [](auto...) -> u32 { return SDM_OK; };
    static constexpr auto kWrite = [](auto...) -> u32 { return ++writes, SDM_OK; };
    // Filled by position: the order must be that of the members of FcCalls.
    static inline const flash::FcCalls kCalls = {
        [](auto) -> const char* { return ""; },
        [](auto handle, auto, SDM_OPT_ROM_LAYOUT* record) { return layout(handle, record); },
        [](auto handle, auto, auto* content, auto size, auto region) -> u32 {
            // Reads begin at the start of the region, and `size` must not exceed the region's, as
            // copy_n does not check.
            std::copy_n(all[handle].at(region).begin(), size, static_cast<u8*>(content));
            return SDM_OK;
        },
        kWrite,
        kWrite,
        kTake,
        kTake,
        kTake,
        kTake,
        kTake};
    static inline const flash::Logs kLogs = {[](int, const char*) {}, [](int, const char*) {}};
};

}  // namespace support
