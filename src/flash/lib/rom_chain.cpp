// Steps on PCI expansion-ROM images that hosts may call, and the log of images.
#include "flash/lib/rom_chain.h"

#include "base/checksum.h"
#include "base/maker.h"
#include "base/rom.h"
#include "base/text.h"
#include "flash/lib/host.h"
#include "flash/lib/log.h"

namespace flash {

static void log_line(bool is_error, const char* text) {
    cvfuLogMessage(is_error ? kError : kDebug, "%s", text);
}

base::RomWalk walk_chain(BootRules rules, base::Bytes chain) {
    return base::RomWalk(chain, rules == kLibraryRules ? nullptr : log_line);
}

bool has_good_locator(BootRules rules, base::Bytes chain) {
    base::RomWalk walk = walk_chain(rules, chain);
    while (walk.next()) continue;
    if (!walk.complete()) return true;
    auto locator = base::part(chain, walk.position(), sizeof(FLT_Locator));
    if (!locator) return false;
    return rules == kLibraryRules ? cvfuValidateFLTLocator(locator->data()) : ValidateFLTLocator(*locator);
}

bool ValidateFLTLocator(base::Bytes locator) {
    trace("ValidateFLTLocator: Enter..");
    const char* fault = !base::same_word(base::text_at(locator, 0, 4), "VFLT") ? "Signature Match Failed!"
                        : base::sum16(locator.first(sizeof(FLT_Locator))) != 0 ? "Checksum Failed!"
                                                                               : nullptr;
    (fault ? core_log : trace)("ValidateFLTLocator: %s", fault ? fault : "FLTDS OK!");
    return !fault;
}

bool preserve_defaults(base::Bytes current, base::MutableBytes fresh) {
    return base::keep_bios_defaults(current, fresh, log_line);
}

void log_image(const base::RomImage& image, int index) {
    cvfuPrintDataStructure(nullptr, reinterpret_cast<const Pci_Data_t*>(image.data.data()), index);
}

}  // namespace flash

const char* TypeString(u8 code_type) {
    switch (code_type) {
        case base::kRomBios:
            return "(Intel X86 PC compatible)";
        case base::kRomFcode:
            return "(PCI Open firmware)";
        case base::kRomPxe:
            return "(HP PA RISC)";
        case base::kRomEfi:
            return "(EFI driver)";
        default:
            return "";
    }
}

const char* IdentityString(u16 device) {
    switch (device) {
        case 1:
            return "(VPD data)";
        case 2:
            return "(6310 firmware)";
        case 3:
            return "(6410 firmware)";
        default:
            return "";
    }
}

using flash::core_log;
using flash::kDebug;

static bool is_rom(const uint8_t* buf) { return buf[0] == 0x55 && buf[1] == 0xAA; }

int cvfuCompareSignature(const uint8_t* buffer, const char* signature) {
    return std::memcmp(buffer, signature, std::strlen(signature)) == 0;
}
uint16_t cvfuGetDataOffset(const uint8_t* buf) { return flash::record_at<Pci_Header_t>(buf).dataoffset; }
uint16_t cvfuGetDataLength(const Pci_Data_t* pcir) { return pcir->pcidatalen; }
uint32_t cvfuGetImageLength(const Pci_Data_t* pcir) { return pcir->imagelength * 512u; }

int cvfuIsBIOSImage(const Pci_Data_t* pcir) { return pcir->codetype == base::kRomBios; }
int cvfuIsBiosImage(const Pci_Data_t* pcir) { return cvfuIsBIOSImage(pcir); }
int cvfuIsFcodeImage(const Pci_Data_t* pcir) { return pcir->codetype == base::kRomFcode; }
int cvfuIsEfiImage(const Pci_Data_t* pcir) { return pcir->codetype == base::kRomEfi; }
// Boot code for PXE may be x86 code too; callers ask for a BIOS first.
int cvfuIsPXEImage(const Pci_Data_t* pcir) {
    return pcir->codetype == base::kRomPxe || cvfuIsBIOSImage(pcir);
}
int cvfuIsLastImage(const Pci_Data_t* pcir) { return pcir->indicator >> 7; }
int cvfuIsDriverImage(const Pci_Data_t* pcir) { return pcir->did < 1 || pcir->did > 3; }
int cvfuIsVendorImage(const Pci_Data_t* pcir) { return pcir->vid == MakerPciVendorId; }

int cvfuGetHeaderAndData(const uint8_t* buf, const Pci_Header_t** header, const Pci_Data_t** data) {
    *header = reinterpret_cast<const Pci_Header_t*>(buf);
    if (!is_rom(buf)) return 0;
    *data = reinterpret_cast<const Pci_Data_t*>(buf + cvfuGetDataOffset(buf));
    return cvfuCompareSignature(buf + cvfuGetDataOffset(buf), "PCIR") && cvfuIsDriverImage(*data) &&
           (*data)->codetype <= base::kRomEfi;
}

int cvfuGetFileImageHeader(FILE* fp, uint8_t* header, uint8_t* data, long start) {
    auto failed = [](const char* text) {
        cvfuLogMessage(kDebug, "%s", text);
        return 0;
    };
    if (std::fseek(fp, start, SEEK_SET)) return failed("Failed to wind file to header!");
    if (std::fread(header, sizeof(Pci_Header_t), 1, fp) != 1)
        return failed("Failed to read header from file!");
    if (!is_rom(header)) return failed("Failed to recognize header signature!");
    if (std::fseek(fp, start + cvfuGetDataOffset(header), SEEK_SET))
        return failed("Failed to wind file to data!");
    if (std::fread(data, sizeof(Pci_Data_t), 1, fp) != 1) return failed("Failed to read data from file!");
    if (!cvfuCompareSignature(data, "PCIR")) return failed("Failed to recognize data signature!");
    return 1;
}

void cvfuPrintDataStructure(const Pci_Header_t*, const Pci_Data_t* p, int image) {
    core_log("Image %d  %s", image, cvfuIsLastImage(p) ? "(Last)" : "(More)");
    core_log("Signature %.4s", p->signature);
    core_log("Vendor Id %04X", p->vid);
    core_log("Device Id %04X %s", p->did, IdentityString(p->did));
    core_log("Revision  %02d.%02d", p->revisionlevel[1], p->revisionlevel[0]);
    core_log("Length    %ld bytes", static_cast<long>(cvfuGetImageLength(p)));
    core_log("Code Type %02X  %s", p->codetype, TypeString(p->codetype));
}

const uint8_t* cvfuGetBootCodeEnd(const uint8_t* buffer) {
    base::RomWalk walk(flash::vouched_boot_code(buffer));
    while (walk.next()) continue;
    return walk.complete() ? buffer + walk.position() : nullptr;
}

int cvfuPreserveKXPDefaults(const uint8_t* biosOriBuf, uint8_t* pBuffer, uint32_t iMaxSize) {
    return flash::answer(-1, [&] {
        return flash::preserve_defaults({biosOriBuf, iMaxSize}, {pBuffer, iMaxSize}) ? 0 : -1;
    });
}

uint16_t cvfu_cvpci_chg_endian(const uint8_t* tbuf, int) { return base::load_le16({tbuf, 2}, 0); }
