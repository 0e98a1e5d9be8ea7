// What the user has set for the diagnostic tests: six texts under a name and an abbreviation, in any case.
// The command line and the menu fill them; a test makes its request from them.
#pragma once
#include <array>
#include <string>
#include <string_view>

#include "base/types.h"

enum class DiagTestMode { Loopback, ReadWriteBuffer, FcPing, CtPing, TraceRoute };
constexpr bool is_ping(DiagTestMode mode) { return mode >= DiagTestMode::FcPing; }

enum LoopbackType : i32 {
    kInternal10Bit,
    kInternalSerial,
    kExternal,
    kExternalEcho,  // in ELS ECHO frames, which the switch sends back
    kInternal,
    kMaxIo,
};

enum DiagPatternType : u32 {
    kRandomPattern,
    kCrpat,
    kCjtpat,
    kCspat,
    kCustomPattern,
    kFixedPattern,  // one byte, repeated
    kKeptPattern,   // a random one that has shown an error
};
constexpr bool is_named(DiagPatternType type) { return type >= kCrpat && type <= kCspat; }
const char* pattern_name(DiagPatternType named);
using DataPattern = std::array<u8, 8>;

void InitializeUserDiagnosticsTable(int defaultLoopbackType);  // each command begins with kExternal
void AddUserDiagnosticsData(std::string_view name, std::string_view value);
void PrintUserDiagnosticsData();  // into the log

// By abbreviation; -1 and nothing for others.
int GetUserDiagParamValue(std::string_view abbreviation);
std::string GetUserDiagParamValueStr(std::string_view abbreviation);

// A word for "DP". 0, and a custom pattern's bytes are kept; else not 0 and the message.
int ParseDataPattern(const std::string& word, std::string& message);
DiagPatternType user_pattern_type();
DataPattern user_pattern();  // custom or fixed; else zeros

// The row, or -1. Pings have only count, increment and policy, and number them from 0.
int ValidateDiagnosticsParamName(std::string_view name, DiagTestMode mode);
// 0, or kDiagOptionInvalid and the message; kHbaParameterInvalid for an index without a number.
int ValidateDiagnosticsParamValue(int index, int value, std::string& message, DiagTestMode mode);

// 0 when the increment suits the count; 1 when it is 0, 2 when it is larger. Names of other rows give 1 and
// -1.
int CompareUserDiagParamValue(std::string_view countName, std::string_view incrementName);
// The same, but the names' indexes in that mode are taken for rows.
int CompareUserFCPingParamValue(std::string_view countName, std::string_view incrementName,
                                DiagTestMode mode);
