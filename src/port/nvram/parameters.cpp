/*
 * Moves a port's settings between an NVRAM image and an HBAParameters record by one table, whose
 * rows pair a field with a variable and say on which chips it is read and on which written. load()
 * and store() walk the table and treat apart what does not fit a plain copy, such as the link down
 * timeout. UpdateHBAParameters() changes a copy of the port's own image and passes it to
 * write_nvram(); SaveAdapterNVRAMSettings() changes the caller's image and passes it to
 * updateNVRam(), which first takes over the port's identity.
 */
#include "port/nvram/parameters.h"

#include "base/cli_status.h"
#include "core/board/board.h"
#include "core/runtime/log.h"
#include "core/runtime/writing.h"
#include "port/nvram/boot_settings.h"

namespace {

// Sets of chips that a table row can name. None as the written set makes a value read-only; as
// `left_out` in store() it leaves out nothing more, since such rows are not written anyway.
enum class Chips : u8 { None, All, WithLinkOptions, SmallImage, LargeImage, FabricAssigned };

// Goes by the port's chip, not by the image at hand, so the caller's image must be one for this
// port.
bool is_among(Chips chips, const SDMDevice& port) {
    switch (chips) {
        case Chips::None:
            return false;
        case Chips::All:
            return true;
        case Chips::WithLinkOptions:
            return chip_of(port).nvram.link_options;
        case Chips::SmallImage:
            return chip_of(port).nvram_size == kSmallNvram;
        case Chips::LargeImage:
            return chip_of(port).nvram_size == kLargeNvram;
        case Chips::FabricAssigned:
            return chip_of(port).nvram.fabric_assigned;
    }
    return false;
}

struct Stored {
    const char* name;
    i32 HBAParameters::*field;
    NvramVariable variable;
    // The sets differ where a value is shown on more chips than it is stored on: BootLunNumber is
    // read on all and written on none, EnableLipReset is read on all and written on those with a
    // small NVRAM.
    Chips read, written;
};

using enum Chips;
using enum NvramVariable;
// Gives a row its name and its pointer to member from one word, so the log cannot name another
// field than the one that is filled. The field must be an i32, which is why the boot names are not
// rows.
#define FIELD(name) #name, &HBAParameters::name
// clang-format off
constexpr Stored kStored[] = {
    // field                               variable                read             written
    {FIELD(DataRate),                      DataRate,               WithLinkOptions, WithLinkOptions},
    {FIELD(ConnectionOptions),             ConnectionOptions,      All,             All},
    {FIELD(EnableFibreChannelTapeSupport), FcTape,                 All,             All},
    {FIELD(EnableFibreChannelConfirm),     FcConfirm,              SmallImage,      SmallImage},
    {FIELD(FrameSize),                     FrameSize,              All,             All},
    {FIELD(HardLoopId),                    HardLoopId,             All,             All},
    {FIELD(LoopResetDelay),                LoopResetDelay,         All,             All},
    {FIELD(EnableHardLoopId),              EnableHardLoopId,       All,             All},
    {FIELD(OperationMode),                 OperationMode,          WithLinkOptions, WithLinkOptions},
    {FIELD(InterruptDelayTimer),           InterruptDelayTimer,    WithLinkOptions, WithLinkOptions},
    {FIELD(ExecutionThrottle),             ExecutionThrottle,      All,             All},
    {FIELD(EnableExtendedLogging),         ExtendedLogging,        All,             SmallImage},
    {FIELD(LoginRetryCount),               LoginRetryCount,        All,             All},
    {FIELD(EnableLipReset),                LipReset,               All,             SmallImage},
    {FIELD(PortDownRetryCount),            PortDownRetryCount,     All,             All},
    {FIELD(EnableLipFullLogin),            LipFullLogin,           All,             All},
    {FIELD(LinkDownTimeout),               LinkDownTimeout,        All,             All},
    {FIELD(EnableTargetReset),             TargetReset,            All,             All},
    {FIELD(MaxLunsPerTarget),              LunsPerTarget,          All,             All},
    {FIELD(EnableFastCommandPosting),      FastPosting,            All,             None},
    {FIELD(Enable64BitsAddressing),        Addressing64Bits,       All,             None},
    {FIELD(EnableSelectableBoot),          SelectableBoot,         All,             All},
    {FIELD(BootLunNumber),                 BootLun,                All,             None},
    {FIELD(RecvOutOfOrderDataBit),         OutOfOrderFrames,       LargeImage,      LargeImage},
    {FIELD(DescendingLoopIDSearch),        DescendingLoopIdSearch, All,             All},
    {FIELD(DisableBIOS),                   DisableBios,            All,             All},
    {FIELD(EnableFabricAssignWWN),         FabricAssignedWwn,      FabricAssigned,  FabricAssigned},
    {FIELD(EnableFabricAssignBootLun),     FabricAssignedBootLun,  FabricAssigned,  FabricAssigned},
    {FIELD(SubSystemVendorID0),            SecondSubsystemVendor,  All,             None},
    {FIELD(SubSystemDeviceID0),            SecondSubsystemDevice,  All,             None},
    {FIELD(SubSystemVendorID1),            SubsystemVendor,        All,             None},
    {FIELD(SubSystemDeviceID1),            SubsystemDevice,        All,             None},
};
// clang-format on
#undef FIELD

constexpr std::size_t kExtendedCreditsByte = 406;  // bit 0; it has no variable

// 255 stays 255, while 256 or 300 shows as 0. store() calls this again to recognise such a 0.
i32 shown_timeout(const NvramImage& image) {
    const u32 seconds = image.get(LinkDownTimeout);
    return seconds > 255 ? 0 : static_cast<i32>(seconds);
}

void load(const char* caller, const SDMDevice& port, const NvramImage& image, HBAParameters& parameters) {
    for (const Stored& row : kStored) {
        // A field whose row does not apply keeps what the record held before, so a record that is
        // used again can still carry another port's value.
        if (!is_among(row.read, port)) continue;
        parameters.*row.field = static_cast<i32>(image.get(row.variable));
        VTCXLogMessage(kDebug, "%s: %s=%d", caller, row.name, parameters.*row.field);
    }
    // Has to follow the loop, which has put the raw number there: for 300 the log says 300 and the
    // record 0.
    parameters.LinkDownTimeout = shown_timeout(image);
    parameters.BootPortName = image.name(BootName);
    // The size test comes first, so that byte 406 is not looked up in a small image.
    parameters.EnableLRBit = image.is_large() && (image.bytes()[kExtendedCreditsByte] & 1);
}

void store(const SDMDevice& port, NvramImage& image, const HBAParameters& parameters, bool new_timeout,
           Chips left_out = None) {
    // Worked out while the image still holds its old timeout. With 300 in the image and 0 in the
    // record the two agree, and 300 stays; with 30 in the record, or with `new_timeout`, the
    // record's number is stored.
    const bool keeps_timeout = !new_timeout && parameters.LinkDownTimeout == shown_timeout(image);
    image.set(Changed, 1);
    for (const Stored& row : kStored)
        if (row.written != left_out && is_among(row.written, port) &&
            !(keeps_timeout && row.variable == LinkDownTimeout))
            image.set(row.variable, static_cast<u32>(parameters.*row.field));
}

}  // namespace

