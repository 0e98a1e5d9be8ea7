#include "port/nvram/image.h"

#include "base/checksum.h"
#include "core/board/board.h"
#include "core/runtime/log.h"

namespace {
NvramVariable byte_of(NvramVariable name, u32 index) { return NvramVariable{static_cast<u32>(name) + index}; }
}  // namespace

bool is_blank(base::Bytes name) {
    return std::ranges::all_of(name, [](u8 byte) { return byte == 0; }) ||
           std::ranges::all_of(name, [](u8 byte) { return byte == 0xFF; });
}

NvramImage::NvramImage(const SDMDevice& port) : handle_(port.DeviceHandle), size_(chip_of(port).nvram_size) {}

NvramImage::NvramImage(const SDMDevice& port, base::Bytes content) : NvramImage(port) {
    if (content.size() < size_) throw base::OutOfView();
    base::store_bytes(content_, 0, content.first(size_));
}

u32 NvramImage::get(NvramVariable variable) const {
    return SDGetVariableValue(handle_, content_.data(), static_cast<u32>(variable));
}

void NvramImage::set(NvramVariable variable, u32 value) {
    complete_ &= SDSetVariableValue(handle_, content_.data(), static_cast<u32>(variable), value) == SDM_OK;
}

base::Wwn NvramImage::name(NvramVariable first) const {
    base::Wwn name;
    for (u32 i = 0; i < name.bytes.size(); ++i) name.bytes[i] = static_cast<u8>(get(byte_of(first, i)));
    return name;
}

void NvramImage::set_name(NvramVariable first, const base::Wwn& name) {
    for (u32 i = 0; i < name.bytes.size(); ++i) set(byte_of(first, i), name.bytes[i]);
}

bool NvramImage::is_sound() const {
    NvramImage summed = *this;
    ComputeNVRAMDataChecksum(summed.bytes());
    return std::ranges::equal(summed.bytes(), bytes()) && base::find(bytes(), NvramSignature) == 0;
}

u32 read_nvram(SDMDevice& port, NvramSet which, bool after_write_without_reset) {
    constexpr i32 kCurrentType = 1, kInitialType = 2;
    const bool current = which == NvramSet::Current;
    auto read = [&] {
        std::array<u8, kLargeNvram> image{};
        const u32 status =
            SDGetNVRam(port.DeviceHandle, after_write_without_reset, current ? kCurrentType : kInitialType,
                       image.data(), chip_of(port).nvram_size);
        if (status == SDM_OK) (current ? port.DeviceCurrentNVRAM : port.DeviceInitialNVRAM) = image;
        return status;
    };
    const u32 status = read();
    // An answer that came back short must not pass for a damaged image.
    return status == SDM_OK && !held_nvram(port, which).is_sound() ? read() : status;
}

NvramImage held_nvram(const SDMDevice& port, NvramSet which) {
    return {port, which == NvramSet::Current ? port.DeviceCurrentNVRAM : port.DeviceInitialNVRAM};
}

std::optional<NvramImage> sound_nvram(const SDMDevice& port) {
    for (NvramSet which : {NvramSet::Current, NvramSet::Initial})
        if (NvramImage image = held_nvram(port, which); image.is_sound()) return image;
    return std::nullopt;
}

std::optional<NvramImage> read_sound_nvram(SDMDevice& port) {
    if (read_nvram(port, NvramSet::Current) != SDM_OK) return std::nullopt;
    const NvramImage image = held_nvram(port);
    return image.is_sound() ? std::optional(image) : std::nullopt;
}

u32 ComputeNVRAMDataChecksum(base::MutableBytes image) {
    if (image.size() == kSmallNvram) {
        const u32 checksum = -u32{base::sum8(image.first(kSmallNvram - 1))};
        image.back() = static_cast<u8>(checksum);
        return checksum;
    }
    if (image.size() < kLargeNvram) return SDM_BUFFER_TOO_SMALL;
    constexpr std::size_t kPlace = kLargeNvram - sizeof(u32);
    const u32 checksum = -base::sum32(image.first(kPlace));
    base::store_le32(image, kPlace, checksum);
    return checksum;
}

void UpdateNVRAMPortNameAndNodeName(const SDMDevice& port, NvramImage& image, const base::Wwn& node_name,
                                    const base::Wwn& port_name) {
    const u32 own_node_name = held_nvram(port, NvramSet::Initial).get(NvramVariable::OwnNodeName);
    image.set_name(NvramVariable::PortName, port_name);
    image.set(NvramVariable::OwnNodeName, own_node_name);
    if (own_node_name) image.set_name(NvramVariable::NodeName, node_name);
}

bool isValidGlobalNVRAMSignature(base::Bytes image) {
    if (image.size() < NvramSignature.size()) return false;
    VTCXLogMessage(kDebug, "isValidGlobalNVRAMSignature: Signature=0x%x", base::load_le32(image, 0));
    if (base::text_at(image, 0, NvramSignature.size()) == NvramSignature) return true;
    VTCXLogMessage(kDebug, "isValidGlobalNVRAMSignature: Invalid signature!");
    return false;
}
