#include "port/templates/builders.h"

#include "base/checksum.h"
#include "base/cli_status.h"
#include "core/board/board.h"
#include "core/board/subsystem.h"

namespace {

constexpr KeyWords kNvramKeys[] = {
    {"checksum", FieldKey::Checksum},
    {"serial number", FieldKey::SerialNumber},
    {"subsystem vendor ID", FieldKey::VendorId},
    {"subsystem device ID", FieldKey::DeviceId},
};
constexpr u64 kSerialLength = 3;

std::optional<u16> own_id(const TemplateLine& line, SubsystemIds own) {
    if (line.kind != TemplateLine::Kind::Number) return std::nullopt;
    if (line.key == FieldKey::VendorId) return own.vendor;
    return line.key == FieldKey::DeviceId ? std::optional(own.device) : std::nullopt;
}

// The ids that the built image is to have: the file's, or where it has none the adapter's own.
SubsystemIds expected_ids(const Template& file, SubsystemIds own) {
    for (const TemplateLine& line : file.lines())
        if (own_id(line, own) && line.value.value_or(0) != 0)
            (line.key == FieldKey::VendorId ? own.vendor : own.device) = static_cast<u16>(*line.value);
    return own;
}

bool is_foreign(const Template& file, SubsystemIds own, bool zero_fits) {
    return std::ranges::any_of(file.lines(), [&](const TemplateLine& line) {
        const auto id = own_id(line, own);
        return id && line.value && static_cast<u16>(*line.value) != *id && !(zero_fits && *line.value == 0);
    });
}

// The fields of the serial number, which takes the last three bytes of them.
struct SerialArea {
    u64 offset = 0, bits = 0;

    explicit SerialArea(const Template& file) {
        if (const TemplateLine* first = file.find(FieldKey::SerialNumber))
            offset = std::max<u64>(first->end(), 1) - 1;
        for (const TemplateLine& line : file.lines())
            if (line.key == FieldKey::SerialNumber) bits += line.width;
    }
    u64 length() const { return bits / 8; }
    u64 number_offset() const { return offset + std::max(length(), kSerialLength) - kSerialLength; }
};

bool has_signature(base::Bytes image) { return base::find(image, NvramSignature) == 0; }

// A port's own image has a serial number, and ends with its ids and a checksum.
bool is_of_port(const Template& file) {
    const TemplateLine *vendor = file.find(FieldKey::VendorId), *device = file.find(FieldKey::DeviceId);
    return vendor && device && vendor->offset == 504 && device->offset == 506 &&
           file.find(FieldKey::SerialNumber);
}

int build(const Template& file, bool foreign, base::MutableBytes image) {
    if (file.file_size() < image.size()) return kFileSizeIncorrect;
    if (!file.is_sound()) return kFileDataInvalid;
    if (foreign) return kFileForOtherAdapter;
    if (file.image_size() != image.size() || !file.fill(image)) return kFileCorrupted;

    const SerialArea serial(file);
    if (serial.bits % 8 != 0) return kFileDataInvalid;
    for (u64 at = serial.offset; at < std::min<u64>(serial.number_offset(), image.size()); ++at)
        image[at] = 0;
    return kSuccess;
}

}  // namespace

const Dialect kNvramDialect{Dialect::Radix::Decimal, kNvramKeys};

SubsystemIds::SubsystemIds(const NvramImage& image)
    : Subsystem{static_cast<u16>(image.get(NvramVariable::SubsystemVendor)),
                static_cast<u16>(image.get(NvramVariable::SubsystemDevice))} {}

SubsystemIds::SubsystemIds(const SDMDevice& port) : Subsystem(pci_subsystem(port)) {
    if (auto image = sound_nvram(port)) *this = SubsystemIds(*image);
}

bool SerialNumber::store(base::MutableBytes image, u64 offset) const {
    constexpr u8 kMultiPort = 0x20, kDated = 0x80;
    constexpr u64 kMarkDistance = 4;
    if (offset < kMarkDistance || !base::holds(image, offset, kSerialLength)) return false;
    const bool dated = date_code >= 525 && date_code <= 9699;
    if (multi_port) image[offset - kMarkDistance] = 1;
    image[offset] =
        static_cast<u8>((value >> 16 & 0x1F) | (multi_port ? kMultiPort : 0) | (dated ? kDated : 0));
    base::store_le16(image, offset + 1, static_cast<u16>(value));
    return true;
}

int updateNvramBuffer(const Template& file, SubsystemIds own, IdCheck check, NvramImage& image,
                      const std::optional<SerialNumber>& serial) {
    if (int status = build(file, check == IdCheck::Compare && is_foreign(file, own, false), image.bytes()))
        return status;
    if (!has_signature(image.bytes())) return kFileDataInvalid;
    // A file that expects its checksum or its ids elsewhere describes something else.
    const TemplateLine* checksum = file.find(FieldKey::Checksum);
    if (image.is_large() && (!checksum || checksum->offset < kLargeNvram - sizeof(u32)))
        return kFileDataInvalid;

    for (const TemplateLine& line : file.lines())
        if (auto id = own_id(line, own); id && line.value == 0u && line.bit == 0 && line.width >= 16)
            base::store_le16(image.bytes(), line.offset, *id);
    if (SubsystemIds(image) != expected_ids(file, own)) return kFileForOtherAdapter;
    if (serial) {
        const SerialArea area(file);
        if (area.length() < kSerialLength || !serial->store(image.bytes(), area.number_offset()))
            return kFileDataInvalid;
    }
    ComputeNVRAMDataChecksum(image.bytes());
    return kSuccess;
}

int updateGlobalNvramBuffer(const Template& file, SubsystemIds own, std::array<u8, kLargeNvram>& image) {
    if (int status = build(file, is_foreign(file, own, true), image)) return status;
    if (!has_signature(image)) return kFileDataInvalid;
    if (is_of_port(file)) return kFileForOtherAdapter;
    const TemplateLine* checksum = file.find(FieldKey::Checksum);  // the end of a word
    if (!checksum || checksum->end() < sizeof(u32) || checksum->end() % sizeof(u32) != 0)
        return kFileDataInvalid;
    const u64 place = checksum->end() - sizeof(u32);
    base::store_le32(image, place, 0);
    base::store_le32(image, place, -base::sum32(image));
    return kSuccess;
}

int build_plain_image(const Template& file, base::MutableBytes image) { return build(file, false, image); }
