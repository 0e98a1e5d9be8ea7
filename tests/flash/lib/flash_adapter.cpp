/*
 * Plays the host of the flash-update library in memory: the callbacks serve layout, firmware
 * version, reads and writes from the members of a FlashAdapter. The constructor fills the regions
 * and registers the callbacks; the library later hands the adapter back as their port. Layout,
 * version, read and write calls pass through answers, which records them and decides whether they
 * fail. Log lines and progress stages arrive without a port and find the adapter through current,
 * so tests work with one adapter at a time. The functions at the end build and read vital product
 * data.
 */
#include "tests/flash/lib/flash_adapter.h"

#include <cstdlib>
#include <cstring>

#include "base/checksum.h"
#include "base/vpd.h"
#include "flash/lib/host.h"
#include "tests/support/cards.h"

using namespace support;

namespace {

FlashAdapter* current = nullptr;

// Notes a call; false when it is to fail.
bool answers(FlashAdapter& adapter, HostCall call) {
    // fails matches by kind and region together. fails_at is compared before the call is recorded,
    // so numbers start at 0, and calls that failed count too.
    bool fails = adapter.fails == call || adapter.fails_at == adapter.calls.size();
    adapter.calls.push_back(call);
    return !fails;
}

CVFU_STATUS read_region(void* port, int region, int size, u8* content) {
    auto& adapter = *static_cast<FlashAdapter*>(port);
    u32 code = static_cast<u32>(region);
    if (!answers(adapter, {HostCall::Read, code})) return adapter.failure;
    // size must not exceed the stored region, as nothing here checks it. A region without content,
    // such as the whole flash, makes at() throw.
    std::memcpy(content, adapter.regions.at(code).data(), static_cast<std::size_t>(size));
    return 0;
}

CVFU_STATUS write_region(void* port, int region, int size, u8* content) {
    auto& adapter = *static_cast<FlashAdapter*>(port);
    u32 code = static_cast<u32>(region);
    std::vector<u8>& flash = adapter.regions.at(code);
    const bool written = answers(adapter, {HostCall::Write, code});
    if (written || adapter.failed_write_erases)
        std::memcpy(flash.data(), content, static_cast<std::size_t>(size));
    // The new content was copied in full above; this erases all behind its first sixteenth. Of
    // 4096 bytes, 256 stay written.
    if (!written && adapter.failed_write_erases) std::fill(flash.begin() + size / 16, flash.end(), 0xFF);
    return written ? 0 : adapter.failure;
}

// The table is two 32-bit words and 8 bytes for each row, so 24 bytes for two rows. It comes from
// malloc and passes to the caller. layout_size changes only the size reported beside the table,
// not the one inside it.
CVFU_STATUS get_layout(void* port, CVFU_FLASH_LAYOUT_TABLE** table, u32* size) {
    auto& adapter = *static_cast<FlashAdapter*>(port);
    *table = nullptr;
    *size = 0;
    if (!answers(adapter, {HostCall::Layout})) return 1;
    *size = static_cast<u32>(8 + 8 * adapter.layout.size());
    *table = static_cast<CVFU_FLASH_LAYOUT_TABLE*>(std::malloc(*size));
    (*table)->Size = *size;
    (*table)->NoOfRegions = static_cast<u32>(adapter.layout.size());
    std::copy(adapter.layout.begin(), adapter.layout.end(), (*table)->Region);
    *size = adapter.layout_size.value_or(*size);
    return 0;
}

void log_line(int level, const char* text) {
    if (current) current->log.push_back(std::to_string(level) + " " + text);
}

CVFU_STATUS running_firmware(void* port, u32* major, u32* minor, u32* sub) {
    auto& adapter = *static_cast<FlashAdapter*>(port);
    if (!answers(adapter, {HostCall::Version})) return 1;
    *major = adapter.firmware[0];
    *minor = adapter.firmware[1];
    *sub = adapter.firmware[2];
    return 0;
}

}  // namespace

FlashAdapter::FlashAdapter(u16 id, u16 chip_revision)
    : device(id), family(converged_function(id).family), chip(card_with(id)) {
    current = this;
    // These globals outlive an adapter, so they are reset before the new one is registered.
    gDeviceUpdateFunctionCount = 0;
    g_cvfuLogMsg = nullptr;
    flash::register_host({id, read_region, write_region, get_layout, log_line, running_firmware});

    // Must come before the loop, because the regions are built from chip.
    if (chip_revision) chip.revision = chip_revision;
    for (const sim::Region& region : sim::regions_of(chip)) {
        layout.push_back({region.code, region.size});
        // It keeps its row in the layout but gets no content of its own.
        if (region.code == kRegionWholeFlash) continue;
        std::vector<u8>& content = regions[region.code];
        content.assign(region.size, 0xFF);
        for (const sim::Piece& piece : sim::new_region(chip, region))
            base::store_bytes(content, piece.offset, piece.data);
    }
}

FlashAdapter::~FlashAdapter() { current = nullptr; }

CVFU_STATUS FlashAdapter::update(const std::vector<u8>& file) {
    return cvfuUpdateFirmwareImage2(this, device, chip.revision, chip.subdevice, chip.subvendor,
                                    chip.model.c_str(), static_cast<int>(file.size()), file.data(),
                                    [](int stage) { current->stages.push_back(stage); });
}

CVFU_STATUS FlashAdapter::read_back(const std::vector<u8>& file) {
#if FLASH_ENGINE_VARIANT
    return file.empty();
#else
    return cvfuPostValidateFirmwareImage(this, device, chip.subdevice, chip.subvendor, chip.revision,
                                         chip.model.c_str(), static_cast<int>(file.size()), file.data());
#endif
}

void FlashAdapter::give(u32 region, std::vector<u8> content) {
    std::erase_if(layout, [region](const auto& row) { return row.Region == region; });
    // The size has to be read before content is moved from in the next line.
    layout.push_back({region, static_cast<u32>(content.size())});
    regions[region] = std::move(content);
}

bool FlashAdapter::logged(std::string_view part) const {
    for (const std::string& line : log)
        if (line.find(part) != line.npos) return true;
    return false;
}

std::vector<u32> FlashAdapter::written() const {
    std::vector<u32> codes;
    // Writes that failed are listed too, since answers records a call whatever its outcome.
    for (const HostCall& call : calls)
        if (call.what == HostCall::Write) codes.push_back(call.region);
    return codes;
}

std::vector<u8> build_vpd(const std::vector<std::pair<std::string, std::string>>& keywords,
                          std::size_t size) {
    std::string name = "Converged network adapter", area;
    for (const auto& [keyword, text] : keywords) area += keyword + static_cast<char>(text.size()) + text;
    area += "RV";
    area += '\1';
    // The braces make a string of two characters, the low and high byte of a length; the high one
    // is 0, so name and area must stay below 256 bytes. The + 1 counts the checksum byte that is
    // appended next.
    std::string image = "\x82" + std::string{static_cast<char>(name.size()), '\0'} + name + "\x90" +
                        std::string{static_cast<char>(area.size() + 1), '\0'} + area;
    // Brings the sum of all bytes from the first tag up to this one to 0 modulo 256; the end tag
    // behind it is not included.
    image += static_cast<char>(-base::sum8(base::bytes_of(image)));
    image += '\x78';
    std::vector<u8> region(size, 0xFF);
    base::store_text(region, 0, image);
    return region;
}

std::string keyword(base::Bytes vpd, std::string_view name) {
    base::VpdWalk walk(vpd);
    while (auto item = walk.next())
        if (item->name == name) return std::string(item->data.begin(), item->data.end());
    return "";
}
