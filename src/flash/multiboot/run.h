// One update of one adapter, in the steps that all families share. A step answers a result when the update
// ends there.
#pragma once
#include <map>

#include "flash/multiboot/image.h"

namespace flash::multiboot {

using Stop = std::optional<UpdateResult>;

void pause(unsigned seconds);

class Run {
  public:
    Run(const Driver& driver, const Adapter& adapter, const Request& request);

    Stop read_layout();
    // Keeps the BIOS settings for the steps that carry them over, from the regions that `source_of` tells.
    Stop read_boot_code(const std::function<u32(u32)>& source_of = std::identity());
    // A file without a component for `needed` is refused, too.
    Stop validate(const std::function<u32(u32)>& target_of = std::identity(), u32 needed = kRegionNone);
    void announce() const;

    // What may still keep a finished region from being written: 0, or a status word of the library.
    using Gate = std::function<u32(const Write&, base::Bytes content)>;
    Stop write_regions(const Gate& gate = nullptr);
    // One write, as a line of the progress where there is a text. 0, or a status word of the library. After a
    // failure the region holds `old` again, where that is given, or all of `content`.
    u32 write(const char* text, RomWriter writer, u32 region, base::Bytes content, base::Bytes old = {});

    UpdateResult failure(int status, u32 library_status) const;
    UpdateResult complete() const;
    UpdateResult finish(UpdateResult result) const;  // the last line of the log

    const Driver& driver;
    const Adapter& adapter;
    const Progress& progress;
    FlashLayout layout;
    Image image;
    bool no_reset;      // as the next write asks; stays on once the library has left out a reset
    bool needs_reboot;  // to run what was written
    int written = 0;    // regions
    int vpd_status = 0;
    bool lacks_vpd = false;     // one that the board needs was blank before
    bool has_lost_vpd = false;  // a failed write has damaged one

  private:
    struct BootCode {
        u32 region;
        std::vector<u8> content;
    };

    void find_settings(u32 code, BootCode& held) const;
    UpdateResult refusal(int status) const;
    UpdateResult incomplete() const;  // "Not all regions updated"
    UpdateResult settings_lost(const Step& step) const;
    bool brings_all_regions() const;
    bool make_content(const Write& write);
    Stop write_region(const Write& write, const Gate& gate);

    LogScope log_;
    const Request& request_;
    std::vector<u8> content_;
    std::map<u32, BootCode> boot_code_;  // as it was before the update, by the steps' codes
    std::vector<Write> writes_;
};

// Runs an update; without memory it ends where it is.
UpdateResult run_update(const Driver& driver, const Adapter& adapter, const Request& request,
                        const std::function<UpdateResult(Run&)>& steps);

}  // namespace flash::multiboot
