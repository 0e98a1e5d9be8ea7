// The commands of the command line. Each subject has one file in cli/commands/ with its rows, parsers and
// help texts (beacon.cpp is a short one); the handlers stand in the room that owns the subject.
#pragma once
#include <array>
#include <span>

#include "cli/arguments.h"
#include "cli/operation.h"
#include "port/regions/factory.h"

struct Command {
    std::array<const char*, 2> words;  // short and long form; "/" may stand for the dash
    Gate gate = {};
    bool checked_for_help = false;  // mistakes count even when the user asks for the command's page
    Parsed (*parse)();              // reads word(2) and on, and chooses what runs
    Page page = {};
};

// A third word of -cna. Its parser reads word(4) and on; the adapter has been read.
struct CnaKeyword {
    const char* word;
    Parsed (*parse)();
};

// A third word of -xmfgoem. Without handlers it answers that it is disabled.
struct FactoryKeyword {
    const char* word;
    const char* traced_for_all;
    const char* traced_for_port = nullptr;  // where the line differs
    int (*all)(const FactoryRequest& request) = nullptr;
    int (*port)(SDMDevice& port, const FactoryRequest& request) = nullptr;
    bool takes_region = false;  // a further word, before the file
    bool changes = true;
};
constexpr FactoryKeyword only_saving(FactoryKeyword row) {
    row.changes = false;
    return row;
}

struct Subject {
    std::span<const Command> commands = {};
    std::span<const UsageLines> usage = {};
    std::span<const CnaKeyword> cna = {};
    std::span<const FactoryKeyword> factory = {};
};

// Each file of cli/commands/ defines one of these.
#define SUBJECT(name) extern const Subject name;
#include "cli/commands/subjects.inc"
#undef SUBJECT

std::span<const Subject* const> subjects();
