// An adapter function behind the flash-update library's callbacks: its flash regions in memory, what was done
// to them, and what is to fail.
#pragma once
#include <map>
#include <string>
#include <vector>

#include "flash_update.h"
#include "tests/support/image_builder.h"

namespace support {

class FlashAdapter {
  public:
    // Registers the callbacks; one adapter at a time. Regions are filled as a maker would: blank but for a
    // VPD.
    FlashAdapter(u16 device, std::vector<_cvfu_flash_layout_table_region> layout);
    // With the regions that an image for the family fills, and 0x1000 bytes of room behind boot code.
    explicit FlashAdapter(u16 device);

    CVFU_STATUS update(const std::vector<u8>& file, int chip_revision);

    u16 device;
    std::vector<_cvfu_flash_layout_table_region> layout;
    std::map<u32, std::vector<u8>> regions;
    u32 firmware[3] = {5, 4, 1};  // that runs

    int fails_to_read = -1, fails_to_write = -1;  // region codes
    bool has_layout = true;

    std::vector<u32> written;  // in order
    std::vector<int> stages;   // told to the progress handler
    std::vector<std::string> log;
    bool logged(std::string_view part) const;
};

// Vital product data with keywords of two letters and their texts.
std::vector<u8> build_vpd(const std::vector<std::pair<std::string, std::string>>& keywords, std::size_t size);

}  // namespace support
