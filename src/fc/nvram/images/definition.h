// The installation's definition files, which name the fields of each chip's NVRAM and hold its defaults, and
// the files of the same form that users name.
#pragma once
#include "port/templates/builders.h"

struct Definition {
    std::string path;
    IdCheck check;  // Skip: the board has no file of its own, and this is its chip's
};
Definition FindNVRAMDir(const SDMDevice& port, SubsystemIds ids);
std::string default_definition(const char* number);  // "94fc"

// Read once, for however many ports.
struct NvramFile {
    explicit NvramFile(std::string name) : path(std::move(name)), status(lines.load(path, kNvramDialect)) {}

    std::string path;
    Template lines;
    int status;  // 0, kFileOpenFailed, kFileReadFailed
};
