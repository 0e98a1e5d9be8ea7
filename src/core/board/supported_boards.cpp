/*
 * Turns a comma-separated boards file, plain or Blowfish-enciphered, into a list of records in
 * file order, and finds a board in that list by its subsystem ids. Both builders fetch the text
 * through read_boards, split it into lines and pass these to PopulateSubSystemData. They differ
 * when a line does not parse: the plain one logs it and goes on, the enciphered one gives up if it
 * has no board yet. The search compares text, so it depends on how the file spells its ids.
 */
#include "core/board/supported_boards.h"

#include <unistd.h>

#include <algorithm>

#include "base/blowfish.h"
#include "base/file.h"
#include "base/text.h"
#include "core/runtime/log.h"

namespace {
constexpr std::size_t kLongestLine = 1023;

std::optional<std::string> read_boards(const std::string& path) {
    std::optional<std::string> text = base::file::read_text(path);
    if (text) return text;
    // A file that may be read but gave no text is an error. One that is absent or closed to this
    // user gets only a debug message.
    if (::access(path.c_str(), R_OK) == 0)
        VTCXLogMessage(kError, "Failed to read the %s file!", path.c_str());
    else
        VTCXLogMessage(kDebug, "Cannot open the adapter properties file %s !", path.c_str());
    return text;
}

std::optional<SupportedBoard> PopulateSubSystemData(std::string_view line) {
    // Two commas in a row count as one: an empty field lets the next ones move up.
    std::vector<std::string_view> fields = base::tokens(line, ",\r\n");
    // The first five fields are required. A line with just five gets "FALSE" for both extra flags,
    // and fields past the seventh are ignored.
    if (fields.size() < 5) {
        VTCXLogMessage(kDebug, "Failed to build adapter subsystem entry!");
        return std::nullopt;
    }
    fields.resize(std::max<std::size_t>(fields.size(), 7), "FALSE");
    auto field = [&](std::size_t i, std::size_t most) { return std::string(fields[i].substr(0, most)); };
    return SupportedBoard{field(0, 19), field(1, 19), field(2, 9), field(3, 127),
                          field(4, 9),  field(5, 9),  field(6, 57)};
}
}  // namespace

std::optional<AdapterSubSystemIDList> BuildSubSystemListFromFile(const std::string& path) {
    std::optional<std::string> text = read_boards(path);
    if (!text) return std::nullopt;
    AdapterSubSystemIDList boards;
    int number = 0;
    for (std::string_view line : base::lines(*text, kLongestLine)) {
        ++number;
        // Only commas within the first 255 characters count, and lines with fewer than four are
        // passed over without a message. "a,,,,b" gets through here but yields two fields, so it
        // is logged as a failure.
        std::string_view start = line.substr(0, 255);
        if (std::count(start.begin(), start.end(), ',') < 4) continue;
        if (auto board = PopulateSubSystemData(line))
            boards.push_back(std::move(*board));
        else
            VTCXLogMessage(kDebug, "Failed to build adapter subsystem list from file %s line %d!",
                           path.c_str(), number);
    }
    return boards;
}

std::optional<AdapterSubSystemIDList> BuildSubSystemListFromEncryptedFile(const std::string& path,
                                                                          std::string_view key) {
    std::optional<std::string> text = read_boards(path);
    if (!text || key.empty()) return std::nullopt;
    text = base::decipher(std::move(*text), key);

    AdapterSubSystemIDList boards;
    for (std::string_view line : base::lines(*text, kLongestLine)) {
        if (auto board = PopulateSubSystemData(line)) {
            boards.push_back(std::move(*board));
        } else if (boards.empty()) {  // the first line is a board, unless the key is wrong
            VTCXLogMessage(kDebug, "Error encountered when reading buffer!");
            return std::nullopt;
        }
    }
    return boards;
}

void PrintSubSystemIDList(const AdapterSubSystemIDList& boards) {
    int number = 0;
    for (const SupportedBoard& board : boards)
        VTCXLogMessage(kDebug, "\nEntry %d: %s %s %s %s %s %s", number++, board.AdapterID.c_str(),
                       board.VendorID.c_str(), board.KXP.c_str(), board.Desc.c_str(), board.Supported.c_str(),
                       board.ExtraFlag1.c_str());
}

const SupportedBoard* FindSubSystemInSubSystemList(const AdapterSubSystemIDList& boards, u16 subsystem,
                                                   u16 vendor) {
    // The ids get four upper-case digits: 0x2b0 becomes "0x02B0", which does not match "0x02b0" in
    // the file.
    std::string adapter_id = base::format("0x%04X", subsystem), vendor_id = base::format("0x%04X", vendor);
    for (const SupportedBoard& board : boards) {
        if (board.AdapterID != adapter_id || board.VendorID != vendor_id) continue;
        VTCXLogMessage(kDebug, "FindSubSystemInSubSystemList: Found SSVID: %s SSDID %s.", vendor_id.c_str(),
                       adapter_id.c_str());
        // The pointer leads into the caller's vector and dies when that is changed or destroyed.
        return &board;
    }
    return nullptr;
}
