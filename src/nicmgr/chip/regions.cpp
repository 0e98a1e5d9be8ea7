#include "nicmgr/chip/regions.h"

#include <memory>

#include "nicmgr/chip/serial_flash.h"
#include "nicmgr/driver/queries.h"

namespace nic {

namespace {
// A way to the bytes of a flash. Each has its own statuses for what goes wrong on it.
class Road {
  public:
    virtual ~Road() = default;
    virtual CV_STATUS read(u32 address, base::MutableBytes data) = 0;
    virtual CV_STATUS erase(u32 address) = 0;  // one sector
    virtual CV_STATUS program(u32 address, base::Bytes data) = 0;
    virtual CV_STATUS no_region(CV_STATUS reason) const { return reason; }

    // Only where the library itself sees to the write protection.
    virtual CV_STATUS check_protection() { return CV_OK; }
    virtual CV_STATUS unprotect() { return CV_OK; }
    virtual void protect() {}
};

class OverRegisters : public Road {
  public:
    explicit OverRegisters(Interface ifname) : flash_(ifname) {}

    CV_STATUS read(u32 address, base::MutableBytes data) override {
        return flash_.read_flash_to_mem(address, data) == CV_OK ? CV_OK : CV_FLASH_READ_FAILED;
    }
    CV_STATUS erase(u32 address) override { return written(flash_.rom_se(address)); }
    CV_STATUS program(u32 address, base::Bytes data) override {
        return written(flash_.write_flash_from_mem(address, data) == CV_OK);
    }
    CV_STATUS no_region(CV_STATUS) const override { return CV_BAD_LAYOUT; }
    CV_STATUS check_protection() override {
        return flash_.check_flash_lock() == CV_OK ? CV_OK : CV_FLASH_READ_FAILED;
    }
    CV_STATUS unprotect() override { return written(flash_.flash_unlock()); }
    void protect() override { flash_.flash_lock(); }

  private:
    static CV_STATUS written(bool done) { return done ? CV_OK : CV_FLASH_WRITE_FAILED; }
    SerialFlash flash_;
};

class OverDriver : public Road {
  public:
    explicit OverDriver(Interface ifname) : device_(Device::node(ifname)) {}

    // From one sector's length on, the driver is asked for whole chunks only.
    CV_STATUS read(u32 address, base::MutableBytes data) override {
        std::vector<u8> chunk(std::min<std::size_t>(data.size(), kFlashSector));
        for (u32 at = 0; at < data.size(); at += kFlashSector) {
            if (CV_STATUS status = send(kReadFlash, address + at, chunk.data(), chunk.size())) return status;
            std::copy_n(chunk.begin(), std::min(chunk.size(), data.size() - at), &data[at]);
        }
        return CV_OK;
    }
    CV_STATUS erase(u32 address) override {
        return send(kEraseFlashSector, address / kFlashSector, nullptr, 0);
    }
    CV_STATUS program(u32 address, base::Bytes data) override {
        for (u32 at = 0; at < data.size(); at += kFlashSector)
            if (CV_STATUS status = send(kWriteFlash, address + at, const_cast<u8*>(&data[at]),
                                        std::min<std::size_t>(kFlashSector, data.size() - at)))
                return status;
        return CV_OK;
    }

