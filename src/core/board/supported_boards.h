// The boards that may be managed: the installation's adapters file, a line for each board.
#pragma once
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "base/types.h"

struct SupportedBoard {
    std::string AdapterID, VendorID;  // subsystem ids as "0x%04X"
    std::string KXP, Desc, Supported;
    std::string ExtraFlag1, ExtraFlag2;  // kept in the file, read by nobody

    bool operator==(const SupportedBoard&) const = default;
};
using AdapterSubSystemIDList = std::vector<SupportedBoard>;

// Nothing when the file cannot be read.
std::optional<AdapterSubSystemIDList> BuildSubSystemListFromFile(const std::string& path);

// The same list enciphered with Blowfish, as in adapters.properties. Nothing for a wrong key, either.
std::optional<AdapterSubSystemIDList> BuildSubSystemListFromEncryptedFile(const std::string& path,
                                                                          std::string_view key);

void PrintSubSystemIDList(const AdapterSubSystemIDList& boards);  // to the developers' log

// The first line with these ids; null when there is none.
const SupportedBoard* FindSubSystemInSubSystemList(const AdapterSubSystemIDList& boards, u16 subsystem,
                                                   u16 vendor);
