// An adapter's flash as the FC device-management library shows it. The engine is linked with that library and
// libnicmgr loads it, so each fills a table with its calls.
#pragma once
#include <functional>
#include <optional>
#include <vector>

#include "base/bytes.h"
#include "base/outside/sdm.h"
#include "flash/lib/log.h"

namespace flash {

struct FcCalls {
    decltype(&SDGetErrorString) GetErrorString;
    decltype(&SDGetOptionRomLayout) GetOptionRomLayout;
    decltype(&SDGetOptionRomEx) GetOptionRomEx;
    decltype(&SDUpdateOptionRomEx) UpdateOptionRomEx;
    decltype(&SDUpdateOptionRomEx2) UpdateOptionRomEx2;
    // For the online update of Tamber adapters only.
    decltype(&SDGetFlashUpdateCapabilities) GetFlashUpdateCapabilities = nullptr;
    decltype(&SDStartFlashUpdate) StartFlashUpdate = nullptr;
    decltype(&SDSendFlashUpdateFWAttributes) SendFlashUpdateFWAttributes = nullptr;
    decltype(&SDEndFlashUpdate) EndFlashUpdate = nullptr;
    decltype(&SDOnlineActivateFlashUpdate) OnlineActivateFlashUpdate = nullptr;
};

struct FlashLayout {
    struct Region {
        u32 code, size;
    };
    std::vector<Region> regions;  // in the adapter's order

    std::optional<u32> size_of(u32 code) const;  // of the first region with the code
};

// The three writers of a region. All wait while the adapter is still busy with a reset, up to five minutes.
enum class RomWriter {
    Ex,   // waits for the MPI processor only; passes SDM_WRITTEN_NOT_RESET on
    Ex2,  // takes SDM_WRITTEN_NOT_RESET for success
    Ex3,  // passes it on
};

// Calls again while the adapter is busy with a reset, up to five minutes. The last status.
u32 when_ready(const std::function<u32()>& call);

// Results are the library's status words.
struct FcFlash {
    const FcCalls& calls;
    const Logs& logs;
    u32 handle;

    u32 read_layout(FlashLayout& layout) const;
    u32 read(u32 region, base::MutableBytes content) const;  // asks once more when the answer breaks off
    u32 write(RomWriter writer, u32 region, base::Bytes content, bool no_reset) const;
    // What a write of `fresh` over `old` ended with, once nothing is lost. One that failed can have arrived
    // all the same: a success. One that was cut is undone. A good status is passed on.
    u32 settle(u32 status, RomWriter writer, u32 region, base::Bytes old, base::Bytes fresh) const;
    u32 AppActivateOnlineFlashUpdate() const;  // waits for a pending reset up to ten minutes

    const char* text_of(u32 status) const { return calls.GetErrorString(status); }
};

}  // namespace flash
