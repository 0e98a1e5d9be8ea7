// An adapter function behind the flash-update library's callbacks: its flash regions in memory, what was done
// to them, and what is to fail.
#pragma once
#include <map>
#include <string>
#include <vector>

#include "flash_update.h"
#include "tests/support/image_builder.h"

class FlashAdapter {
  public:
    // With a region for each component of its family's images, blank but for the VPD. Only the
    // last adapter that was made is registered.
    explicit FlashAdapter(u16 device);
    ~FlashAdapter();
    FlashAdapter(const FlashAdapter&) = delete;

    CVFU_STATUS update(const std::vector<u8>& file);

    u16 device;
    Family family;
    int chip_revision;
    std::vector<_cvfu_flash_layout_table_region> layout;
    std::map<u32, std::vector<u8>> regions;
    u32 firmware[3] = {5, 4, 1};  // that runs

    u32 fails_to_read = 0, fails_to_write = 0;  // region codes
    bool has_layout = true;

    std::vector<u32> written;  // region codes, in order
    std::vector<int> stages;   // told to the progress handler
    std::vector<std::string> log;
    bool logged(std::string_view part) const;
};

// Time that the library has waited, in seconds.
u64 seconds_waited();

// Vital product data with keywords of two letters and their texts.
using Keywords = std::vector<std::pair<std::string, std::string>>;
std::vector<u8> build_vpd(const Keywords& keywords, std::size_t size = 0x400);
// The text of a keyword; empty without it.
std::string keyword(base::Bytes vpd, std::string_view name);
