// Readings and tests of an adapter: dumps, traces, temperature, transceiver, link quality, loopback.
#include <cstring>
#include <filesystem>

#include "base/file.h"
#include "base/text.h"
#include "sim/cvsdm_cna_provider/door.h"
#include "sim/machine/card/cards.h"

using namespace sdm;

namespace {
// A reading whose content is a file named in the description.
std::vector<u8> content_of(const sim::Record& port, std::string_view key) {
    const std::string path(port.text(key));
    auto content = base::file::read(path);
    if (!content) sim::give_up(port.name() + " names a file that cannot be read: " + path);
    return *content;
}

std::vector<u8> dump_of(const sim::Record& port) {
    if (!port.text("dumpfile").empty()) return content_of(port, "dumpfile");
    std::vector<u8> dump(0x4000);
    base::store_text(dump, 0, "CRVN");
    for (std::size_t i = 4; i < dump.size(); ++i) dump[i] = static_cast<u8>(i * 7 + (i >> 8));
    return dump;
}

std::vector<u8> trace_of(const sim::Record& port) {
    if (port.text("trace") != "stock") return content_of(port, "trace");
    std::string events;
    for (int i = 0; i < 64; ++i)
        events += base::format("%08X frame %s\n", i * 125, i % 2 ? "received" : "sent");
    return {events.begin(), events.end()};
}

struct LoopResult {
    enum : u16 { kGood = 1, kBadParameter, kLoopDown, kErrors } verdict;
    u16 crc_errors = 0, disparity_errors = 0, frame_length_errors = 0;
};

// The key `loopback` has a word for each attempt, of which the last one stays: ok, corrupt (a bit of the data
// turns), errors (of all three kinds), or nonsense (a verdict that there is not).
LoopResult next_attempt(sim::Session& session, sim::Record& port) {
    const std::string words(port.text("loopback")), word = words.substr(0, words.find(','));
    if (word != words) {
        port.set("loopback", words.substr(word.size() + 1));
        session.changed();
    }
    if (word == "corrupt") return {LoopResult::kErrors, 1};
    if (word == "errors") return {LoopResult::kErrors, 1, 2, 3};
    return {word == "nonsense" ? decltype(LoopResult::verdict){77} : LoopResult::kGood};
}

// What is sent comes back, as long as there is a link or a plug. Without a result block the status tells.
u32 loop(const char* name, u32 handle, const void* out, u32 out_length, void* in, u32 in_length, u32 mode,
         void* result140) {
    constexpr u32 kInternal = 0xF0, kExternal = 0xF2;
    return on_port(
        Call(name, {}, out_length, mode), handle, [&](sim::Session& session, sim::Port port) -> u32 {
            if (!out || !in) return SDM_INVALID_PARAMETER;
            LoopResult result = {LoopResult::kBadParameter};
            if (!result140 || (mode >= kInternal && mode <= kExternal))
                result = mode == kExternal && !port.is_up() ? LoopResult{LoopResult::kLoopDown}
                                                            : next_attempt(session, *port.physical);
            if (result.verdict == LoopResult::kGood || result.verdict == LoopResult::kErrors) {
                std::vector<u8> data(static_cast<const u8*>(out), static_cast<const u8*>(out) + out_length);
                if (result.crc_errors && !data.empty()) data[data.size() / 2] ^= 0x10;
                fill(session, in, in_length, data);
            }
            if (!result140) return result.verdict == LoopResult::kGood ? SDM_OK : SDM_UNKNOWN;
            std::memset(result140, 0, 140);
            std::memcpy(result140, &result, sizeof result);
            return SDM_OK;
        });
}
}  // namespace

u32 SDGetFwDump(u32 handle, u16, void* buffer, u32* size) {
    Call call("SDGetFwDump", {}, size ? std::optional<u64>(*size) : std::nullopt);
    return on_port(call, handle, [&](sim::Session& session, sim::Port port) -> u32 {
        if (!buffer || !size) return SDM_INVALID_PARAMETER;
        std::string_view kind = port.physical->text("dump");
        if (kind == "none") return SDM_NO_DUMP;
        if (kind == "big") return SDM_DRIVER_MEMORY;
        std::vector<u8> dump = dump_of(*port.physical);
        if (kind == "file") {  // the caller reads it and removes it
            std::string path = session->place("state/fwdump." + port.name());
            sim::write_file(path, dump);
            if (*size <= path.size()) return SDM_BUFFER_TOO_SMALL;
            fill(session, buffer, *size, base::bytes_of(path));
            return SDM_DUMP_IN_FILE;
        }
        u32 room = *size;
        *size = static_cast<u32>(dump.size());
        if (room < dump.size()) return SDM_BUFFER_TOO_SMALL;
        fill(session, buffer, room, dump);
        return SDM_OK;
    });
}

u32 SDGetTraceBuffer(u32 handle, void* buffer, u32* length) {
    return on_port("SDGetTraceBuffer", handle, [&](sim::Session& session, sim::Port port) -> u32 {
        if (!buffer || !length) return SDM_INVALID_PARAMETER;
        if (port.physical->text("trace").empty() || port.physical->lacks("trace")) return SDM_NOT_SUPPORTED;
        *length = fill(session, buffer, *length, trace_of(*port.physical));
        return SDM_OK;
    });
}

