#include "core/supported_boards.h"

#include <algorithm>

#include "base/file.h"
#include "base/text.h"
#include "core/log.h"

std::optional<AdapterSubSystemIDList> BuildSubSystemListFromFile(const std::string& path) {
    std::optional<std::string> text = base::file::read_text(path);
    if (!text) {
        VTCXLogMessage(kDebug, "Cannot open the adapter properties file %s !", path.c_str());
        return std::nullopt;
    }
    AdapterSubSystemIDList boards;
    int number = 0;
    for (std::string_view line : base::lines(*text, 1023)) {
        ++number;
        std::string_view start = line.substr(0, 255);
        if (std::count(start.begin(), start.end(), ',') < 4) continue;
        // Two commas in a row count as one: an empty field lets the next ones move up.
        std::vector<std::string_view> fields = base::tokens(line, ",\r\n");
        if (fields.size() < 5) {
            VTCXLogMessage(kDebug, "Failed to build adapter subsystem list from file %s line %d!",
                           path.c_str(), number);
            continue;
        }
        fields.resize(std::max<std::size_t>(fields.size(), 7), "FALSE");
        auto field = [&](std::size_t i, std::size_t most) { return std::string(fields[i].substr(0, most)); };
        boards.push_back(
            {field(0, 19), field(1, 19), field(2, 9), field(3, 127), field(4, 9), field(5, 9), field(6, 57)});
    }
    return boards;
}

const SupportedBoard* FindSubSystemInSubSystemList(const AdapterSubSystemIDList& boards, u16 subsystem,
                                                   u16 vendor) {
    std::string adapter_id = base::format("0x%04X", subsystem), vendor_id = base::format("0x%04X", vendor);
    for (const SupportedBoard& board : boards)
        if (board.AdapterID == adapter_id && board.VendorID == vendor_id) return &board;
    return nullptr;
}
