#include "flash/lib/boot_versions.h"

#include <span>

#include "flash/lib/components.h"
#include "flash/lib/host.h"
#include "flash/lib/log.h"
#include "flash/lib/rom_chain.h"
#include "flash/lib/variant.h"

namespace flash {

namespace {

struct Row {
    Protocol protocol;
    base::RomCode kind;
    std::size_t field;    // of the major version, in the versions record
    const char* version;  // in the log: "... Version : 03.12"
    const char* name;     // and the line behind it
};

constexpr Row kRows[] = {
    {Protocol::Nic, base::kRomBios, NEW_VERSION(PxeBoot), "NIC PXE Boot", "NIC PXE Boot"},
    {Protocol::Fcoe, base::kRomBios, NEW_VERSION(FCoEBios), "FCoE Bios", "FCoE Bios Boot"},
    {Protocol::Iscsi, base::kRomBios, NEW_VERSION(iSCSIBios), "ISCSI Bios", "ISCSI Bios Boot"},
    {Protocol::Fc, base::kRomBios, NEW_VERSION(Bios), "FC Bios", "FC Bios Boot"},
    {Protocol::Nic, base::kRomPxe, NEW_VERSION(PxeBoot), "PxeBoot", "NIC PXE Boot"},
    {Protocol::Fcoe, base::kRomPxe, NEW_VERSION(FCoEBios), "FCoE Bios", "FCoE Bios Boot"},
    {Protocol::Iscsi, base::kRomPxe, NEW_VERSION(iSCSIBios), "UEFI", "ISCSI EFI Boot"},
    {Protocol::Fc, base::kRomPxe, NEW_VERSION(Bios), "FC Bios", "FC Bios Boot"},
    {Protocol::Nic, base::kRomFcode, NEW_VERSION(NicFCode), "NIC Fcode", "NIC FCode Boot"},
    {Protocol::Fcoe, base::kRomFcode, NEW_VERSION(FCoEFCode), "FCoE Fcode", "FCoE Fcode Boot"},
    {Protocol::Iscsi, base::kRomFcode, NEW_VERSION(iSCSIFCode), "iSCSI Fcode", "iSCSI Fcode Boot"},
    {Protocol::Fc, base::kRomFcode, NEW_VERSION(FCode), "FC FCode", "FC FCode Boot"},
    {Protocol::Nic, base::kRomEfi, NEW_VERSION(NicEfi), "NIC EFI", "NIC EFI Boot"},
    {Protocol::Fcoe, base::kRomEfi, NEW_VERSION(FCoEEFI), "FCoE EFI", "FCoE EFI Boot"},
    {Protocol::Iscsi, base::kRomEfi, NEW_VERSION(iSCSIEfi), "iSCSI EFI", "iSCSI EFI Boot"},
    {Protocol::Fc, base::kRomEfi, NEW_VERSION(EFI), "FCoE EFI", "FCoE EFI Boot"},
};

// The engine's readers file FCoE versions as Fibre Channel ones: all of them, or (Orvell) those of the BIOS.
constexpr Row kKallorRows[] = {
    {Protocol::Nic, base::kRomBios, NEW_VERSION(PxeBoot), "PxeBoot", "PXE NIC Boot"},
    {Protocol::Fcoe, base::kRomBios, NEW_VERSION(Bios), "Bios", "BIOS FC Boot"},
    {Protocol::Nic, base::kRomFcode, NEW_VERSION(NicFCode), "NIC Fcode", "FCode NIC Boot"},
    {Protocol::Fcoe, base::kRomFcode, NEW_VERSION(FCode), "FC Fcode", "FCode FC Boot"},
    {Protocol::Nic, base::kRomEfi, NEW_VERSION(NicEfi), "PxeBoot", "EFI NIC Boot"},
    {Protocol::Fcoe, base::kRomEfi, NEW_VERSION(EFI), "EFI", "EFI FC Boot"},
};
constexpr Row kR7vRows[] = {
    {Protocol::Nic, base::kRomBios, NEW_VERSION(PxeBoot), "PxeBoot", "NIC PXE Boot"},
    {Protocol::Fcoe, base::kRomBios, NEW_VERSION(Bios), "FCoE Bios", "FCoE Bios Boot"},
    {Protocol::Iscsi, base::kRomBios, NEW_VERSION(iSCSIBios), "UEFI", "ISCSI EFI Boot"},
    {Protocol::Nic, base::kRomPxe, NEW_VERSION(PxeBoot), "PxeBoot", "NIC PXE Boot"},
    {Protocol::Fcoe, base::kRomPxe, NEW_VERSION(Bios), "FCoE Bios", "FCoE Bios Boot"},
    {Protocol::Iscsi, base::kRomPxe, NEW_VERSION(iSCSIBios), "UEFI", "ISCSI EFI Boot"},
    {Protocol::Nic, base::kRomFcode, NEW_VERSION(NicFCode), "NIC Fcode", "NIC FCode Boot"},
    {Protocol::Fcoe, base::kRomFcode, NEW_VERSION(FCode), "Fcode FCoE", "FCoE FCode Boot"},
    {Protocol::Iscsi, base::kRomFcode, NEW_VERSION(iSCSIFCode), "iSCSI FCoE", "iSCSI FCoE Boot"},
    {Protocol::Nic, base::kRomEfi, NEW_VERSION(NicEfi), "PxeBoot", "NIC EFI Boot"},
    {Protocol::Fcoe, base::kRomEfi, NEW_VERSION(EFI), "EFI", "FCoE EFI Boot"},
    {Protocol::Iscsi, base::kRomEfi, NEW_VERSION(iSCSIEfi), "EFI", "FCoE EFI Boot"},
};
constexpr Row kOrvellRows[] = {
    {Protocol::Fcoe, base::kRomBios, NEW_VERSION(Bios), "FCoE Bios", "FCoE Bios Boot"},
    {Protocol::Fcoe, base::kRomPxe, NEW_VERSION(Bios), "FCoE Bios", "FCoE Bios Boot"},
};

// What a reader says around its images.
struct Frame {
    const char *enter, *no_image, *last_image, *leave;
};
constexpr char kNoHeader[] = "GetHeaderAndData failed!", kLastImage[] = "IsThisLastImage TRUE. LAST IMAGE.";

struct Reader {
    const char* name;
    Family family;  // whose device ids hosts may name; none: they name protocols
    std::span<const Row> rows;
    bool falls_back;  // on the common rows
    Frame says;
};
constexpr Reader kCommonReader = {"cvfuGetImageBootVersions",
                                  Family::None,
                                  kRows,
                                  false,
                                  {"Enter", kNoHeader, kLastImage, "cvfuGetImageBootVersions OK."}};
constexpr Reader kKallorReader = {"GetImageBootVersions",
                                  Family::Kallor,
                                  kKallorRows,
                                  false,
                                  {"GetImageBootVersions ENTER", "GetHeaderAndData FALSE", nullptr,
                                   "GetImageBootVersions LEAVE CVFU_STATUS_SUCCESSful."}};
constexpr Reader kR7vReader = {"GetR7VImageBootVersions",
                               Family::R7V,
                               kR7vRows,
                               false,
                               {"Enter", kNoHeader, nullptr, "GetR7VImageBootVersions OK."}};
constexpr Reader kOrvellReader = {"GetOrvellImageBootVersions",
                                  Family::Orvell,
                                  kOrvellRows,
                                  true,
                                  {"Enter", kNoHeader, kLastImage, "GetOrvellImageBootVersions OK."}};

const Row* find_row(std::span<const Row> rows, Protocol protocol, u8 kind) {
    for (const Row& row : rows)
        if (row.protocol == protocol && row.kind == kind) return &row;
    return nullptr;
}

void say(const Reader& reader, const char* text) {
    if (text) cvfuLogMessage(kDebug, "%s: %s", reader.name, text);
}

int read_images(const Reader& reader, base::Bytes chain, Protocol protocol, MultibootVersions& versions) {
    auto failed = [&reader](int status, const char* reason) {
        say(reader, reason);
        return status;
    };
    base::RomWalk walk(chain);
    for (int index = 0; !walk.complete(); ++index) {
        auto image = walk.next();
        if (!image) return failed(kNoImage, reader.says.no_image);
        // Kallor chips have no PXE images.
        if (&reader == &kKallorReader && image->code == base::kRomPxe)
            return failed(kUnknownImage, "Unknown Image");
        const Row* row = find_row(reader.rows, protocol, image->code);
        if (!row && reader.falls_back) row = find_row(kRows, protocol, image->code);
        if (!row) return kUnknownFunction;
        const u8 version[] = {image->major, image->minor};
        file_version(versions, row->field, version);
        cvfuLogMessage(kDebug, "%s: %s Version : %02d.%02d", reader.name, row->version, version[0],
                       version[1]);
        say(reader, row->name);
        log_image(*image, index);
    }
    say(reader, reader.says.last_image);
    return 0;
}

// `type` is the protocol as the reader's callers name it.
int read(const Reader& reader, base::Bytes chain, Protocol protocol, u16 type, MultibootVersions& versions) {
    say(reader, reader.says.enter);
    int status = read_images(reader, chain, protocol, versions);
    if (status == kUnknownFunction)
        cvfuLogMessage(
            kDebug,
            reader.family == Family::None ? "%s: Invalid BOOTCODE Type %u" : "%s: Invalid BOOTCODE Type %04X",
            reader.name, type);
    say(reader, reader.says.leave);  // after a failure, too
    return status;
}

// Hosts name a protocol by its number, or a function by its device id.
constexpr Protocol kNumbers[] = {Protocol::Nic, Protocol::Fcoe, Protocol::Iscsi, Protocol::Rdma,
                                 Protocol::Fc};
u16 type_of(const Reader& reader, Family family, Protocol protocol) {
    if (reader.family != Family::None) return function_of(family, protocol);
    return static_cast<u16>(std::ranges::find(kNumbers, protocol) - kNumbers);
}

}  // namespace

int read_boot_versions(base::Bytes chain, Family family, Protocol protocol, MultibootVersions& versions,
                       const char** name) {
    const Reader& reader = !variant::kReaderForEachFamily ? kCommonReader
                           : family == Family::Kallor     ? kKallorReader
                           : family == Family::R7V        ? kR7vReader
                                                          : kOrvellReader;
    if (name) *name = reader.name;
    return read(reader, chain, protocol, type_of(reader, family, protocol), versions);
}

int read_boot_versions_for_driver(base::Bytes chain, Family family, Protocol protocol,
                                  MultibootVersions& versions, const char** reader) {
    constexpr const char* kReaders[] = {"GetTamberImageVersions", "GetImageVersions", "GetR7VImageVersions",
                                        "GetOrvellImageVersions", "GetBreskaImageVersions"};  // by family
    constexpr const char* kKinds[] = {"Bios", "FCode", "PXE", "EFI"};
    const char* name = *reader = kReaders[static_cast<int>(family)];
    const bool is_kallor = family == Family::Kallor, is_nic = protocol == Protocol::Nic;
    const auto log = is_kallor ? core_log : trace;
    // Chips without Fibre Channel functions file their FCoE versions as Fibre Channel ones.
    if (protocol == Protocol::Fcoe && (is_kallor || family == Family::R7V)) protocol = Protocol::Fc;
    const char* side = is_nic                       ? "NIC"
                       : protocol == Protocol::Fc   ? "FC"
                       : protocol == Protocol::Fcoe ? "FCoE"
                                                    : "iSCSI";

    base::RomWalk walk(chain);
    for (int index = 0; auto image = walk.next(); ++index) {
        if (is_kallor && !is_nic && image->code == base::kRomPxe) {
            log("%s: Invalid boot code type %04X", name, function_of(family, Protocol::Fcoe));
            return kUnknownFunction;
        }
        file_version(versions, find_row(kRows, protocol, image->code)->field, {image->major, image->minor});
        const char* kind = kKinds[is_nic && image->code == base::kRomBios ? u8{base::kRomPxe} : image->code];
        log("%s: %s %s%s Version : %02d.%02d", name, is_kallor ? kind : side, is_kallor ? side : kind,
            is_kallor && is_nic ? " Boot" : "", image->major, image->minor);
        log_image(*image, index);
    }
    log("%s: %s", name, walk.complete() ? "Last image." : kNoHeader);
    return walk.complete() ? 0 : kNoImage;
}

static Protocol protocol_of(const Reader& reader, u16 type) {
    if (reader.family == Family::None) return type < std::size(kNumbers) ? kNumbers[type] : Protocol::None;
    ConvergedFunction function = converged_function(type);
    return function.family == reader.family ? function.protocol : Protocol::None;
}
static int read_for_host(const Reader& reader, const u8* chain, u16 type, MultibootVersions* versions) {
    return answer(int{kNoImage}, [&] {
        return read(reader, vouched_boot_code(chain), protocol_of(reader, type), type, *versions);
    });
}

}  // namespace flash

using namespace flash;

int cvfuGetImageBootVersions(const uint8_t* buf, MultibootVersions* versions, uint16_t type) {
    return read_for_host(variant::kReaderForEachFamily ? kKallorReader : kCommonReader, buf, type, versions);
}
#if FLASH_ENGINE_VARIANT
int cvfuGetR7VImageBootVersions(const uint8_t* buf, MultibootVersions* versions, uint16_t type) {
    return read_for_host(kR7vReader, buf, type, versions);
}
int cvfuGetOrvellImageBootVersions(const uint8_t* buf, MultibootVersions* versions, uint16_t type) {
    return read_for_host(kOrvellReader, buf, type, versions);
}
#endif