u32 SDReadSerdesParams(u32 handle, char* text, u32 size) {
    return on_port("SDReadSerdesParams", handle, [&](sim::Session& session, sim::Port port) -> u32 {
        if (!text || size == 0) return SDM_INVALID_PARAMETER;
        std::string_view parameters = port.physical->text("serdes");
        if (parameters.empty() || parameters == "none") return SDM_NOT_SUPPORTED;
        fill(session, text, size, base::bytes_of(parameters.substr(0, size - 1)));
        return SDM_OK;
    });
}

u32 SDGetBoardTemp(u32 handle, u16, void* buffer64, u32 size) {
    return on_port("SDGetBoardTemp", handle, [&](sim::Session& session, sim::Port port) -> u32 {
        if (!buffer64) return SDM_INVALID_PARAMETER;
        if (size < 4) return SDM_BUFFER_TOO_SMALL;
        if (port.physical->lacks("temp")) return SDM_NOT_SUPPORTED;
        std::vector<std::string> parts = base::split(port.physical->text("temp"), '.');
        parts.resize(2);
        std::vector<u8> reading(4);
        bool freezing = parts[0].starts_with('-');
        u16 degrees = static_cast<u16>(base::parse_number(parts[0].substr(freezing)).value_or(0));
        base::store_le16(reading, 0, static_cast<u16>(freezing ? -degrees : degrees));
        base::store_le16(reading, 2, static_cast<u16>(base::parse_number(parts[1]).value_or(0)));
        fill(session, buffer64, size, reading);
        return SDM_OK;
    });
}

u32 SDGetSFPData(u32 handle, u16, void* buffer512, u32 size) {
    return on_port("SDGetSFPData", handle, [&](sim::Session& session, sim::Port port) -> u32 {
        if (!buffer512) return SDM_INVALID_PARAMETER;
        if (port.physical->lacks("sfp")) return SDM_NOT_SUPPORTED;
        sim::PortChip chip = chip_of(session, *port.physical);
        fill(session, buffer512, size, chip.chip.read(chip.places.transceiver));
        return SDM_OK;
    });
}

u32 SDSendElsEcho(u32 handle, u16, u32, u32, u32, u32, u32* response_size) {
    return on_port("SDSendElsEcho", handle, [&](auto&, sim::Port port) -> u32 {
        if (!response_size) return SDM_INVALID_PARAMETER;
        constexpr u32 kEchoPayload = 252;
        *response_size = port.is_up() ? kEchoPayload : 0;
        return port.is_up() ? SDM_OK : SDM_UNKNOWN;
    });
}

u32 SDGetBBCRData(u32 handle, u16, void* buffer5) {
    return on_port("SDGetBBCRData", handle, [&](auto&, sim::Port port) -> u32 {
        if (!buffer5) return SDM_INVALID_PARAMETER;
        if (port.physical->lacks("bbcr")) return SDM_NOT_SUPPORTED;
        if (!port.is_up()) return SDM_UNKNOWN;
        std::vector<u64> state = port.physical->numbers("bbcr");
        if (!port.physical->has("bbcr")) {  // as the port found it in its flash; the switch agrees to all
            const u64 byte = port.physical->number("bbcr_byte"), enabled = byte >> 3 & 1, count = byte >> 4;
            state = {enabled, enabled, count, enabled ? count : 0};
        }
        state.resize(5);
        std::copy(state.begin(), state.end(), static_cast<u8*>(buffer5));
        return SDM_OK;
    });
}

u32 SDGetPrivStats(u32 handle, u16, void* buffer, u32 size) {
    return on_port(
        Call("SDGetPrivStats", {}, size), handle, [&](sim::Session& session, sim::Port port) -> u32 {
            if (!buffer) return SDM_INVALID_PARAMETER;
            if (port.physical->lacks("lost")) return SDM_NOT_SUPPORTED;
            std::vector<u64> lost = port.physical->numbers("lost");
            lost.resize(2);
            std::vector<u8> statistics(512);
            base::store_le32(statistics, 240, static_cast<u32>(lost[0]));  // credits lost receiving, sending
            base::store_le32(statistics, 244, static_cast<u32>(lost[1]));
            fill(session, buffer, size, statistics);
            return SDM_OK;
        });
}

u32 SDRunDiagLoopbackEx(u32 handle, u16, u32 mode, void* out, u32 out_length, void* in, u32 in_length, u16,
                        void* result140) {
    return loop("SDRunDiagLoopbackEx", handle, out, out_length, in, in_length, mode, result140);
}
u32 SDDiagIO(u32 handle, void* out, u32 out_length, void* in, u32 in_length, u32, u32, u32) {
    return loop("SDDiagIO", handle, out, out_length, in, in_length, 0, nullptr);
}

// The management of a bridge engine is not simulated; a card with one answers like any other.
