/*
 * Decides from version texts of firmware, drivers, libraries and kernels whether a feature can be
 * used. Most checks are a table: passes cuts the text into numbers and lets one Rule judge each,
 * until a rule settles the matter or the numbers or rules run out. Checks that need exact builds,
 * first digits or pieces of text compare the parts themselves. The functions near the end fetch
 * the host's or the ports' versions and hand them to these checks.
 */
#include "core/model/version_gates.h"

#include <cstdlib>

#include "base/text.h"
#include "core/model/host_info.h"
#include "core/model/ports.h"
#include "core/runtime/os.h"
#include "core/runtime/prefs.h"
#include "core/runtime/text.h"

namespace {

// What a number decides. An answer for now holds when the version has no further number.
enum class Step { No, Yes, NoForNow, YesForNow, Keep };
using enum Step;

// One number is compared with `limit`, and the matching Step is taken. `letters` counts characters
// to skip first, because atoi would read "V4" as 0.
struct Rule {
    int limit;
    Step below, equal, above;
    std::size_t letters = 0;  // in front of the number
};

struct Gate {
    const char* separators;
    std::vector<Rule> rules;  // for the first number, the second ...
};

// No and Yes end the walk; the ForNow steps set an answer that a later number may replace, and
// Keep leaves it alone. The answer starts as false, so an empty version fails. Numbers beyond the
// last rule are ignored.
bool passes(const Gate& gate, const std::string& version) {
    bool answer = false;
    auto numbers = base::tokens(version, gate.separators);
    for (std::size_t i = 0; i < numbers.size() && i < gate.rules.size(); ++i) {
        const Rule& rule = gate.rules[i];
        // A part too short for its letters fails the gate; this also keeps substr from throwing.
        if (numbers[i].size() < rule.letters) return false;
        int number = std::atoi(std::string(numbers[i].substr(rule.letters)).c_str());
        switch (number < rule.limit ? rule.below : number == rule.limit ? rule.equal : rule.above) {
            case No:
                return false;
            case Yes:
                return true;
            case NoForNow:
                answer = false;
                break;
            case YesForNow:
                answer = true;
                break;
            case Keep:
                break;
        }
    }
    return answer;
}

// The driver set includes k, so that the letter cannot stand before a digit and make atoi return
// 0.
constexpr const char *kKernel = ".", *kFirmware = ". ", *kDriver = "-.k ", *kLibrary = "-. ",
                     *kWindows = "., ";

}  // namespace

std::string running_firmware(const SDMDevice& port) {
    return CleanStr(base::field_text(port.DeviceNodeProperty.FirmwareVersion));
}

// Several gates compare number by number without regard to the ones before; installations rely on the
// answers.

bool isFirmwareWithTemperatureReadSupport(const std::string& firmware) {
    // The third limit of 0 only asks that a third number exists: 6.06.00 passes, 6.06 alone does
    // not. 6.07 and 7 pass by themselves.
    static const Gate gate{kFirmware,
                           {{6, No, NoForNow, Yes}, {6, No, NoForNow, YesForNow}, {0, No, Yes, Yes}}};
    return passes(gate, firmware);
}

bool isFirmwareWithFECSupport(const std::string& firmware) {
    // Only the first number counts, and it must exceed 7: 7.12 fails, 8.00 passes.
    static const Gate gate{kFirmware, {{7, No, No, Yes}}};
    return passes(gate, firmware);
}

bool isFirmwareWithBBCRSupport(const std::string& firmware) {
    // 8.03.01 is the lowest that passes; 8.03.00 and a bare 8.03 fail.
    static const Gate gate{kFirmware, {{8, No, NoForNow, Yes}, {3, No, NoForNow, Yes}, {0, No, No, Yes}}};
    return passes(gate, firmware);
}

bool isFirmwareWithEdcUpdateSupport(const std::string& firmware) {
    // 4.04.09 passes and 4.04.08 fails. 4.05 passes alone, yet 4.05.03 fails, since its third
    // number is still held against 9.
    static const Gate gate{kFirmware,
                           {{4, No, NoForNow, Yes}, {4, No, NoForNow, YesForNow}, {9, No, Yes, Yes}}};
    return passes(gate, firmware);
}

