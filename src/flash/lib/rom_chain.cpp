#include "flash/lib/rom_chain.h"

#include "base/checksum.h"
#include "base/settings.h"
#include "flash/lib/host.h"

namespace flash {

namespace {
constexpr std::size_t kBlock = 512;

bool is_rom(base::Bytes image) { return base::holds(image, 0, 2) && image[0] == 0x55 && image[1] == 0xAA; }

bool is_driver_of_known_type(const Pci_Data_t& data) {
    return cvfuIsDriverImage(&data) && data.codetype <= kEfi;
}
}  // namespace

std::optional<RomImage> rom_image(base::Bytes chain, std::size_t offset) {
    auto rest = base::part(chain, offset, chain.size() - std::min(offset, chain.size()));
    if (!rest || !is_rom(*rest) || !base::holds(*rest, 0, sizeof(Pci_Header_t))) return std::nullopt;
    u16 place = base::load_record<Pci_Header_t>(*rest).dataoffset;
    if (!base::holds(*rest, place, sizeof(Pci_Data_t))) return std::nullopt;
    RomImage image = {offset, {}, base::load_record<Pci_Data_t>(*rest, place)};
    auto bytes = base::part(*rest, 0, cvfuGetImageLength(&image.data));
    if (std::string_view(image.data.signature, 4) != "PCIR" || !is_driver_of_known_type(image.data) ||
        !bytes || bytes->empty())
        return std::nullopt;
    image.bytes = *bytes;
    return image;
}

std::optional<RomImage> RomWalk::next() {
    if (complete_) return std::nullopt;
    auto image = rom_image(chain_, position_);
    if (!image) return std::nullopt;
    position_ += image->bytes.size();
    complete_ = image->is_last();
    return image;
}

bool has_good_locator(base::Bytes chain) {
    RomWalk walk(chain);
    while (walk.next()) continue;
    if (!walk.complete()) return true;
    auto locator = base::part(chain, walk.position(), sizeof(FLT_Locator));
    return locator && cvfuValidateFLTLocator(locator->data());
}

}  // namespace flash

const char* TypeString(u8 code_type) {
    switch (code_type) {
        case flash::kBios:
            return "(Intel X86 PC compatible)";
        case flash::kFcode:
            return "(PCI Open firmware)";
        case flash::kPxe:
            return "(HP PA RISC)";
        case flash::kEfi:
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

using flash::kDebug;

int cvfuCompareSignature(const uint8_t* buffer, const char* signature) {
    return std::memcmp(buffer, signature, std::strlen(signature)) == 0;
}
uint16_t cvfuGetDataOffset(const uint8_t* buf) {
    return base::load_record<Pci_Header_t>(flash::vouched(buf)).dataoffset;
}
uint16_t cvfuGetDataLength(const Pci_Data_t* pcir) { return pcir->pcidatalen; }
uint32_t cvfuGetImageLength(const Pci_Data_t* pcir) { return pcir->imagelength * u32{flash::kBlock}; }

int cvfuIsBIOSImage(const Pci_Data_t* pcir) { return pcir->codetype == flash::kBios; }
int cvfuIsBiosImage(const Pci_Data_t* pcir) { return cvfuIsBIOSImage(pcir); }
int cvfuIsFcodeImage(const Pci_Data_t* pcir) { return pcir->codetype == flash::kFcode; }
int cvfuIsEfiImage(const Pci_Data_t* pcir) { return pcir->codetype == flash::kEfi; }
// Boot code for PXE may be x86 code too; callers ask for a BIOS first.
int cvfuIsPXEImage(const Pci_Data_t* pcir) { return pcir->codetype == flash::kPxe || cvfuIsBIOSImage(pcir); }
int cvfuIsLastImage(const Pci_Data_t* pcir) { return pcir->indicator >> 7; }
int cvfuIsDriverImage(const Pci_Data_t* pcir) { return pcir->did < 1 || pcir->did > 3; }
int cvfuIsVendorImage(const Pci_Data_t* pcir) { return pcir->vid == MakerPciVendorId; }

int cvfuGetHeaderAndData(const uint8_t* buf, const Pci_Header_t** header, const Pci_Data_t** data) {
    *header = reinterpret_cast<const Pci_Header_t*>(buf);
    if (!flash::is_rom(flash::vouched(buf))) return 0;
    *data = reinterpret_cast<const Pci_Data_t*>(buf + cvfuGetDataOffset(buf));
    return cvfuCompareSignature(buf + cvfuGetDataOffset(buf), "PCIR") &&
           flash::is_driver_of_known_type(**data);
}

int cvfuGetFileImageHeader(FILE* fp, uint8_t* header, uint8_t* data, long start) {
    auto failed = [](const char* text) {
        cvfuLogMessage(kDebug, "%s", text);
        return 0;
    };
    if (std::fseek(fp, start, SEEK_SET)) return failed("Failed to wind file to header!");
    if (std::fread(header, sizeof(Pci_Header_t), 1, fp) != 1)
        return failed("Failed to read header from file!");
    if (!flash::is_rom({header, sizeof(Pci_Header_t)}))
        return failed("Failed to recognize header signature!");
    if (std::fseek(fp, start + cvfuGetDataOffset(header), SEEK_SET))
        return failed("Failed to wind file to data!");
    if (std::fread(data, sizeof(Pci_Data_t), 1, fp) != 1) return failed("Failed to read data from file!");
    if (!cvfuCompareSignature(data, "PCIR")) return failed("Failed to recognize data signature!");
    return 1;
}

void cvfuPrintDataStructure(const Pci_Header_t*, const Pci_Data_t* p, int image) {
    cvfuLogMessage(kDebug, "Image %d  %s", image, cvfuIsLastImage(p) ? "(Last)" : "(More)");
    cvfuLogMessage(kDebug, "Signature %.4s", p->signature);
    cvfuLogMessage(kDebug, "Vendor Id %04X", p->vid);
    cvfuLogMessage(kDebug, "Device Id %04X %s", p->did, IdentityString(p->did));
    cvfuLogMessage(kDebug, "Revision  %02d.%02d", p->revisionlevel[1], p->revisionlevel[0]);
    cvfuLogMessage(kDebug, "Length    %ld bytes", static_cast<long>(cvfuGetImageLength(p)));
    cvfuLogMessage(kDebug, "Code Type %02X  %s", p->codetype, TypeString(p->codetype));
}

const uint8_t* cvfuGetBootCodeEnd(const uint8_t* buffer) {
    flash::RomWalk walk(flash::vouched(buffer));
    while (walk.next()) continue;
    return walk.complete() ? buffer + walk.position() : nullptr;
}

uint16_t cvfu_cvpci_chg_endian(const uint8_t* tbuf, int) { return base::load_le16(flash::vouched(tbuf), 0); }
