#include "tests/flash/lib/flash_adapter.h"

#include <cstdlib>
#include <cstring>

#include "base/checksum.h"
#include "base/outside/simhost.h"
#include "base/vpd.h"
#include "flash/lib/host.h"

// Time that only waits pass.
static u64 now = 0;
static const SimHost* clock_of_tests() {
    static const SimHost host = [] {
        SimHost clock = {};
        clock.version = 1;
        clock.now_us = [](int) { return now; };
        clock.real_us = [](u64) { return u64{0}; };
        clock.waited = [](u64 since, u64 length) { now = since + length; };
        return clock;
    }();
    return &host;
}
const SimHost* simhost() { return clock_of_tests(); }
u64 seconds_waited() { return now / 1'000'000; }

using namespace support;

namespace {

FlashAdapter* current = nullptr;

CVFU_STATUS read_region(void* port, int region, int size, u8* content) {
    auto& adapter = *static_cast<FlashAdapter*>(port);
    auto found = adapter.regions.find(static_cast<u32>(region));
    if (found == adapter.regions.end() || found->first == adapter.fails_to_read) return 1;
    std::memcpy(content, found->second.data(),
                std::min(found->second.size(), static_cast<std::size_t>(size)));
    return 0;
}

CVFU_STATUS write_region(void* port, int region, int size, u8* content) {
    auto& adapter = *static_cast<FlashAdapter*>(port);
    adapter.written.push_back(static_cast<u32>(region));
    if (static_cast<u32>(region) == adapter.fails_to_write) return 1;
    adapter.regions[static_cast<u32>(region)].assign(content, content + size);
    return 0;
}

CVFU_STATUS get_layout(void* port, CVFU_FLASH_LAYOUT_TABLE** table, u32* size) {
    auto& adapter = *static_cast<FlashAdapter*>(port);
    *table = nullptr;
    *size = 0;
    if (!adapter.has_layout) return 1;
    *size = static_cast<u32>(8 + 8 * adapter.layout.size());
    *table = static_cast<CVFU_FLASH_LAYOUT_TABLE*>(std::malloc(*size));
    (*table)->Size = *size;
    (*table)->NoOfRegions = static_cast<u32>(adapter.layout.size());
    std::copy(adapter.layout.begin(), adapter.layout.end(), (*table)->Region);
    return 0;
}

void log_line(int level, const char* text) {
    if (current) current->log.push_back(std::to_string(level) + " " + text);
}

CVFU_STATUS running_firmware(void* port, u32* major, u32* minor, u32* sub) {
    auto& adapter = *static_cast<FlashAdapter*>(port);
    *major = adapter.firmware[0];
    *minor = adapter.firmware[1];
    *sub = adapter.firmware[2];
    return 0;
}

}  // namespace

FlashAdapter::FlashAdapter(u16 id) : device(id), family(converged_function(id).family) {
    current = this;
    gDeviceUpdateFunctionCount = 0;
    g_cvfuLogMsg = nullptr;
    chip_revision = family == Family::R7V ? 0x58 : 1;
    flash::register_host({id, read_region, write_region, get_layout, log_line, running_firmware});
    for (const ComponentSpec& component : image_for(family).components) {
        bool is_boot = component.content == Content::Boot || component.content == Content::BootR7v;
        layout.push_back({component.region, component.size + (is_boot ? 0x1000 : 0)});
    }
    for (const auto& row : layout) regions[row.Region].assign(row.Size, 0xFF);
    for (u32 vpd : {0x81, 0x14, 0x16}) {
        if (vpd != 0x81 && family != Family::Orvell) continue;
        regions[vpd] = build_vpd({{"SN", "RFD0112A00001"},
                                  {"V1", "01.01"},
                                  {"V3", "01.01.01"},
                                  {"V4", "01.01"},
                                  {"V5", "01.01"},
                                  {"RM", "010101"}});
        layout.push_back({vpd, static_cast<u32>(regions[vpd].size())});
    }
}

FlashAdapter::~FlashAdapter() { current = nullptr; }

CVFU_STATUS FlashAdapter::update(const std::vector<u8>& file) {
    return cvfuUpdateFirmwareImage2(this, device, chip_revision, 0x0B01, 0xC04A, "VKE9052",
                                    static_cast<int>(file.size()), file.data(),
                                    [](int stage) { current->stages.push_back(stage); });
}

bool FlashAdapter::logged(std::string_view part) const {
    for (const std::string& line : log)
        if (line.find(part) != line.npos) return true;
    return false;
}

std::vector<u8> build_vpd(const std::vector<std::pair<std::string, std::string>>& keywords,
                          std::size_t size) {
    std::string name = "Converged network adapter", area;
    for (const auto& [keyword, text] : keywords) area += keyword + static_cast<char>(text.size()) + text;
    area += "RV";
    area += '\1';
    std::string image = "\x82" + std::string{static_cast<char>(name.size()), '\0'} + name + "\x90" +
                        std::string{static_cast<char>(area.size() + 1), '\0'} + area;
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