bool isFCoELinkStatsSupport(const std::string& firmware) {
    // 5.02 passes even without a third number; a bare 5 does not, and 6 passes at once.
    static const Gate gate{kFirmware,
                           {{5, No, NoForNow, Yes}, {2, No, YesForNow, YesForNow}, {0, No, Yes, Yes}}};
    return passes(gate, firmware);
}

bool isLoopbackEnabledLinuxFCoEDriver(const std::string& driver) {
    // 8.03.00.06.05.04 passes, and the same with 03 at the end fails. Shorter versions pass if
    // each number reaches its limit, as 8.03 does.
    static const Gate gate{kDriver,
                           {{8, No, YesForNow, Yes},
                            {3, No, YesForNow, YesForNow},
                            {0, No, YesForNow, Yes},
                            {6, No, YesForNow, Yes},
                            {5, No, YesForNow, Yes},
                            {4, NoForNow, Yes, Yes}}};
    return passes(gate, driver);
}

bool isImprovedInboxPhase2DriverVersion(const std::string& driver) {
    static const Gate gate{kDriver,
                           {{8, No, YesForNow, Yes},
                            {3, No, YesForNow, Yes},
                            {0, No, YesForNow, Yes},
                            {5, No, YesForNow, Yes},
                            {0, Keep, Keep, Keep},
                            {5, No, Yes, Yes}}};
    return passes(gate, CleanStr3(driver));
}

bool isSLESDrvWithStatsSupport(const std::string& driver) {
    // Any one number above its limit is enough, and none can fail the gate: 8.05 passes through
    // its second number, while a version equal to all the limits fails.
    static const Gate gate{kDriver,
                           {{9, Keep, Keep, Yes},
                            {4, Keep, Keep, Yes},
                            {1, Keep, Keep, Yes},
                            {10, Keep, Keep, Yes},
                            {10, Keep, Keep, Yes},
                            {2, Keep, Keep, Yes}}};
    return passes(gate, driver);
}

bool isRHELDrvWithStatsSupport(const std::string& driver) {
    // Works like the SLES gate with other limits in the last three places: 9.04.01.10.10 passes
    // here through its fifth number, but not there.
    static const Gate gate{kDriver,
                           {{9, Keep, Keep, Yes},
                            {4, Keep, Keep, Yes},
                            {1, Keep, Keep, Yes},
                            {11, Keep, Keep, Yes},
                            {5, Keep, Keep, Yes},
                            {3, Keep, Keep, Yes}}};
    return passes(gate, driver);
}

bool isLinuxIOCTLModuleOnlyDriverVersion(const std::string& driver) {
    return driver.find("ioctl") != driver.npos;
}

bool isFlashFixedLinuxVersion(const std::string& driver) {
    // The second number must reach 3 whatever the first is, so 6.3 passes, and both 6.2 and 7.1
    // fail.
    static const Gate gate{".", {{6, No, NoForNow, NoForNow}, {3, No, Yes, Yes}}};
    return passes(gate, driver);
}

// "V4.00 Build26": a letter stands in front of the text and five in front of the build.
bool isLinuxSdmApiWithEdcUpdateSupport(const std::string& library) {
    // Build26 settles it with 26 above 25. Build25 needs a further number of at least 1, whereas
    // V4.00 without a build passes.
    static const Gate gate{kLibrary,
                           {{4, No, YesForNow, Yes, 1},
                            {0, No, YesForNow, YesForNow},
                            {25, No, NoForNow, Yes, 5},
                            {1, No, Yes, Yes}}};
    return passes(gate, library);
}

bool isFcodeVersion(const std::string& boot_code) {
    return base::tokens(std::string_view(boot_code).substr(0, 31), ".").size() >= 3;
}

int countTokenDriverVersion(const std::string& driver) {
    return static_cast<int>(base::tokens(CleanStr3(driver), ".").size());
}

bool isWindowsLegacyDriver(const std::string& driver) {
    // By the first digit of each number; the last one has at least two.
    auto numbers = base::tokens(driver, kWindows);
    for (std::size_t i = 0; i < numbers.size() && i < 4; ++i)
        if (i == 3 ? numbers[i].size() < 2 : numbers[i][0] != "914"[i]) return false;
    return true;
}

