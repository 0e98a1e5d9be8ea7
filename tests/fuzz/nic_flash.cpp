// Layout table, board data and VPD as they come from the flash of an adapter. An input is the layout table,
// and what the regions at their usual places hold.
#include "nicmgr/chip/front.h"
#include "sim/machine/card/cards.h"
#include "tests/fuzz/fuzz.h"

using namespace nic;

namespace {

// An input is cut up in this order, and fuzz_seeds joins its seed in the same order. The sizes add
// up to 0xC00, or 3072 bytes, and what an input has beyond that is not used.
constexpr sim::Place kPlaces[] = {{FlashLayoutAddress, 0x300},
                                  {kR7Vpd, 0x400},
                                  {kR7BoardData + 0x800, 0x100},
                                  {0x4000, 0x200},
                                  {0x3D0000, 0x200}};

base::MutableBytes flash_of(sim::Session& session, const char* ifname) {
    return chip_of(session, *session->description.find("nic", ifname)).chip.bytes();
}

// The session ends with this function, before the readers run, so what is written has to outlast
// it in the machine.
void fill_flash(const char* ifname, base::Bytes input) {
    sim::Session session;
    for (const sim::Place& place : kPlaces) {
        const base::MutableBytes bytes = flash_of(session, ifname).subspan(place.offset, place.size);
        const base::Bytes taken = input.first(std::min<std::size_t>(input.size(), place.size));
        // Erases the whole place first, so nothing of a former input remains. An input of 0x350
        // bytes fills the first place, puts 0x50 bytes in the second and leaves the others at
        // 0xFF.
        std::ranges::fill(bytes, 0xFF);
        base::store_bytes(bytes, 0, taken);
        input = input.subspan(taken.size());
    }
}

}  // namespace

std::vector<std::vector<u8>> fuzz_seeds() {
    sim::Session session;
    std::vector<u8> seed;
    for (const sim::Place& place : kPlaces)
        std::ranges::copy(flash_of(session, "eth8").subspan(place.offset, place.size),
                          std::back_inserter(seed));
    return {seed};
}

int LLVMFuzzerTestOneInput(const u8* data, std::size_t size) {
    [[maybe_unused]] static const bool by_commands = [] {  // the registers are too slow for this
        sim::Session session;
        session->description.find("nic", "eth6")->set("version", "1");
        session.changed();
        return true;
    }();
    // The size chooses the port: even sizes take eth8, one odd size in four takes eth4, the others
    // eth6. The seed has 3072 bytes and so goes to eth8, the port it was copied from.
    const char* ifname = size % 8 == 1 ? "eth4" : size % 2 ? "eth6" : "eth8";
    fill_flash(ifname, {data, size});

    std::string text;
    for (const TextQuery& query :
         {cv_get_serial_id, cv_get_adapter_model, cv_get_permanent_mac, cv_get_fw_flash_version})
        require(query(ifname, text) != CV_OK || text.size() < 80, "a text fits the buffer of a host program");
    cv_get_multi_boot_version(ifname, text);
    u32 region_size = 0;
    // The size is looked up in flash that the input has filled and may be huge. Beyond 0x20000
    // bytes, 128 KiB, the change is not tried.
    if (cv_get_flash_region_size(ifname, kRegionActivePartitions, region_size) == CV_OK &&
        region_size <= 0x20000)
        cv_change_sriov_status(ifname, {1, {1, 2}});
    if (cv_get_flash_region_size(ifname, kRegionUserInfo, region_size) == CV_OK && region_size <= 0x20000)
        cv_change_parity_control_field(ifname, 1);
    return 0;
}
