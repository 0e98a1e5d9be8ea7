// The frame of all monitors, on the worker's thread: the XML document, the log file, and rounds with pauses
// between them until their number is reached or the abort key is pressed.
#pragma once
#include "core/runtime/prefs.h"
#include "port/worker/csv_log.h"
#include "port/worker/settings.h"
#include "port/worker/worker.h"

// After which rounds a counted run waits. An endless one waits after each, and none waits after a key.
enum class Pauses { NotAfterFirst, NotAfterLast, UnlessOnlyOne };

struct Pace {
    int rounds;  // 0: without end
    int seconds;
    std::string log_file;
};
Pace pace_of(const MonitorSettings& settings);

struct Monitor {
    const char* name;       // in front of its log lines
    const SDMDevice* port;  // whose element holds the rounds under XML; null: there is no document
    Pace pace;
    Pauses pauses;
    std::function<void(CsvLog& log)> begin = nullptr;
    std::function<int(CsvLog& log)> round;  // the status that the run has, should it end here
    std::function<void(int key)> on_key = nullptr;
    int abort_key = GetAsciiAbortConfigKey();
};

// The status of the last round; when that is 0, the log file's.
int run_monitor(const Monitor& monitor);
