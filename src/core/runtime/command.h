// How the command that is being run speaks. What it does, and to which adapter, travels with its operation.
//
// One command runs at a time. The parser fills the state, RunFCCommandLine() sets it back by assignment.
#pragma once
#include <atomic>

struct CommandLineState {
    bool bMenu = false, bSilent = false, bSysLog = false, bXmlOutPut = false, bXmlOutPut2 = false;

    // Families that the line names. Boards of the first two are managed whatever the adapters file says.
    bool bEnableOrvell = false, bEnableR7V = false, bEnableJ9 = false, bEnableBreska = false,
         bEnableTamber = false;

    bool xml() const { return bXmlOutPut; }
};

extern CommandLineState command;

// The running diagnostic test, as its worker and the signal handling see it.
enum TestState : int { kTestIdle = 0, kTestStopped = 1, kTestRunning = 2, kTestFinished = 3 };
extern std::atomic<int> g_DiagState;
