// What the engine takes from a user's file before it writes a flash: multiboot files for each driver, option
// ROMs, firmware, and the version control file. A refused file must not have been written.
#include "base/cli_status.h"
#include "flash/update/image_check.h"
#include "flash/update/version_control.h"
#include "tests/fuzz/damage.h"
#include "tests/fuzz/fuzz.h"
#include "tests/support/card_images.h"
#include "tests/support/cards.h"
#include "tests/support/memory_flash.h"

using namespace flash::multiboot;
using support::MemoryFlash;

namespace {

// The order matters: run_drivers picks its cards by position in this list, from Kallor at 0 to
// None at 4.
constexpr Family kFamilies[] = {Family::Kallor, Family::R7V, Family::Orvell, Family::Breska, Family::None};

// True when some driver has written it.
bool run_drivers(base::Bytes file) {
    // Made on the first call and then kept for all later inputs.
    static const std::vector<MemoryFlash> cards = [] {
        std::vector<MemoryFlash> made;
        for (Family family : kFamilies)
            made.emplace_back(support::image_for(family).chip, family == Family::R7V ? 0x20000 : 0x4000);
        return made;
    }();
    // Each driver is paired with the index of its card. The last two share card 4; their lambdas
    // capture nothing, so they convert to the same plain function pointer as the others.
    constexpr std::pair<std::size_t, UpdateResult (*)(const Adapter&, const Request&)> kDrivers[] = {
        {0, update_kallor},
        {1, update_r7v},
        {2, update_orvell},
        {3, update_breska},
        {4, [](const Adapter& adapter,
               const Request& request) { return update_tamber_offline(adapter, request, true); }},
        {4, [](const Adapter& adapter, const Request& request) {
             return update_tamber_online(adapter, request);
         }}};
    bool written = false;
    for (auto [card, update] : kDrivers) {
        // The count is shared by all cards. Without the reset, the writes of one driver would be
        // held against the refusal of the next.
        MemoryFlash::writes = 0;
        const UpdateResult result = update(cards[card].adapter, {.file = "", .image = file});
        // A result with this message may follow writes, so it is exempt from the check below,
        // though it does not count as done.
        const bool lacks_regions =
            result.message.find("Not all regions") != std::string::npos;  // R7V counts afterwards
        const bool is_done = result.status == kSuccess || result.status == kSuccessRebootRequired;
        require(is_done || lacks_regions || MemoryFlash::writes == 0, "a refused file changes nothing");
        // One success is enough, but the loop goes on so that every driver sees the file.
        written |= is_done;
    }
    return written;
}

// The verdicts are dropped: these checks only have to get through any content, an empty file
// included.
void check_option_rom(base::Bytes file) {
    SDMDevice port;
    port.DeviceChipProperty.DeviceID = 0x6620;
    const BootTarget target(port, {KeshVendorId, 0x010D});
    std::vector<u8> image(file.begin(), file.end());
    for (u32 region : {kRegionFcFirmware, kRegionWholeFlash})
        validateUpdateMultibootOptionROM(target, image, region);
    // Grown only after the multiboot checks, which see the exact size. The last check gets a
    // buffer of at least 0x1000 bytes together with the true length: a file of 3 bytes comes as
    // 4096, zeros after the third.
    image.resize(std::max<std::size_t>(file.size(), 0x1000));
    validateUpdateOptionROM(target, image, file.size(), kRegionWholeFlash);
}

}  // namespace

std::vector<std::vector<u8>> fuzz_seeds() {
    std::vector<std::vector<u8>> files;
    for (Family family : kFamilies) {
        support::ImageSpec image = support::image_for(family);
        support::shrink(image);
        files.push_back(support::build(image));
    }
    const sim::ChipFacts chip = support::card("fc8", 0x6620);
    // Both files are brought to exactly 0x2000 bytes, cut or filled up with zeros.
    for (const char* kind : {"boot", "fw"}) files.emplace_back(support::file_for(chip, kind)).resize(0x2000);
    const base::Bytes line =
        base::bytes_of("; versions\n0x010D,0xC04A,VKE6642,3.31,6.30,3.29,8.4.0,/tmp/a.bin,2.14.6\n");
    files.emplace_back(line.begin(), line.end());
    return files;
}

extern "C" int LLVMFuzzerTestOneInput(const u8* data, std::size_t size) {
    const base::Bytes file(data, size);
    // A file that any driver took is remembered, and LLVMFuzzerCustomMutator can then start new
    // inputs from it.
    if (size > 0 && run_drivers(file)) remember_sound(file);
    check_option_rom(file);
    // Only inputs of up to 1024 bytes are also read as a version control file, so the 0x2000-byte
    // seeds skip this and the short text seed reaches it.
    if (size <= 0x400) BuildFlashCtrListFromFile({reinterpret_cast<const char*>(data), size});
    return 0;
}
