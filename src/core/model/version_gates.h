// What the versions of driver, firmware, FC library and kernel allow.
#pragma once
#include <string>

struct SDMDevice;
std::string running_firmware(const SDMDevice& port);  // for the gates by firmware, and for users

// By a version text, as the adapter or the library reports it.
bool isFirmwareWithTemperatureReadSupport(const std::string& firmware);
bool isFirmwareWithFECSupport(const std::string& firmware);
bool isFirmwareWithBBCRSupport(const std::string& firmware);
bool isFirmwareWithEdcUpdateSupport(const std::string& firmware);
bool isFCoELinkStatsSupport(const std::string& firmware);
bool isLoopbackEnabledLinuxFCoEDriver(const std::string& driver);
bool isImprovedInboxPhase2DriverVersion(const std::string& driver);
bool isSLESDrvWithStatsSupport(const std::string& driver);
bool isRHELDrvWithStatsSupport(const std::string& driver);
bool isLinuxIOCTLModuleOnlyDriverVersion(const std::string& driver);
bool isFlashFixedLinuxVersion(const std::string& driver);
bool isLinuxSdmApiWithEdcUpdateSupport(const std::string& library);
int countTokenDriverVersion(const std::string& driver);  // how many numbers it has
bool isFcodeVersion(const std::string& boot_code);       // at least three parts; a BIOS version has two

bool isVMwareSpecificInboxDriver(const std::string& driver);

// Drivers of another platform; host programs ask on every one.
bool isWindowsServer2k8InboxDriver(const std::string& driver);
bool isWindowsLegacyDriver(const std::string& driver);
bool isWindowsFCoEDriverWithResetDisableSupport(const std::string& driver, bool first_release);
bool isWindowsServerFECImplDriverVersion(const std::string& driver);

// By the host's kernel and FC library.
bool isLinux24Kernel();
bool isMaxBiDiSupportedKernel();
bool isSupportedLinuxSdmApi();

// By the drivers of the listed ports.
bool IsLinuxSysfsWithStatsSupportsDriver();
bool IsLinuxVPortSupportsDriver();  // and the installation offers virtual ports
