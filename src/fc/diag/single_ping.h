// Pings of one target for a management host, on the caller's thread and without output. A count below 0 means
// 100; the last request decides.
#pragma once
#include "core/board/device.h"

struct PingOutcome {
    int status;
    std::string message;
    u32 elapsed_ms = 0;  // after a success
};

PingOutcome DiagnosticsFCPing(const SDMDevice& port, const std::string& targetWwpn, int count,
                              bool stopOnError);

enum class CtCommand { Ping = 1, TraceRoute = 2 };
PingOutcome DiagnosticsCTCommand(const SDMDevice& port, const std::string& targetWwpn, int count,
                                 bool stopOnError, CtCommand which);
