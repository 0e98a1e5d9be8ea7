#include "flash/lib/boot_versions.h"

#include <span>

#include "flash/lib/components.h"
#include "flash/lib/host.h"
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

struct Reader {
    const char* name;
    Family family;  // whose device ids hosts may name; none: they name protocols
    std::span<const Row> rows;
    bool falls_back;  // on the common rows
};
constexpr Reader kCommonReader = {"cvfuGetImageBootVersions", Family::None, kRows, false};
constexpr Reader kKallorReader = {"GetImageBootVersions", Family::Kallor, kKallorRows, false};
constexpr Reader kR7vReader = {"GetR7VImageBootVersions", Family::R7V, kR7vRows, false};
constexpr Reader kOrvellReader = {"GetOrvellImageBootVersions", Family::Orvell, kOrvellRows, true};

const Row* find_row(std::span<const Row> rows, Protocol protocol, u8 kind) {
    for (const Row& row : rows)
        if (row.protocol == protocol && row.kind == kind) return &row;
    return nullptr;
}

int read(const Reader& reader, base::Bytes chain, Protocol protocol, MultibootVersions& versions) {
    auto failed = [&reader](int status, const char* reason) {
        cvfuLogMessage(kDebug, "%s: %s", reader.name, reason);
        return status;
    };
    cvfuLogMessage(kDebug, "%s: Enter", reader.name);
    base::RomWalk walk(chain);
    for (int index = 0; !walk.complete(); ++index) {
        auto image = walk.next();
        if (!image) return failed(kNoImage, "GetHeaderAndData failed!");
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
        cvfuLogMessage(kDebug, "%s: %s", reader.name, row->name);
        log_image(*image, index);
    }
    cvfuLogMessage(kDebug, "%s: IsThisLastImage TRUE. LAST IMAGE.", reader.name);
    cvfuLogMessage(kDebug, "%s: %s OK.", reader.name, reader.name);
    return 0;
}

}  // namespace

int read_boot_versions(base::Bytes chain, Family family, Protocol protocol, MultibootVersions& versions,
                       const char** name) {
    const Reader& reader = !variant::kReaderForEachFamily ? kCommonReader
                           : family == Family::Kallor     ? kKallorReader
                           : family == Family::R7V        ? kR7vReader
                                                          : kOrvellReader;
    if (name) *name = reader.name;
    return read(reader, chain, protocol, versions);
}

// Hosts name a protocol by its number, or a function by its device id.
static Protocol protocol_of(const Reader& reader, u16 type) {
    constexpr Protocol kNumbers[] = {Protocol::Nic, Protocol::Fcoe, Protocol::Iscsi, Protocol::None,
                                     Protocol::Fc};
    if (reader.family == Family::None) return type < std::size(kNumbers) ? kNumbers[type] : Protocol::None;
    ConvergedFunction function = converged_function(type);
    return function.family == reader.family ? function.protocol : Protocol::None;
}
static int read_for_host(const Reader& reader, const u8* chain, u16 type, MultibootVersions* versions) {
    return answer(int{kNoImage}, [&] {
        int status = read(reader, vouched_boot_code(chain), protocol_of(reader, type), *versions);
        if (status == kUnknownFunction)
            cvfuLogMessage(kDebug,
                           reader.family == Family::None ? "%s: Invalid BOOTCODE Type %u"
                                                         : "%s: Invalid BOOTCODE Type %04X",
                           reader.name, type);
        return status;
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
