// Texts that adapters, drivers and users give, made ready to be shown and compared.
#pragma once
#include <optional>
#include <span>
#include <string>
#include <string_view>

#include "base/types.h"

// Without control characters, bytes above 126 and one blank in front.
std::string CleanStr(std::string_view text);
// Digits and dots alone: a driver's version.
std::string CleanStr3(std::string_view text);
// Letters, digits and ./-() alone.
std::string CleanDeviceStr(std::string_view text);
// An adapter's model without any blank, completed by the next function.
std::string StripEndWhiteSpace(std::string_view text);
// One maker's blade boards report a model text that lacks its end "-6430".
int UpdateModelStringForBladeServer(std::string& model);

// A world wide name or a port id as users type it: pairs of digits, in one run or joined by "-". Not
// base::parse_name(), which takes colons, too. Of a refused text `name` gets what stands before the fault.
bool read_typed_name(const std::string& text, std::span<u8> name);

// Pairs of digits likewise, at most as many as fit; they go into the first bytes.
bool read_data_pattern(const std::string& text, std::span<u8> pattern);

// What follows the last dot of a file's own name; nothing without a dot.
std::optional<std::string> GetFileExtension(std::string_view path);
// The path with this extension in place of its own: "dir.1/nvram.bin" and "dat" give "dir.1/nvram.dat".
std::string with_extension(std::string_view path, std::string_view extension);
// A name for one adapter's file: "/backup/nv.dat" and "0_A/B_" give "/backup/0_A_B_nv.dat".
std::string with_name_prefix(std::string path, std::string prefix);

// The system's messages and the names of months come in the user's language. The host program's numbers stay.
void follow_users_language();
