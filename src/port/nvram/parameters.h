// The settings of a port that its NVRAM holds, as one record, and its way from the adapter and back.
#pragma once
#include "port/nvram/write.h"

// A world wide name in the record: a byte in each number.
struct RecordName {
    std::array<i32, 8> numbers{};

    RecordName() = default;
    RecordName(const base::Wwn& name) { std::ranges::copy(name.bytes, numbers.begin()); }
    base::Wwn wwn() const;
};

struct HBAParameters {
    i32 DataRate = 0;           // 0, 1, 3, 4, 5, 6: 1, 2, 4, 8, 16 (converged: 10), 32 Gb/s; 2 automatic
    i32 ConnectionOptions = 0;  // 0 loop, 1 point to point, 2 loop preferred, 3 point to point preferred
    i32 EnableFibreChannelTapeSupport = 0, MaxLunsPerTarget = 0, EnableHardLoopId = 0, HardLoopId = 0;
    i32 FrameSize = 0;  // bytes
    i32 EnableLipReset = 0, EnableLipFullLogin = 0, EnableTargetReset = 0, EnableExtendedLogging = 0;
    i32 LoopResetDelay = 0;  // seconds
    i32 LoginRetryCount = 0, PortDownRetryCount = 0, ExecutionThrottle = 0;
    i32 LinkDownError = 0, FastErrorReporting = 0;  // in no NVRAM
    i32 OperationMode = 0;  // interrupts: 0 for each command, 5 by the timer, 6 by the timer or when idle
    i32 InterruptDelayTimer = 0;  // in 100 microseconds
    i32 LinkDownTimeout = 0;      // seconds
    i32 EnableFibreChannelConfirm = 0, HbaBind = 0, Enable64BitsAddressing = 0, EnableFastCommandPosting = 0,
        RIOMode = 0;
    i32 DisableBIOS = 0, EnableSelectableBoot = 0;
    RecordName BootNodeName, BootPortName;
    i32 BootLunNumber = 0;
    i32 BootTargetID = 0;  // in no NVRAM
    i32 EnableSelectiveLogin = 0, EnableAltBootDevice = 0, EnableBootOrderList = 0, EnableSelectiveLUN = 0,
        ForceWorldLogin = 0;
    i32 RecvOutOfOrderDataBit = 0;
    i32 SubSystemVendorID0 = 0, SubSystemDeviceID0 = 0, SubSystemVendorID1 = 0, SubSystemDeviceID1 = 0;
    RecordName Alt1BootPortName;
    i32 Alt1BootLunNumber = 0;
    RecordName Alt2BootPortName;
    i32 Alt2BootLunNumber = 0;
    RecordName Alt3BootPortName;
    i32 Alt3BootLunNumber = 0;
    i32 DescendingLoopIDSearch = 0;
    i32 EnableLRBit = 0;  // extended buffer-to-buffer credits, for long distances
    i32 EnableFabricAssignWWN = 0, EnableFabricAssignBootLun = 0;
};
static_assert(sizeof(HBAParameters) == 86 * 4 && offsetof(HBAParameters, BootLunNumber) == 43 * 4 &&
              offsetof(HBAParameters, DescendingLoopIDSearch) == 82 * 4);

constexpr i32 kLoopOnly = 0, kPointToPointOnly = 1, kLoopPreferred = 2, kPointToPointPreferred = 3;
constexpr i32 kRate1Gb = 0, kRate2Gb = 1, kRateAuto = 2, kRate4Gb = 3, kRate8Gb = 4, kRate16Gb = 5,
              kRate32Gb = 6;

// Reads the port's NVRAM; of the boot devices only the first (boot_settings.h has all). 0, kChipNotSupported
// or the library's status.
int GetHBAParamsInfo(SDMDevice& port, HBAParameters& parameters, NvramSet which = NvramSet::Current);

// Writes the settings, without the boot devices. The library's status. A link down timeout that is too long
// shows as 0; it stays unless `new_timeout` says that the record's was given.
u32 UpdateHBAParameters(SDMDevice& port, const HBAParameters& parameters, bool new_timeout);
u32 PostVerifyHBAParameter(SDMDevice& port);

// The same over an image of the caller's. The second leaves out the extended credits and what the fabric
// assigns, and answers as updateNVRam().
void GetAdapterNVRAMSettings(const SDMDevice& port, const NvramImage& image, HBAParameters& parameters);
int SaveAdapterNVRAMSettings(SDMDevice& port, NvramImage image, const HBAParameters& parameters,
                             Preserve what);
