// The flash-update library on files that may hold anything: every road from a file in memory to a verdict, on
// a function of each chip family. The same bytes serve as product data and as board configuration text.
//
// Besides memory errors it looks for broken promises: a file that is refused has changed nothing in flash,
// and one that was written can be read back.
#include <algorithm>
#include <cstdlib>
#include <map>
#include <vector>

#include "base/bytes.h"
#include "flash/lib/host.h"
#include "flash/lib/regions.h"
#include "tests/fuzz/damage.h"
#include "tests/fuzz/fuzz.h"
#include "tests/support/image_builder.h"

namespace {

// Regions are small, as the components of the first files are.
constexpr u32 kRegion = 0x2000, kVpd = 0x400;

struct Function {
    u16 device, chip_revision;
};
constexpr Function kFunctions[] = {{0x9115, 0x54}, {0x9120, 0x58}, {0x9140, 1},
                                   {0x6110, 2},    {0x9150, 1},    {0x9110, 2}};

constexpr char kProductData[] =
    "\x82\x01\0C\x90\x0D\0RM\x06"
    "021406RV\x01\0x";

// What was not written yet holds some of the file: what the adapter has is not believed either. Only the
// product data are good, unless these are what the file holds.
struct Flash {
    const flash::FamilyRules& family;
    base::Bytes input;
    std::map<u32, std::vector<u8>> written = {};

    bool is_changed() const {  // apart from product data
        return std::any_of(written.begin(), written.end(),
                           [](const auto& row) { return !is_vpd(row.first); });
    }
    static bool is_vpd(u32 region) { return region == 0x81 || region == 0x14 || region == 0x16; }
};

CVFU_STATUS read_region(void* port, int region, int size, u8* content) {
    const Flash& flash = *static_cast<Flash*>(port);
    auto found = flash.written.find(static_cast<u32>(region));
    base::Bytes source = flash.input.subspan(flash.input.size() / 256 * static_cast<std::size_t>(region));
    if (Flash::is_vpd(static_cast<u32>(region)))
        source =
            flash.input.size() <= kVpd ? flash.input : base::bytes_of({kProductData, sizeof kProductData});
    if (found != flash.written.end()) source = found->second;
    std::size_t length = std::min(source.size(), static_cast<std::size_t>(size));
    std::copy_n(source.begin(), length, content);
    std::fill_n(content + length, static_cast<std::size_t>(size) - length, u8{0xFF});
    return 0;
}
CVFU_STATUS write_region(void* port, int region, int size, u8* content) {
    static_cast<Flash*>(port)->written[static_cast<u32>(region)].assign(content, content + size);
    return 0;
}
CVFU_STATUS get_layout(void* port, CVFU_FLASH_LAYOUT_TABLE** table, u32* size) {
    std::vector<_cvfu_flash_layout_table_region> rows = {{0x65, 0x1000}, {0x15, 0x200}, {0x17, 0x200}};
    for (const flash::RegionRule& rule : static_cast<Flash*>(port)->family.regions)
        rows.push_back({rule.code, Flash::is_vpd(rule.code) ? kVpd : kRegion});
    *size = static_cast<u32>(8 + 8 * rows.size());
    *table = static_cast<CVFU_FLASH_LAYOUT_TABLE*>(std::malloc(*size));
    (*table)->NoOfRegions = static_cast<u32>(rows.size());
    std::copy(rows.begin(), rows.end(), (*table)->Region);
    return 0;
}
void log_line(int, const char*) {}

// True when the file was written.
bool update(Flash& flash, const Function& function, base::Bytes input) {
    constexpr int kAnyBoard = 0xFFFF;
    const int device = function.device, chip = function.chip_revision, size = static_cast<int>(input.size());
    CVFU_STATUS valid = cvfuValidateFirmwareImage(device, kAnyBoard, kAnyBoard, chip, size, input.data());
    CVFU_STATUS updated =
        cvfuUpdateFirmwareImage(&flash, device, chip, kAnyBoard, kAnyBoard, "VKE9320", size, input.data());
    if (updated == 0) require(valid == 0, "only files that are valid are written");
    if (updated == 0)
        require(cvfuPostValidateFirmwareImage(&flash, device, kAnyBoard, kAnyBoard, chip, "VKE9320", size,
                                              input.data()) == 0,
                "what was written can be read back");
    if (updated != 0 && updated != CVFU_VPD_NOT_RESTORED && updated != CVFU_VPD_WRITE)
        require(!flash.is_changed(), "a refused file changes nothing");
    return flash.is_changed();
}

void read_file(base::Bytes input) {
    CVFU_FW_IMAGE_VERSIONS versions;
    cvfuGetFirmwareImageVersion(&versions, static_cast<int>(input.size()), input.data());
    CVFU_IMAGE_SUPPORTED_ADAPTER_ENTRY* adapters = nullptr;
    u32 count = 0;
    char* chips = nullptr;
    cvfuGetFirmwareImageSupportedAdaptersV3(&adapters, &count, &chips, input.data(),
                                            static_cast<u32>(input.size()));
    std::free(adapters);
    std::free(chips);
}

void read_adapter(Flash& flash, const Function& function) {
    CVFU_FW_IMAGE_VERSIONS versions;
    cvfuGetFlashVersions(&flash, function.device, function.chip_revision, &versions);
    CVFU_BOOTINFO_T boot;
    cvfuGetPortBootInfo(&flash, function.device, 1, &boot);
    MultibootVersions none = {};
    cvfuUpdateAndRestoreR7VVPD(&flash, 0, function.device, &none, kVpd);
}

// True for product data.
bool read_texts(const Function& function, base::Bytes input) {
    Flash flash = {*flash::rules_of(function.device), {}};
    int size = static_cast<int>(input.size());
    _cvfu_vpd_info vpd;
    bool is_vpd = cvfuGetVPDInfoFromBuf(input.data(), static_cast<u32>(size), &vpd) == 0;
    auto text = reinterpret_cast<const char*>(input.data());
    cvfuUpdateBoardConfigData(&flash, function.device, 0x0140, 0xC04A, size, text);
    cvfuReplaceBoardConfigData(&flash, function.device, size, text);
    return is_vpd;
}

}  // namespace

std::vector<std::vector<u8>> fuzz_seeds() {
    std::vector<std::vector<u8>> files;
    for (Family family : {Family::Kallor, Family::R7V, Family::Orvell, Family::Breska}) {
        support::ImageSpec image = support::image_for(family);
        support::shrink(image);
        files.push_back(support::build(image));
    }
    return files;
}

extern "C" int LLVMFuzzerTestOneInput(const u8* data, std::size_t size) {
    base::Bytes input(data, size);
    bool is_sound = false;
    for (const Function& function : kFunctions) {
        flash::register_host({function.device, read_region, write_region, get_layout, log_line, nullptr});
        Flash flash = {*flash::rules_of(function.device), input};
        is_sound |= update(flash, function, input);
        read_adapter(flash, function);
    }
    read_file(input);
    if (size <= kVpd) is_sound |= read_texts(kFunctions[0], input);
    if (is_sound) remember_sound(input);
    return 0;
}
