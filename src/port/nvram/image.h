// A port's NVRAM image in memory. Where its variables lie, the FC library alone knows.
#pragma once
#include <optional>

#include "base/bytes.h"
#include "core/board/device.h"

constexpr std::size_t kSmallNvram = 256, kLargeNvram = 512;
constexpr std::string_view NvramSignature = "KXP ";

// A name takes eight ids in a row, a byte each.
enum class NvramVariable : u32 {
    EnableHardLoopId = 3,
    Addressing64Bits = 6,
    DescendingLoopIdSearch = 13,
    OwnNodeName = 17,  // the image carries a node name
    Changed = 18,      // set before settings are written
    FrameSize = 19,
    ExecutionThrottle = 21,
    LoginRetryCount = 22,
    PortName = 24,
    HardLoopId = 32,
    NodeName = 35,
    OperationMode = 43,
    ConnectionOptions = 44,
    FcTape = 48,
    FcConfirm = 49,
    InterruptDelayTimer = 53,
    OutOfOrderFrames = 56,
    DataRate = 57,
    DisableBios = 58,
    HostSettingA = 59,
    SelectableBoot = 60,
    HostSettingB = 63,
    ExtendedLogging = 64,
    FastPosting = 65,
    LipReset = 66,
    LipFullLogin = 67,
    TargetReset = 68,
    BootName = 72,
    BootLun = 80,
    LoopResetDelay = 81,
    PortDownRetryCount = 82,
    LunsPerTarget = 83,
    EfiBootPortName = 84,  // small images on EFI hosts, where BootName is the node's
    SelectiveLogin = 92,
    AltBootDevice = 93,
    BootOrderList = 94,
    SelectiveLun = 95,
    WorldLogin = 96,
    LinkDownTimeout = 97,
    Alt1BootName = 98,
    Alt1BootLun = 106,
    Alt2BootName = 107,
    Alt2BootLun = 115,
    Alt3BootName = 116,
    Alt3BootLun = 124,
    SecondSubsystemVendor = 125,
    SecondSubsystemDevice = 126,
    SubsystemVendor = 127,
    SubsystemDevice = 128,
    FabricAssignedWwn = 130,
    FabricAssignedBootLun = 131,
};

// Areas of large images that have no variable.
struct NvramArea {
    u16 offset, length;
};
constexpr NvramArea kEnodeMacArea{64, 6};

// A name or an address that nobody has given: zeros or ones throughout.
bool is_blank(base::Bytes name);

class NvramImage {
  public:
    explicit NvramImage(const SDMDevice& port);              // zeros, as many as the chip has
    NvramImage(const SDMDevice& port, base::Bytes content);  // its first bytes, which must be there

    u32 get(NvramVariable variable) const;
    void set(NvramVariable variable, u32 value);
    base::Wwn name(NvramVariable first) const;
    void set_name(NvramVariable first, const base::Wwn& name);

    base::Bytes bytes() const { return {content_.data(), size_}; }
    base::MutableBytes bytes() { return {content_.data(), size_}; }
    base::MutableBytes area(NvramArea area) {
        return base::MutableBytes(content_).subspan(area.offset, area.length);
    }
    bool is_large() const { return size_ == kLargeNvram; }

    // It has its signature and the right checksum. Nothing may be kept of any other: not its settings, its
    // names, nor its ids.
    bool is_sound() const;
    // The library has stored all that it was given.
    bool is_complete() const { return complete_; }

  private:
    u32 handle_;
    std::size_t size_;
    bool complete_ = true;
    std::array<u8, kLargeNvram> content_{};
};

// An adapter has two: the one that it was started with, and the one that it will be started with.
enum class NvramSet { Initial, Current };

// Reads one into the port's record, which stays as it was when that fails. The library's status. A damaged
// image is read, too.
u32 read_nvram(SDMDevice& port, NvramSet which, bool after_write_without_reset = false);
NvramImage held_nvram(const SDMDevice& port, NvramSet which = NvramSet::Current);  // as read last
// The port's own image, as read last: the current one; when that is damaged, the initial one.
std::optional<NvramImage> sound_nvram(const SDMDevice& port);
// The current image, read anew. Nothing when it cannot be read or is damaged: written back with a new
// checksum, or saved, the damage would stay for good.
std::optional<NvramImage> read_sound_nvram(SDMDevice& port);

// Stores the sum of a small image, or of the first 512 bytes of a longer buffer, and returns it. Other sizes
// stay as they are and give SDM_BUFFER_TOO_SMALL.
u32 ComputeNVRAMDataChecksum(base::MutableBytes image);

// The node name goes in only when the port has one of its own.
void UpdateNVRAMPortNameAndNodeName(const SDMDevice& port, NvramImage& image, const base::Wwn& node_name,
                                    const base::Wwn& port_name);

bool isValidGlobalNVRAMSignature(base::Bytes image);
