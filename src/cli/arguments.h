// Words of a command that name adapters. Nothing here touches an adapter: whether it exists shows later.
#pragma once
#include <optional>
#include <string>

// What a parser says of its words: fine, or why the command line is refused. The status stays inside; a
// refused line always ends with 134.
struct Parsed {
    int status = 0;
    std::optional<std::string> refusal;
};
inline Parsed refuse(int status, std::string message) { return {status, std::move(message)}; }
Parsed refuse_word(int status, const std::string& word);  // "Unrecognized command line option '...'!"
constexpr char kUnrecognized[] = "Unrecognized command line option!";
constexpr char kMissingInput[] = "Option requires additional input(s)!";

Parsed ParseHBAId(const std::string& word);     // "all", a port name or an instance number
Parsed parse_one_hba(const std::string& word);  // the same without "all"
