// An adapter function behind the flash-update library's callbacks: a new chip of the simulated machine, what
// was done to its flash, and what is to fail.
#pragma once
#include <map>
#include <optional>
#include <string>
#include <vector>

#include "flash_update.h"
#include "tests/support/clock.h"
#include "tests/support/image_builder.h"

// What the library asked its host for.
struct HostCall {
    enum What { Layout, Version, Read, Write } what;
    u32 region = 0;
    bool operator==(const HostCall&) const = default;
};

class FlashAdapter {
  public:
    // Only the last adapter that was made is registered.
    explicit FlashAdapter(u16 device, u16 chip_revision = 0);  // 0: the usual one
    ~FlashAdapter();
    FlashAdapter(const FlashAdapter&) = delete;

    CVFU_STATUS update(const std::vector<u8>& file);
    CVFU_STATUS read_back(const std::vector<u8>& file);  // 0 in the engine's build, which has none

    // Replaces a region, and its row in the layout.
    void give(u32 region, std::vector<u8> content);

    u16 device;
    Family family;
    sim::ChipFacts chip;
    std::vector<_cvfu_flash_layout_table_region> layout;
    std::map<u32, std::vector<u8>> regions;
    u32 firmware[3] = {5, 4, 1};  // that runs

    std::optional<HostCall> fails;        // each such call
    std::optional<std::size_t> fails_at;  // the call with this number
    CVFU_STATUS failure = 1;              // what it answers
    bool failed_write_erases = false;     // all but the beginning of its region

    std::optional<u32> layout_size;  // what the host says of its table, if not the truth

    std::vector<HostCall> calls;
    std::vector<int> stages;  // told to the progress handler
    std::vector<std::string> log;
    bool logged(std::string_view part) const;
    std::vector<u32> written() const;  // region codes, in order
};

// Vital product data with keywords of two letters and their texts.
using Keywords = std::vector<std::pair<std::string, std::string>>;
std::vector<u8> build_vpd(const Keywords& keywords, std::size_t size = 0x400);
// The text of a keyword; empty without it.
std::string keyword(base::Bytes vpd, std::string_view name);
