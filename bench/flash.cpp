// How fast the flash-update library and the engine's drivers check an image file and make it fit for an
// adapter, and how much memory a whole update takes besides the file.
#include <malloc.h>

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <ctime>
#include <new>

#include "flash/lib/layout_table.h"
#include "flash/lib/plan.h"
#include "flash/multiboot/image.h"
#include "tests/support/image_builder.h"
#include "tests/support/memory_flash.h"

// Memory in use by containers, and the most there was.
static std::size_t in_use = 0, most = 0;
// Counts what malloc really set aside, since operator delete can ask for the same figure again and
// needs no stored size. Memory taken with malloc directly stays out of the count.
void* operator new(std::size_t size) {
    void* place = std::malloc(size);
    if (!place) throw std::bad_alloc();
    most = std::max(most, in_use += malloc_usable_size(place));
    return place;
}
// A null pointer is fine: its usable size is 0, and free ignores it.
void operator delete(void* place) noexcept {
    in_use -= malloc_usable_size(place);
    std::free(place);
}
// Forwards, so that deletes that pass a size lower the count as well.
void operator delete(void* place, std::size_t) noexcept { operator delete(place); }

namespace {

constexpr double kMega = 1 << 20;

double processor_seconds() {
    timespec now{};
    clock_gettime(CLOCK_PROCESS_CPUTIME_ID, &now);
    return static_cast<double>(now.tv_sec) + static_cast<double>(now.tv_nsec) / 1e9;
}

// An adapter that takes everything. It has no product data to renew.
std::vector<flash::FlashRegion> layout;
// Builds a table of an 8-byte head and 8 bytes for each region, 88 bytes for ten. It is a fresh
// malloc block that passes to the caller, so it does not show in in_use.
CVFU_STATUS get_layout(void*, CVFU_FLASH_LAYOUT_TABLE** table, u32* size) {
    *size = static_cast<u32>(8 + 8 * layout.size());
    *table = static_cast<CVFU_FLASH_LAYOUT_TABLE*>(std::malloc(*size));
    (*table)->NoOfRegions = static_cast<u32>(layout.size());
    std::copy(layout.begin(), layout.end(), (*table)->Region);
    return 0;
}
// Reports success for each transfer and leaves the buffer as it was.
CVFU_STATUS transfer(void*, int, int, u8*) { return 0; }

// Shows the speed of `check` and the memory of `update`.
void show(const char* name, const std::vector<u8>& file, auto check, auto update) {
    // A user's file is read once. These are many times the processor's caches, and the oldest comes first.
    constexpr std::size_t kAllCopies = 512 << 20;
    // A file of 4 MB gives 128 copies. The file must be neither empty nor larger than 512 MB,
    // since the count is a divisor here or below.
    const std::vector<std::vector<u8>> copies(kAllCopies / file.size(), file);
    double start = processor_seconds();
    for (const std::vector<u8>& copy : copies)
        if (check(copy)) std::abort();
    double each = (processor_seconds() - start) / static_cast<double>(copies.size());

    // Starts the peak again from the present level. The file and all its copies are in that level,
    // so the difference printed below is what the update itself adds.
    std::size_t before = most = in_use;
    if (update()) std::abort();
    // The size and the memory are in units of 2^20 bytes, the speed in units of 10^9.
    std::printf("%-8s %8.2f %14.2f %21.2f\n", name, static_cast<double>(file.size()) / kMega,
                static_cast<double>(file.size()) / each / 1e9, static_cast<double>(most - before) / kMega);
}

using namespace flash::multiboot;

void measure_driver(const char* name, Family family, const Driver& driver, auto update) {
    const support::ImageSpec spec = support::image_for(family);
    const std::vector<u8> file = support::build(spec);
    const support::MemoryFlash card(spec.chip);
    flash::LogScope log(card.adapter.flash.logs);
    // The first function checks one copy and the second runs a whole update; show stops the
    // program when either returns something other than 0.
    show(
        name, file, [&](base::Bytes copy) { return Image(driver, card.adapter).validate(copy); },
        [&] { return update(card.adapter, Request{.file = "", .image = file}).status; });
}

void measure(const char* name, u16 device) {
    support::ImageSpec spec = support::image_for(converged_function(device).family);
    const std::vector<u8> file = support::build(spec);
    const flash::FamilyRules& family = *flash::rules_of(device);
    const sim::ChipFacts& chip = spec.chip;
    const cvfuHbaIdentifiers adapter =
        flash::adapter(device, chip.subdevice, chip.subvendor, chip.revision, chip.model.c_str());
    // The layout is global because get_layout must find it when the update calls back. It is
    // emptied for each device, or the regions of the one before would remain.
    layout.clear();
    for (const sim::Region& region : sim::regions_of(chip))
        if (region.code != 0x81) layout.push_back({region.code, region.size});

    // Has to come before show, whose update reaches the adapter through these functions. The check
    // needs none of them, as it gets the layout directly.
    flash::register_host({device, transfer, transfer, get_layout, nullptr, nullptr});
    show(
        name, file,
        [&](base::Bytes copy) {
            // A new plan for each copy, so that no check finds the result of the one before.
            std::optional<flash::Plan> plan;
            return flash::make_plan(family, adapter, copy, layout, {"bench", false, false}, plan);
        },
        [&] {
            return cvfuUpdateFirmwareImage(nullptr, device, chip.revision, chip.subdevice, chip.subvendor,
                                           chip.model.c_str(), static_cast<int>(file.size()), file.data());
        });
}

}  // namespace

int main() {
    std::puts("family   file MB   GB a second   memory of an update MB");
    measure("R7V", 0x9120);
    measure("Orvell", 0x9135);
    measure("Breska", 0x9150);
    std::puts("the engine's drivers");
    measure_driver("Kallor", Family::Kallor, kKallorDriver, update_kallor);
    measure_driver("R7V", Family::R7V, kR7vDriver, update_r7v);
    measure_driver("Orvell", Family::Orvell, kOrvellDriver, update_orvell);
    measure_driver("Breska", Family::Breska, kBreskaDriver, update_breska);
    // The other updates fit as they are; this one takes a third argument, so a lambda supplies it.
    measure_driver("Tamber", Family::None, kTamberDriver, [](const Adapter& adapter, const Request& request) {
        return update_tamber_offline(adapter, request, true);
    });
}
