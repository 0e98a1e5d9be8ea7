#include "nicmgr/backend/flash_regions.h"

#include "base/names.h"
#include "base/rom.h"
#include "base/text.h"
#include "nicmgr/backend/sd/ports.h"
#include "nicmgr/chip/regions.h"
#include "nicmgr/ground/nic_calls.h"

namespace {
constexpr u32 kLargestRegion = 16 << 20;  // the largest flash
constexpr u32 kBootRegionSize = 256 << 10;

constexpr flash::FcCalls kFcCalls = {sdSDGetErrorString, sdSDGetOptionRomLayout, sdSDGetOptionRomEx,
                                     sdSDUpdateOptionRomEx, sdSDUpdateOptionRomEx2};
constexpr flash::Logs kLogs = {[](int level, const char* text) { VTCXLogMessage(level, "%s", text); },
                               [](int level, const char* text) { CoreLogMessage(level, "%s", text); }};

std::string version_text(const base::RomImage& image, AccessMode back_end) {
    if (back_end == AccessMode::Sd || image.code == base::kRomFcode)
        return base::format("%.2d.%.2d", image.major, image.minor);
    return base::format("%x.0.%x.%.2x", image.major >> 4, image.major & 0xF, image.minor);
}

// Boot code is long, and all that read flash wait for each other: so only what tells its versions is read.
CV_STATUS read_boot_headers(const std::string& ifname, base::MutableBytes chain) {
    constexpr u32 kHeaderSize = 28, kDataPlace = 24, kDataSize = 32;
    CV_STATUS status = nic::CV_OK;
    auto fetch = [&](std::size_t offset, u32 size) {  // false also behind the end of the chain
        const auto place = base::part(chain, offset, size);
        if (place)
            status = nic::read_flash_region_from(ifname, kRegionNicBoot, static_cast<u32>(offset), *place);
        return place && !status;
    };
    base::RomWalk walk(chain);
    do {
        const std::size_t image = walk.position();
        if (!fetch(image, kHeaderSize) ||
            !fetch(image + base::load_le16(chain, image + kDataPlace), kDataSize))
            break;
    } while (walk.next() && !walk.complete());
    return status;
}
}  // namespace

flash::FcFlash flash_of(const FcDevice& device) { return {kFcCalls, kLogs, device.handle()}; }

CNA_STATUS cnaGetFlashRegion(const FcDevice& device, u32 region, std::vector<u8>& content) {
    content.clear();
    const NparLock turn;
    const flash::FcFlash chip = flash_of(device);
    flash::FlashLayout layout;
    if (chip.read_layout(layout)) return CNA_STATUS_SYSTEM_CALL;
    const auto size = layout.size_of(region);
    if (!size) return CNA_STATUS_NOT_FOUND;
    if (*size > kLargestRegion) return CNA_STATUS_NO_MEMORY;
    content.resize(*size);
    const u32 status = chip.read(region, content);
    if (!status) return CNA_STATUS_OK;
    LOG_DEBUG("Error reading Flash: %d:%s", WITH_FC_TEXT(status));
    content.clear();
    return CNA_STATUS_FLASH_READ;
}

CNA_STATUS cnaSetFlashRegion(const FcDevice& device, u32 region, base::Bytes old, base::Bytes fresh) {
    const u32 written = sdSDUpdateOptionRomEx2(device.handle(), 0, const_cast<u8*>(fresh.data()),
                                               static_cast<u32>(fresh.size()), region);
    const u32 status = flash_of(device).settle(written, flash::RomWriter::Ex2, region, old, fresh);
    if (!status || status == SDM_WRITTEN_NOT_RESET) return CNA_STATUS_OK;  // no reset was asked for
    LOG_ERROR("Error writing Region %d changes to Flash: %d:%s", region, WITH_FC_TEXT(status));
    return CNA_STATUS_FLASH_WRITE;
}

CNA_STATUS frGetFlashRegion(const std::string& ifname, u32 region, std::vector<u8>& content) {
    content.clear();
    std::vector<u8> table;
    if (CV_STATUS status = nic::cv_r7v_get_flt(ifname, table)) return cnaCVStatusToCNAStatus(status);
    const auto entry = base::find_flash_region(table, region);
    if (!entry) return CNA_STATUS_NOT_FOUND;
    const auto header = base::load_record<FlashLayoutTableHeader>(table);
    LOG_INFO("frGetFlashRegion() FLT version=%u, length=%u, first bytes=%s, regions=%zu", header.fltVersion,
             header.fltLength, base::hex_pairs(base::Bytes(table).first(4), " ").c_str(),
             header.fltLength / sizeof *entry);
    if (entry->size > kLargestRegion) return CNA_STATUS_NO_MEMORY;
    content.resize(entry->size);
    const CV_STATUS status = nic::cv_r7v_read_flash_region(ifname, region, content);
    if (status) content.clear();
    return cnaCVStatusToCNAStatus(status);
}

CNA_STATUS boot_versions_in(base::Bytes chain, AccessMode back_end, BootVersions& versions) {
    const char* caller = back_end == AccessMode::Sd ? "sdGetNicBootVersions" : "frGetNicBootVersions";
    base::RomWalk walk(chain);
    while (const auto image = walk.next()) {
        std::string* const by_code[] = {&versions.pxe, &versions.fcode, nullptr, &versions.efi};
        if (by_code[image->code])
            *by_code[image->code] = version_text(*image, back_end);
        else
            LOG_INFO("%s() - Unknown Image Type", caller);
    }
    if (walk.complete()) return CNA_STATUS_OK;
    LOG_ERROR("%s() - cnaGetHeaderAndData returned error", caller);
    return CNA_STATUS_FLASH_DATA;
}

CNA_STATUS sdGetNicBootVersions(Port& port, BootVersions& versions) {
    std::vector<u8> chain;
    if (CNA_STATUS status = sdGetPortDeviceHandle(port)) return status;
    if (CNA_STATUS status = cnaGetFlashRegion(*port.device, kRegionNicBoot, chain)) return status;
    return boot_versions_in(chain, AccessMode::Sd, versions);
}

CNA_STATUS frGetNicBootVersions(Port& port, BootVersions& versions) {
    return with_interface(Use::Reads, port, [&] {
        std::vector<u8> chain(kBootRegionSize);
        const CV_STATUS status = read_boot_headers(port.netCfgGuid, chain);
        if (!status) return boot_versions_in(chain, AccessMode::Fr, versions);
        LOG_WARNING("frGetNicBootVersions() - read_boot_headers( 0x%X, %u ) failed with error %u",
                    kRegionNicBoot, kBootRegionSize, status);
        return CNA_STATUS_FLASH_DATA;
    });
}
