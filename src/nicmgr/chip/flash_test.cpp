#include "nicmgr/chip/flash_test.h"

#include <cstdio>

#include "base/host.h"
#include "base/text.h"
#include "nicmgr/chip/regions.h"

namespace nic {

namespace {
struct TestForm {
    u8 passes;  // each fills the region with its own number
    bool shows_differences;
};

void show_differences(base::Bytes written, base::Bytes read) {
    std::printf("buffer comaprision failed\n");  // as scripts know it
    for (u32 index = 0; index < written.size() / 4; ++index) {
        const auto wanted = static_cast<i32>(base::load_le32(written, index * 4));
        const auto found = static_cast<i32>(base::load_le32(read, index * 4));
        if (wanted != found)
            std::printf("index %d write %d read %d\n", static_cast<int>(index), wanted, found);
    }
}

TestResult run_passes(Interface ifname, TestForm form, std::size_t size, u64& elapsed_us) {
    for (u8 pass = 0; pass < form.passes; ++pass) {
        const std::vector<u8> written(size, pass);
        std::vector<u8> read(size);
        const u64 start = base::host::now_us();
        if (cv_r7v_write_flash_region(ifname, kRegionScratch, written) != CV_OK) return kTestWriteFailed;
        if (cv_r7v_read_flash_region(ifname, kRegionScratch, read) != CV_OK) return kTestReadFailed;
        elapsed_us += base::host::now_us() - start;
        if (read == written) continue;
        if (form.shows_differences) show_differences(written, read);
        return kTestDataDiffer;
    }
    return kTestPassed;
}

CV_STATUS test_flash(Interface ifname, TestForm form, u32& result, std::string& text) {
    std::vector<u8> saved;
    if (CV_STATUS status = read_whole_region(ifname, kRegionScratch, saved)) return status;
    u64 elapsed_us = 0;
    result = run_passes(ifname, form, saved.size(), elapsed_us);
    const bool restored = cv_r7v_write_flash_region(ifname, kRegionScratch, saved) == CV_OK;
    if (result != kTestPassed) return CV_OK;
    if (!restored) result = kTestRestoreFailed;
    text = base::format("Flash test: Region: 0x%0x :Average Time (Per %dk write/read Operation): %f Sec",
                        kRegionScratch, static_cast<int>(saved.size() / 1024),
                        static_cast<double>(elapsed_us) / form.passes / 1e6);
    return CV_OK;
}
}  // namespace

CV_STATUS cv_r7v_eeprom_test(Interface ifname, u32& result, std::string& text) {
    return test_flash(ifname, {1, false}, result, text);
}

CV_STATUS cv_orvell_eeprom_test(Interface ifname, u32& result, std::string& text) {
    return test_flash(ifname, {16, true}, result, text);
}

}  // namespace nic