  private:
    CV_STATUS send(NicCommand command, u32 place, u8* bytes, std::size_t size) const {
        cvcnic_ioctl_data_t data = {
            .cmd = command, .off = place, .size = static_cast<u32>(size), .ptr = bytes};
        return device_.command(data) == CV_OK ? CV_OK : CV_DEVICE_FAILED;
    }
    const Device device_;
};

std::unique_ptr<Road> orvell_road(Interface ifname) { return std::make_unique<OverDriver>(ifname); }

// Newer R7V drivers have flash commands of their own, and say so by their interface version.
std::unique_ptr<Road> r7v_road(Interface ifname) {
    cna_sriov_ioctl_ver_t version;
    if (cv_check_ioctl_version(ifname, version) == CV_OK && version.major != 0) return orvell_road(ifname);
    return std::make_unique<OverRegisters>(ifname);
}

CV_STATUS read_table(Road& road, std::vector<u8>& table) {
    std::vector<u8> bytes(sizeof(FlashLayoutTableHeader));
    if (CV_STATUS status = road.read(FlashLayoutAddress, bytes)) return status;
    bytes.resize(bytes.size() + base::load_record<FlashLayoutTableHeader>(bytes).fltLength);
    if (CV_STATUS status = road.read(FlashLayoutAddress, bytes)) return status;
    table = std::move(bytes);
    return CV_OK;
}

// Addresses wrap around at the end of the flash: an entry of a damaged table would lead into other regions.
bool lies_in_flash(const FlashLayoutTableEntry& entry) {
    return u64{entry.begin_address} + entry.size <= kAddressableFlash;
}

CV_STATUS find_region(Road& road, u32 region, FlashLayoutTableEntry& entry) {
    std::vector<u8> table;
    if (CV_STATUS status = read_table(road, table)) return road.no_region(status);
    const auto found = base::find_flash_region(table, region);
    if (!found) return road.no_region(CV_NOT_LISTED);
    entry = *found;
    return lies_in_flash(entry) ? CV_OK : CV_BAD_LAYOUT;
}

CV_STATUS read_region_from(Road& road, u32 region, u32 offset, base::MutableBytes data) {
    FlashLayoutTableEntry entry;
    if (CV_STATUS status = find_region(road, region, entry)) return status;
    if (u64{entry.begin_address} + offset + data.size() > kAddressableFlash) return CV_BAD_LAYOUT;
    return road.read(entry.begin_address + offset, data);
}
CV_STATUS read_region(Road& road, u32 region, base::MutableBytes data) {
    return read_region_from(road, region, 0, data);
}

CV_STATUS replace_sectors(Road& road, u32 address, base::Bytes sectors) {
    for (u32 at = 0; at < sectors.size(); at += kFlashSector)
        if (CV_STATUS status = road.erase(address + at)) return status;
    return road.program(address, sectors);
}

// After a failed write. What else the erased sectors held (VPD, addresses, the layout table) is nowhere but
// in `old`, and repeating the write would not bring it back.
void put_back(Road& road, u32 address, base::Bytes old) {
    std::vector<u8> now(kFlashSector);
    for (u32 at = 0; at < old.size(); at += kFlashSector) {
        const base::Bytes sector = old.subspan(at, kFlashSector);
        if (road.read(address + at, now) != CV_OK || !std::ranges::equal(now, sector))
            replace_sectors(road, address + at, sector);
    }
}

// Flash is erased in whole sectors, and small regions share theirs.
CV_STATUS write_region(Road& road, u32 region, base::Bytes data) {
    if (CV_STATUS status = road.check_protection()) return status;
    FlashLayoutTableEntry entry;
    if (CV_STATUS status = find_region(road, region, entry)) return status;
    if (entry.size == 0 || data.size() > entry.size) return CV_BAD_LAYOUT;

    const u32 first = entry.begin_address / kFlashSector;
    const u32 last = (entry.begin_address + entry.size - 1) / kFlashSector;
    const u32 address = first * kFlashSector;
    std::vector<u8> old((last - first + 1) * kFlashSector);
    if (CV_STATUS status = road.read(address, old)) return status;
    std::vector<u8> sectors = old;
    base::store_bytes(sectors, entry.begin_address % kFlashSector, data);

    CV_STATUS status = road.unprotect();
    if (status == CV_OK && (status = replace_sectors(road, address, sectors))) put_back(road, address, old);
    if (status != CV_OK) road.protect();  // after a good write it stays unprotected
    return status;
}

CV_STATUS cv_r7_read_flash_region(Interface ifname, u32 region, base::MutableBytes data) {
    constexpr std::pair<FlashRegionCode, u32> r7_flash_layout_table[] = {
        {kRegionUserInfo, kR7BoardData}, {kRegionAdapterVpd, kR7Vpd}, {kRegionBoardConfig, kR7BoardConfig}};
    for (auto [code, address] : r7_flash_layout_table)
        if (code == region) return SerialFlash(ifname).cv_r7_get_tkm_flash_block(address, data);
    return CV_BAD_LAYOUT;
}

template <auto road, auto operation, typename... Arguments>
CV_STATUS over(Interface ifname, Arguments... arguments) {
    return operation(*road(ifname), arguments...);
}
}  // namespace

constinit const ByFamily<std::vector<u8>&> cv_r7v_get_flt = {nullptr, over<r7v_road, read_table>,
                                                             over<orvell_road, read_table>};
constinit const ByFamily<u32, base::MutableBytes> cv_r7v_read_flash_region = {
    cv_r7_read_flash_region, over<r7v_road, read_region>, over<orvell_road, read_region>};
constinit const ByFamily<u32, u32, base::MutableBytes> read_flash_region_from = {
    nullptr, over<r7v_road, read_region_from>, over<orvell_road, read_region_from>};
constinit const Action<u32, base::Bytes> cv_r7v_write_flash_region = {nullptr, over<r7v_road, write_region>,
                                                                      over<orvell_road, write_region>};

CV_STATUS change_flash_region(Interface ifname, u32 region, base::Bytes data) {
    std::vector<u8> stored(data.begin(), data.end());
    for (u8& byte : stored) byte = ~byte;  // the read of an unknown chip leaves it, and it must differ then
    if (CV_STATUS status = cv_r7v_read_flash_region(ifname, region, stored)) return status;
    return std::ranges::equal(stored, data) ? CV_OK : cv_r7v_write_flash_region(ifname, region, data);
}

CV_STATUS cv_get_flash_region_size(Interface ifname, u32 region, u32& size) {
    if (CV_STATUS status = refuse_r7(ifname)) return status;
    std::vector<u8> table;
    if (cv_r7v_get_flt(ifname, table) != CV_OK) return CV_BAD_LAYOUT;
    const auto entry = base::find_flash_region(table, region);
    if (!entry || !lies_in_flash(*entry)) return CV_BAD_LAYOUT;
    size = entry->size;
    return CV_OK;
}

CV_STATUS read_whole_region(Interface ifname, u32 region, std::vector<u8>& content) {
    u32 size = 0;
    if (CV_STATUS status = cv_get_flash_region_size(ifname, region, size)) return status;
    content.assign(size, 0);
    return cv_r7v_read_flash_region(ifname, region, content);
}

}  // namespace nic