base::Wwn RecordName::wwn() const {
    base::Wwn name;
    std::ranges::transform(numbers, name.bytes.begin(), [](i32 number) { return static_cast<u8>(number); });
    return name;
}

int GetHBAParamsInfo(SDMDevice& port, HBAParameters& parameters, NvramSet which) {
    if (isKXP6530(port)) return kChipNotSupported;
    if (u32 status = read_nvram(port, which)) {
        CoreLogMessage(kDebug, "GetHBAParamsInfo: Error=0x%x (%s)", status, SDGetErrorString(status));
        return static_cast<int>(status);
    }
    load("GetHBAParamsInfo", port, held_nvram(port, which), parameters);
    // Comes after load(), which would overwrite it. A record that goes on to UpdateHBAParameters()
    // brings the forced rate, not the one that was read, into the image of a chip whose DataRate
    // is written.
    if (isFCoECNA(port) || isPelmarHBA(port)) {
        VTCXLogMessage(kDebug, "GetHBAParamsInfo: Force data rate from (%d) to 0x5", parameters.DataRate);
        parameters.DataRate = kRate16Gb;
    }
    if (chip_of(port).nvram.point_to_point) {
        VTCXLogMessage(kDebug, "GetHBAParamsInfo: Overriding current Connection Option (%d) to 1",
                       parameters.ConnectionOptions);
        parameters.ConnectionOptions = kPointToPointOnly;
    }
    return kSuccess;
}

u32 UpdateHBAParameters(SDMDevice& port, const HBAParameters& parameters, bool new_timeout) {
    const WritingAdapter writing;
    // All that is not in the record stays as the adapter has it now.
    std::optional<NvramImage> own = read_sound_nvram(port);
    if (!own) return SDM_INVALID_STORE;
    NvramImage& image = *own;
    store(port, image, parameters, new_timeout);
    if (chip_of(port).extended_credits) {
        u8& flags = image.bytes()[kExtendedCreditsByte];
        // The other seven bits stay, and any nonzero number counts as on: 0x06 becomes 0x07, and
        // 0x07 with EnableLRBit 0 becomes 0x06.
        flags = (flags & ~1) | (parameters.EnableLRBit != 0);
    }
    return write_nvram(port, image);
}

u32 PostVerifyHBAParameter(SDMDevice& port) { return read_nvram(port, NvramSet::Current); }

void GetAdapterNVRAMSettings(const SDMDevice& port, const NvramImage& image, HBAParameters& parameters) {
    load("GetAdapterNVRAMSettings", port, image, parameters);
    if (has_efi_boot_layout()) load_efi_boot_settings(image, parameters);
    load_alternate_boot_devices(image, parameters);
    if (chip_of(port).nvram.fabric_assigned)
        VTCXLogMessage(kDebug, "GetAdapterNVRAMSettings: DisableFabricAssignBootLun=%d",
                       parameters.EnableFabricAssignBootLun);
}

int SaveAdapterNVRAMSettings(SDMDevice& port, NvramImage image, const HBAParameters& parameters,
                             Preserve what) {
    // `image` is a copy, so the caller's stays as it was. With Preserve::HostSettings,
    // updateNVRam() later puts the port's own DisableBios, SelectableBoot and ExtendedLogging over
    // those stored here, if the port has a sound image.
    store(port, image, parameters, false, FabricAssigned);
    image.set(ExtendedLogging, static_cast<u32>(parameters.EnableExtendedLogging));  // here on every chip
    return updateNVRam(port, image, what);
}