bool isWindowsFCoEDriverWithResetDisableSupport(const std::string& driver, bool first_release) {
    static const std::vector<Rule> common = {
        {9, No, YesForNow, Yes}, {1, No, YesForNow, Yes}, {9, No, YesForNow, Yes}};
    if (driver == "9.1.9.39" || driver == "9.1.9.46") return true;
    Gate gate{kWindows, common};
    gate.rules.push_back({first_release ? 39 : 46, No, Yes, Yes});
    return passes(gate, CleanStr3(driver));
}

bool isWindowsServerFECImplDriverVersion(const std::string& driver) {
    static const Gate gate{kWindows,
                           {{9, No, YesForNow, No}, {1, No, YesForNow, No}, {11, No, YesForNow, No}}};
    auto numbers = base::tokens(driver, kWindows);
    // A fourth part, if present, must be one of three builds, compared as text. The gate then
    // wants exactly 9.1.11, though 9.1 alone and an empty version pass too.
    bool known = numbers.size() < 4 || numbers[3] == "24" || numbers[3] == "27" || numbers[3] == "28";
    return driver.empty() || (known && passes(gate, driver));
}

bool isLinux24Kernel() {
    // Needs both numbers: 2.4.x passes, a bare 2 and 2.6 do not.
    static const Gate gate{kKernel, {{2, No, NoForNow, No}, {4, No, Yes, No}}};
    return passes(gate, OSSGetHostIdentity().version);
}

bool isMaxBiDiSupportedKernel() {
    // 2.6.32 passes and 2.6.31 does not; any first number above 2 passes at once.
    static const Gate gate{kKernel, {{2, No, NoForNow, Yes}, {6, No, NoForNow, Yes}, {31, No, No, Yes}}};
    return passes(gate, OSSGetHostIdentity().version);
}

bool isSupportedLinuxSdmApi() {
    HostInformation host;
    return GetHostInformation(host) == 0 && isLinuxSdmApiWithEdcUpdateSupport(host.SdmApiVersion);
}

bool IsLinuxSysfsWithStatsSupportsDriver() {
    // Every system that is not Red Hat is judged by the SLES gate. One port with a suitable driver
    // is enough.
    auto supports = isHostSystemType("Red Hat") ? isRHELDrvWithStatsSupport : isSLESDrvWithStatsSupport;
    for (const auto& port : GetMyDeviceList())
        if (supports(base::field_text(port->DeviceNodeProperty.DriverVersion))) return true;
    return false;
}

bool IsLinuxVPortSupportsDriver() {
    for (const auto& port : GetMyDeviceList()) {
        std::string driver = base::field_text(port->DeviceNodeProperty.DriverVersion);
        // The first port whose driver qualifies ends the search, and the preference then gives the
        // answer. A driver text with six or more dotted parts qualifies without the gate.
        if (isImprovedInboxPhase2DriverVersion(driver) || countTokenDriverVersion(driver) > 5)
            return VTCXPreferenceGetKeyValue("node.hba.virtual.vport.enable");
    }
    return false;
}

// Of the next two, a version that ends early passes with the parts that it has.
bool isVMwareSpecificInboxDriver(const std::string& driver) {
    if (driver.find("-vm") == driver.npos && driver.find("vmw") == driver.npos) return false;
    const std::vector<std::string_view> parts = base::tokens(driver, ".- ");
    auto has = [&](std::size_t part, std::size_t at, std::string_view text) {
        // A missing part counts as a match. The length test keeps substr from throwing when a part
        // is shorter than `at`; "7.08-vm33.1" passes, with 33 found behind the two letters.
        return part >= parts.size() || (parts[part].size() >= at && parts[part].substr(at).starts_with(text));
    };
    return has(0, 0, "7") && has(1, 0, "08") && has(2, 2, "33") && has(3, 0, "1");
}

bool isWindowsServer2k8InboxDriver(const std::string& driver) {
    if (driver == "9.1.4.5" || driver == "9.1.4.6") return true;
    const std::vector<std::string_view> parts = base::tokens(driver, "., ");
    auto begins = [&](std::size_t part, char digit) {
        return part >= parts.size() || parts[part][0] == digit;
    };
    const bool long_enough = parts.size() < 4 || parts[3].size() >= 2;
    return begins(0, '9') && begins(1, '1') && begins(2, '4') && long_enough &&
           (begins(3, '5') || begins(3, '6'));
}
