// A unified ROM image file, from its bytes to a product's image. The digests are renewed after the damage, or
// nothing would get past the header.
#include "tests/support/rom_image.h"

#include <cstdio>

#include "nicmgr/romimage/digests.h"
#include "nicmgr/romimage/product_image.h"
#include "tests/fuzz/fuzz.h"

using namespace nic;

namespace {

void renew(base::MutableBytes file, u64 digest, u64 from, u64 size) {
    if (const auto bytes = base::part(file, from, size)) base::store_bytes(file, digest, md5_of(*bytes));
}

// The table whose descriptor stands at a place; `renew_row` gets the place of each whole row first.
template <typename Row>
void renew_table(base::MutableBytes file, u64 descriptor, auto renew_row) {
    const auto table = base::load_record<tableDescr>(file, descriptor);
    for (u64 row = 0; row < std::min(table.numEntries, 16u) && table.entrySize == sizeof(Row); ++row)
        if (u64 place = table.findex + row * sizeof(Row); base::holds(file, place, sizeof(Row)))
            renew_row(place);
    renew(file, descriptor + offsetof(tableDescr, table_md5), table.findex,
          u64{table.numEntries} * table.entrySize);
}

void renew_digests(base::MutableBytes file) {
    if (file.size() < sizeof(fileHeader)) return;
    renew_table<directoryEntry>(file, 0, [&](u64 entry) {
        renew_table<dataDescr>(file, entry, [&](u64 row) {
            const auto piece = base::load_record<dataDescr>(file, row);
            renew(file, row + offsetof(dataDescr, data_md5), piece.findex, piece.size);
        });
    });
    base::store_bytes(file, offsetof(fileHeader, md5), Digest());
    renew(file, offsetof(fileHeader, md5), 0, sizeof(fileHeader));
}

}  // namespace

std::vector<std::vector<u8>> fuzz_seeds() { return {support::RomImageFile(64).bytes()}; }

int LLVMFuzzerTestOneInput(const u8* data, std::size_t size) {
    [[maybe_unused]] static const bool quiet = std::freopen("/dev/null", "w", stdout);
    static std::vector<u8> image(kR7FlashSize);
    std::vector<u8> file(data, data + size);
    renew_digests(file);
    if (genUnifiedFlash(file, image, {0x0702, 0x4076, 0x42, 1}))
        require(open_unified_rom(file, "").has_value(), "an image comes from a sound file only");
    return 0;
}
