// The command that is being run: how it speaks, and the switches that may stand anywhere on its line. What
// only one command takes is no member here: its parser hands it to the handler.
//
// One command runs at a time. The parser fills the state, RunFCCommandLine() sets it back by assignment.
#pragma once
#include <atomic>
#include <string>
#include <vector>

#include "base/names.h"

// The families that the switches --65xx to --94xx choose.
enum ModelType : u8 {
    kAnyModel = 0,
    k92xx = 1,
    k93xx = 2,
    k94xx = 3,
    k65xx = 4,
    k66xx = 5,
    k68xx = 7,
    k675x = 8
};
constexpr u8 kOemOxa = 3;
constexpr i32 kOnlyPrimaryRegion = 4;

struct CommandLineState {
    // How the command speaks.
    bool bHelp = false, bMenu = false, bSilent = false, bSysLog = false, bXmlOutPut = false,
         bXmlOutPut2 = false, bCmdFile = false, bParseErr = false, bGetAppVersion = false;
    bool bOptionEnable = false;  // its gate lets it run

    // Which adapters. The port that is named travels with the operation.
    bool bAllHBA = false;
    bool bVestraDevice = false;  // only bridge engines are found

    // Switches.
    bool bAllPorts = false;
    ModelType g_AdapterFamilyType = kAnyModel;
    bool bEnableOrvell = false, bEnableR7V = false, bEnableJ9 = false, bEnableBreska = false,
         bEnableTamber = false;
    i32 g_UpdateOnlyPrimaryRegion = 0;
    u8 g_ForceUpdate = 0;
    u8 uOEMType = 0;

    // What the command finds out on its way.
    bool bHasVestraDevice = false, bFoundFcoEDevice = false;
    bool bNoRebootReq = false;  // the last change of an NVRAM is in force without a restart of the host

    std::vector<std::string> argumentList;  // without the switches; empty again when the parse has ended
    std::string FileName;                   // of -f
    std::string g_statusMsg;  // why the command line is refused; shown once, when the parse ends

    bool xml() const { return bXmlOutPut; }
};

extern CommandLineState command;

// The running diagnostic test, as its worker and the signal handling see it.
enum TestState : int { kTestIdle = 0, kTestStopped = 1, kTestRunning = 2, kTestFinished = 3 };
extern std::atomic<int> g_DiagState;
