// The commands of the command line: one row each tells everything about a command but what it does.
//
// To add one, write its row, its parser and help texts (information.h has examples), and its handler in the
// room that owns the subject. A command with several operations has a row for each. One of them has the
// words, and its parser chooses the operation by setting that row's flag, or its number.
#pragma once
#include <array>
#include <initializer_list>
#include <span>

#include "cli/arguments.h"
#include "cli/gates.h"
#include "core/board/device.h"
#include "core/runtime/command.h"

// Lines of the usage listing. With a gate they need it to be 1. They stand where the installation's list of
// gates has theirs; those with a place come behind all these, in that order.
struct UsageLines {
    const char* text;
    const char* gate = nullptr;
    int place = 0;
};
constexpr int kGlobalSwitches = 8;  // the place of the switches for all commands, and of the legend

// Ports that a command does not take.
enum Refuses : unsigned {
    kNothing = 0,
    kVirtualPorts = 1,
    kForeignDrivers = 2,  // drivers that keep no settings for this system, whatever the port
};

struct Command {
    std::array<const char*, 2> words = {};  // short and long form; "/" may stand for the dash
    bool CommandLineState::*flag;           // set by the gate, read by the two orders below
    int operation = -1;                     // in g_CmdOperation; -1: any
    Gate gate = {};
    bool checked_for_help = false;  // mistakes count even when the user asks for the command's page
    Parsed (*parse)() = nullptr;    // reads word(2) and on into the command state

    // What runs. `port` gets the port that the command line names, `run` stands beside it for "all". Both are
    // called only when there is a port. A row with `run` alone looks for ports by itself, if it needs any;
    // one with neither has only words and a page.
    int (*run)() = nullptr;
    int (*port)(SDMDevice& port) = nullptr;
    unsigned refuses = kNothing;

    std::initializer_list<UsageLines> usage = {};
    void (*page)() = nullptr;
    int topic = 0;  // place among the help pages, of which the first with a set flag is shown
};

// In the order in which their flags are looked at: the first that is set runs.
std::span<const Command> commands();
