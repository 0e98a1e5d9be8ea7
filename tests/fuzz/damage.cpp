// How new files are made from those that are known: besides the usual random changes, wrong numbers where the
// library reads them, with right sums around them.
#include "tests/fuzz/damage.h"

#include <algorithm>
#include <random>
#include <vector>

#include "base/checksum.h"
#include "flash/lib/layout_table.h"

namespace {

std::vector<std::vector<u8>> sound;

// Without right sums most damaged files would end at the first check.
void mend_sums(base::MutableBytes file) {
    auto table = flash::read_layout_table(file);
    if (!table) return;
    for (const ILT_Region_t& region : table->regions) {
        bool is_firmware = region.regionType == 0x74 || region.regionType == 0x97;
        bool is_section = region.regionType == 0x70 || region.regionType == 0x72 || region.regionType == 0x73;
        auto component = base::part(file, flash::offset_of(region), flash::size_of(region));
        if (!component || component->size() < 32 || !(is_firmware || is_section)) continue;
        u64 length = is_firmware ? base::load_le32(*component, 12) : component->size();
        auto summed = base::part(*component, 0, length / 4 * 4);
        if (!summed || summed->size() < 32) continue;
        u64 checksum = is_firmware ? 28 : summed->size() - 4;
        base::store_le32(*summed, checksum, 0);
        base::store_le32(*summed, checksum, -base::sum32(*summed));
    }
}

// Places of the numbers that tell where and how far to read: those of an entry of the layout table, or of a
// boot image with its data structure.
std::vector<u64> numbers_of_a_record(base::Bytes file, std::minstd_rand& random) {
    constexpr std::string_view kBootImage = "\x55\xAA";
    std::vector<u64> images;
    for (auto at = base::find(file, kBootImage); at; at = base::find(file, kBootImage, *at + 1))
        if (base::holds(file, *at, 26)) images.push_back(*at);
    std::vector<u64> places;
    if (images.empty() || random() % 4 == 0) {
        u64 entries = base::holds(file, 10, 1) ? file[10] : 0;
        u64 entry = 32 * (random() % (entries + 1));
        for (u64 place : {0, 6, 7, 8, 10, 11, 12, 14, 16}) places.push_back(entry + place);
    } else {
        u64 image = images[random() % images.size()], data = image + base::load_le16(file, image + 24);
        places = {image + 2, image + 24, data + 6, data + 7, data + 16, data + 17, data + 20, data + 21};
    }
    std::erase_if(places, [file](u64 place) { return place >= file.size(); });
    return places;
}

// Faults hide behind several wrong numbers at once.
void change_numbers(base::MutableBytes file, std::minstd_rand random) {
    constexpr u8 kLimits[] = {0, 1, 2, 0x7F, 0x80, 0xFF};
    std::vector<u64> places = numbers_of_a_record(file, random);
    for (std::size_t count = places.empty() ? 0 : 1 + random() % 4; count > 0; --count) {
        u8& number = file[places[random() % places.size()]];
        u8 values[] = {kLimits[random() % std::size(kLimits)], static_cast<u8>(random()),
                       static_cast<u8>(number + random() % 16 - 8)};
        number = values[random() % std::size(values)];
    }
}

}  // namespace

void remember_sound(base::Bytes file) {
    constexpr std::size_t kMost = 100;
    if (sound.size() < kMost) sound.emplace_back(file.begin(), file.end());
}

extern "C" std::size_t LLVMFuzzerMutate(u8* data, std::size_t size, std::size_t most);
extern "C" std::size_t LLVMFuzzerCustomMutator(u8* data, std::size_t size, std::size_t most, unsigned seed) {
    std::minstd_rand random(seed);
    if (!sound.empty() && random() % 2) {
        const std::vector<u8>& good = sound[random() % sound.size()];
        size = std::min(good.size(), most);
        std::copy_n(good.begin(), size, data);
    }
    if (random() % 2)
        change_numbers({data, size}, random);
    else
        size = LLVMFuzzerMutate(data, size, most);
    if (random() % 2) mend_sums({data, size});
    return size;
}
