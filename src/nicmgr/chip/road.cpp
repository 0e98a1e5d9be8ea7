#include "nicmgr/chip/road.h"

#include "nicmgr/chip/serial_flash.h"
#include "nicmgr/driver/queries.h"

namespace nic {

namespace {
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
}  // namespace

std::unique_ptr<Road> orvell_road(Interface ifname) { return std::make_unique<OverDriver>(ifname); }

// Newer R7V drivers have flash commands of their own, and say so by their interface version.
std::unique_ptr<Road> r7v_road(Interface ifname) {
    cna_sriov_ioctl_ver_t version;
    if (cv_check_ioctl_version(ifname, version) == CV_OK && version.major != 0) return orvell_road(ifname);
    return std::make_unique<OverRegisters>(ifname);
}

CV_STATUS replace_sectors(Road& road, u32 address, base::Bytes sectors) {
    for (u32 at = 0; at < sectors.size(); at += kFlashSector)
        if (CV_STATUS status = road.erase(address + at)) return status;
    return road.program(address, sectors);
}

}  // namespace nic
