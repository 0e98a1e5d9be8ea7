#include "flash/multiboot/fc_flash.h"

#include "base/host.h"
#include "base/patience.h"
#include "base/settle.h"

namespace flash {

using namespace std::chrono_literals;

namespace {
constexpr std::chrono::seconds kBetweenCalls{10};  // while the adapter is being reset

bool is_written(u32 status) { return status == SDM_OK || status == SDM_WRITTEN_NOT_RESET; }
}  // namespace

u32 when_ready(const std::function<u32()>& call) {
    base::Patience patience(kBetweenCalls);
    u32 status;
    do status = call();
    while ((status == SDM_BUSY || status == SDM_UNKNOWN) && patience.wait());
    return status;
}

std::optional<u32> FlashLayout::size_of(u32 code) const {
    auto found = std::ranges::find(regions, code, &Region::code);
    return found == regions.end() ? std::nullopt : std::optional(found->size);
}

u32 FcFlash::read_layout(FlashLayout& layout) const {
    constexpr u32 kMostRegions = 4096;
    layout.regions.clear();
    SDM_OPT_ROM_LAYOUT probe{};  // has no room, so its status means nothing once it has learnt the count
    const u32 probed = calls.GetOptionRomLayout(handle, 0, &probe);
    const u32 room = std::min(probe.NoOfRegions, kMostRegions);

    std::vector<u32> words(2 + 2 * std::max(room, 1u));  // size and count, then the rows
    words[1] = room;
    auto* record = reinterpret_cast<SDM_OPT_ROM_LAYOUT*>(words.data());
    if (u32 status = calls.GetOptionRomLayout(handle, 0, record)) return status;
    if (words[1] > room) return room == 0 && probed != SDM_OK ? probed : SDM_BUFFER_TOO_SMALL;
    for (u32 i = 1; i <= words[1]; ++i) layout.regions.push_back({words[2 * i], words[2 * i + 1]});
    return SDM_OK;
}

u32 FcFlash::read(u32 region, base::MutableBytes content) const {
    auto ask = [&] {
        u8 none = 0;  // the library wants a buffer even for an empty region
        return calls.GetOptionRomEx(handle, 0, content.empty() ? &none : content.data(),
                                    static_cast<u32>(content.size()), region);
    };
    // An answer can break off and pass for a success. It has zeros at its end, as a region hardly ever has.
    constexpr std::size_t kEnd = 16;
    const u32 status = ask();
    const base::Bytes end = content.last(std::min(content.size(), kEnd));
    const bool may_be_cut = std::ranges::all_of(end, [](u8 byte) { return byte == 0; });
    return status == SDM_OK && may_be_cut ? ask() : status;
}

u32 FcFlash::write(RomWriter writer, u32 region, base::Bytes content, bool no_reset) const {
    constexpr const char* kNames[] = {"AppUpdateOptionRomEx", "AppUpdateOptionRomEx2",
                                      "AppUpdateOptionRomEx3"};
    const char* name = kNames[static_cast<int>(writer)];
    const bool is_older = writer == RomWriter::Ex;
    const auto call = is_older ? calls.UpdateOptionRomEx : calls.UpdateOptionRomEx2;
    LogScope scope(logs);
    u32 status = SDM_OK;
    auto log = [&](const char* what) { trace("%s: %s (0x%x - %s)\n", name, what, status, text_of(status)); };
    base::Patience patience(kBetweenCalls);
    do {
        trace("%s: Calling SDUpdateOptiomRom2\n", name);
        status =
            call(handle, no_reset, const_cast<u8*>(content.data()), static_cast<u32>(content.size()), region);
        if (status == SDM_BUSY)
            log("Waiting for mpi reset");
        else if (status == SDM_UNKNOWN && !is_older)
            log("Waiting for KXP reset");
        else
            break;
    } while (patience.wait());
    if (status == SDM_WRITTEN_NOT_RESET)
        log("Reset disabled by API");
    else if (status != SDM_OK)
        trace("%s: SDUpdateOptionRomEx%s returns (0x%x - %s).\n", name, is_older ? "" : "2", status,
              text_of(status));
    return writer == RomWriter::Ex2 && status == SDM_WRITTEN_NOT_RESET ? SDM_OK : status;
}

u32 FcFlash::settle(u32 status, RomWriter writer, u32 region, base::Bytes old, base::Bytes fresh) const {
    if (is_written(status)) return status;
    const bool arrived = base::has_arrived(
        old, fresh,
        [&](base::MutableBytes present) {
            return when_ready([&] { return read(region, present); }) == SDM_OK;
        },
        [&](base::Bytes content) { return is_written(write(writer, region, content, true)); });
    return arrived ? SDM_OK : status;
}

u32 FcFlash::AppActivateOnlineFlashUpdate() const {
    constexpr char kName[] = "AppActivateOnlineFlashUpdate";
    LogScope scope(logs);
    constexpr int kMostCalls = 30;
    u32 status = SDM_OK;
    for (int attempt = 1; attempt <= kMostCalls; ++attempt) {
        trace("%s: Calling SDOnlineActivateFlashUpdate\n", kName);
        status = calls.OnlineActivateFlashUpdate(handle, 0);
        if (status != SDM_BUSY && status != SDM_UNKNOWN) break;
        trace("%s: Waiting for reset, attempt %d (0x%x - %s)\n", kName, attempt, status, text_of(status));
        base::host::wait(20s);
    }
    if (status == SDM_WRITTEN_NOT_RESET)
        trace("%s: Reset disabled by API (0x%x - %s)\n", kName, status, text_of(status));
    else if (status != SDM_OK)
        trace("%s: Error (0x%x - %s).\n", kName, status, text_of(status));
    return status;
}

}  // namespace flash
