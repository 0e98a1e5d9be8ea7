// The command that is being run: what the command line asked for, as every handler reads it.
//
// One command runs at a time. The parser fills the state, RunFCCommandLine() sets it back by assignment.
#pragma once
#include <array>
#include <atomic>
#include <string>
#include <vector>

#include "base/names.h"

struct CommandLineState {
    // How the command speaks.
    bool bHelp = false, bMenu = false, bSilent = false, bSysLog = false, bXmlOutPut = false,
         bXmlOutPut2 = false, bCmdFile = false, bParseErr = false, bGetAppVersion = false,
         bGetExitCode = false;
    int bOptionEnable = 0;  // the command's gate: 0 closed, 1 open, -1 no such gate (open, where it counts)

    // Which adapter.
    bool bAllHBA = false, bSearchByDevNumber = false, bSearchByDevWWPN = false, bAllPorts = false;
    i32 deviceNumber = -1;  // instance, 0 to 128
    base::Wwn deviceWWPortName;
    i32 g_AdapterFamilyType = 0;

    // Which target, LUN, virtual port.
    bool bAllTarget = false, bSearchByTargetWWPN = false, bSearchByTargetWWNN = false,
         bSearchByTargetPortID = false, bAllLun = false, bAllvPort = false, bAllVF = false;
    base::Wwn targetWWPortName, targetWWNodeName;
    base::PortId targetPortID;
    u16 targetNumber = 0xFFFF;
    u16 lunID = 0xFFFF;  // none given

    // Information and settings.
    bool bHostInfo = false, bHBAParams = false, bHBAGenInfo = false, bHBATargetInfo = false,
         bHBALunInfo = false, bAllInformation = false, bUpdateHBAParam = false, bLoadHBAParamDefault = false,
         bLoadHBANVRAMForce = false, bLoadNVRAMTemplate = false, bUpdateRawNVRAM = false,
         bSaveNVRAMToFile = false, bProgramNVRAM = false, bGetHBAAlias = false, bSetHBAAlias = false,
         bGetHBAPortAlias = false, bSetHBAPortAlias = false, bGetDMIGenInfo = false,
         bGetDMIDetailsInfo = false, bGetTopology = false, bNoRebootReq = false;

    // Flash and images.
    bool bUpdateOptionROM = false, bUpdateDriver = false, bUpdateGlobalNVRAM = false,
         bSaveFlashToFile = false, bGetMBIVesionInfo = false, bUpdateFlashByCfgFile = false,
         bOptRomFwPreloadParams = false, bOptRomSerdesParams = false, bSerdesParams = false,
         bFirmwareOptionSFP = false, bPersonalityChange = false, bXMFGUpdate = false, bXtbCfg = false,
         bCfgHostFEC = false, bBBCR = false, bEnableBBCr = false;

    // Persistence, boot and LUN selection.
    bool bPersistentBinding = false, bViewPersistentBinding = false, bSetPersistentBinding = false,
         bRemovePersistentBinding = false, bAutoSetPersistentBinding = false, bNewDrvBindOpt = false,
         bSelectiveLUN = false, bSelectiveLUNByList = false, bViewSelectiveAllLUN = false,
         bViewSelectiveOneLUN = false, bSelectiveAllLUN = false, bUnSelectiveAllLUN = false,
         bSelectiveTargetLUN = false, bUnSelectiveTargetLUN = false, bBootDeviceSelection = false,
         bGetFeatures = false, bSetFeatures = false, bUdevDeviceName = false;

    // Monitoring and diagnostics.
    bool bHBAStatistics = false, bViewHBAStatistics = false, bResetHBAStatistics = false, bLinkStatus = false,
         bViewLinkStatus = false, bResetLinkStatus = false, bReadOnChipThermalTemp = false,
         bAdapterLED = false, bGetAdapterLEDState = false, bSetAdapterLEDState = false, bTargetBeacon = false,
         bDiagnosticsTest = false, bLoopBackTest = false, bReadWriteBufferTest = false, bFCPingTest = false,
         bCTPingTest = false, bCTFTRTest = false, bCustomPattern = false, bGetFwDump = false,
         bGetFCETrace = false;

    // Fabric, switch and virtual ports.
    bool bSwitch = false, bGetSwitchInfo = false, bSetSwitchIP = false, bSetSwitchPassword = false,
         bTargetLinkSpeed = false, bGetTargetLinkSpeed = false, bSetTargetLinkSpeed = false,
         bVirtualPortOption = false, bQoS = false, bListQoSVirtualPort = false, bListQoSVirtualFabric = false,
         bUpdateQoSVirtualPort = false, bUpdateQoSVirtualFabric = false, bTraloq = false;

    // Chip families and the FCoE bridge engine.
    bool bEnableOrvell = false, bEnableR7V = false, bEnableJ9 = false, bEnableBreska = false,
         bEnableTamber = false, bKallorCmdOp = false, bHasVestraDevice = false, bVestraDevice = false,
         bFoundFcoEDevice = false;

    // Operation codes and numbers; -1: none.
    i32 g_CmdOperation = -1;
    i32 g_vSANNumber = -1;
    u16 g_QoSViewType = 1;
    u16 g_QoSUserOptionsType = 0xFFFF;  // no QoS type chosen yet
    i32 g_VestraPortNo = -1, g_VestraLIFNo = -1, g_VestraOperation = -1, g_VestraLogID = -1;
    i32 g_iFlashMode = 0;
    i32 g_UpdateOnlyPrimaryRegion = 0;  // 4: the primary region alone
    u8 g_ForceUpdate = 0;
    i32 g_OEMType = 3;
    u8 uOEMType = 0;

    // Words and texts.
    std::vector<std::string> argumentList;  // the command word is number 1; see word()
    std::string FileName;                   // at most 255 characters, as all texts here
    std::string UdevName;
    std::string g_SwitchAddress;
    std::array<u8, 8> CustomizedDataPattern{};
    std::string g_statusMsg;  // why the command line is refused; shown once, when the parse ends

    // Word `number` of the command, from 1 on; empty when there is none.
    const std::string& word(std::size_t number) const {
        static const std::string none;
        return number >= 1 && number <= argumentList.size() ? argumentList[number - 1] : none;
    }
    bool xml() const { return bXmlOutPut; }
};

extern CommandLineState command;

// The running diagnostic test, as its worker and the signal handling see it.
enum TestState : int { kTestIdle = 0, kTestStopped = 1, kTestRunning = 2, kTestFinished = 3 };
extern std::atomic<int> g_DiagState;
