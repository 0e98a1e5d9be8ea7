#include "port/templates/overlay.h"

#include "base/checksum.h"
#include "core/runtime/log.h"
#include "port/templates/builders.h"

namespace {

using Kind = TemplateLine::Kind;

constexpr Dialect kKeyless{Dialect::Radix::Hexadecimal};

bool fits(IdRule rule, u16 given, u16 own) {
    return rule.fits == IdRule::kAny || given == own || (given == 0 && rule.fits != IdRule::kOwn) ||
           (given == 0xFFFF && rule.fits == IdRule::kZeroOrOnes);
}

void store_id(base::MutableBytes image, const TemplateLine& number, u16 id) {
    if (static_cast<u16>(*number.value) == id) return;
    for (u64 at = number.offset; at < number.end(); ++at)
        image[at] = static_cast<u8>(at == number.offset ? id : id >> 8);
}

base::Bytes whole_words(base::Bytes image, u64 from, u64 to, u64 width) {
    const auto words = base::part(image, from, to - from);
    if (!words) throw base::OutOfView();
    return image.subspan(from, std::min((words->size() + width - 1) / width * width, image.size() - from));
}

}  // namespace

BoardIds board_ids(const SDMDevice& port) {
    const SubsystemIds ids(port);
    return {ids.vendor, ids.device};
}

Overlay::Overlay(const DataFile& file, const Dialect& dialect, IdRules rules, BoardIds own)
    : status_(file.status()), fields_(file.lines(dialect)), rules_(rules), own_(own) {}

bool Overlay::fits_board(const TemplateLine& number) const {
    const auto given = static_cast<u16>(*number.value);
    if (number.key == FieldKey::VendorId) return fits(rules_.vendor, given, own_.vendor);
    return number.key != FieldKey::DeviceId || fits(rules_.device, given, own_.device);
}

int Overlay::check(const std::function<int(const TemplateLine&)>& examine) const {
    if (status_ != kSuccess) return status_;
    for (const TemplateLine& line : fields_.lines()) {
        if (line.kind != Kind::Number) continue;
        int status = kSuccess;
        if (!line.value || (line.width == 0 && line.bit == 0))
            status = kFileDataInvalid;
        else if (!fits_board(line))
            status = kSubsystemIdMismatch;
        else if (examine)
            status = examine(line);
        if (status == kSuccess) continue;
        VTCXLogMessage(kDebug, "Line %td of the data file is refused with status %d",
                       &line - fields_.lines().data() + 1, status);
        return status;
    }
    return kSuccess;
}

int Overlay::fill(base::MutableBytes image, u64 least) const {
    if (size() < least || size() > image.size()) return kFileSizeIncorrect;
    if (!fields_.fill(image)) return kFileDataInvalid;
    for (const TemplateLine& line : fields_.lines()) {
        if (line.kind != Kind::Number) continue;
        if (line.key == FieldKey::VendorId && rules_.vendor.replaced) store_id(image, line, own_.vendor);
        if (line.key == FieldKey::DeviceId && rules_.device.replaced) store_id(image, line, own_.device);
    }
    return kSuccess;
}

void Overlay::fill_texts(base::MutableBytes image) const {
    for (const TemplateLine& line : fields_.lines()) {
        const auto place =
            line.kind == Kind::Text ? base::part(image, line.offset, line.width) : std::nullopt;
        if (!place) continue;
        std::ranges::fill(*place, 0);
        base::store_text(*place, 0, line.text);
    }
}

std::optional<u32> Overlay::word_at(u64 offset) const {
    std::array<u8, sizeof(u32)> word{};
    if (size() < offset + word.size()) return std::nullopt;
    for (const TemplateLine& line : fields_.lines()) {
        if (line.offset >= offset + word.size()) break;
        const u64 bits = line.kind == Kind::Number ? u64{line.value.value_or(0)} << line.bit : 0;
        for (u64 at = std::max(offset, line.offset); at < offset + word.size(); ++at) {
            const u64 index = at - line.offset;
            if (index < line.text.size()) word[at - offset] = static_cast<u8>(line.text[index]);
            if (index < sizeof bits) word[at - offset] |= static_cast<u8>(bits >> 8 * index);
        }
    }
    return base::load_le32(word, 0);
}

std::vector<u64> Overlay::checksums(u64 width) const {
    std::vector<u64> places;
    for (const TemplateLine& line : fields_.lines())
        if (line.kind == Kind::Number && line.key == FieldKey::Checksum && line.bit == 0 &&
            line.offset + width <= size())
            places.push_back(line.offset);
    return places;
}

void store_sum32(base::MutableBytes image, u64 place, u64 from, u64 to) {
    base::store_le32(image, place, 0);
    base::store_le32(image, place, -base::sum32(whole_words(image, from, to, sizeof(u32))));
}

void store_sum16(base::MutableBytes image, u64 place, u64 from, u64 to) {
    base::store_le16(image, place, 0);
    base::store_le16(image, place, static_cast<u16>(-base::sum16(whole_words(image, from, to, sizeof(u16)))));
}

int seal_sum32(base::MutableBytes image, u64 place, u64 from, u64 to) {
    store_sum32(image, place, from, to);
    return base::sum32(whole_words(image, from, to, sizeof(u32))) == 0 ? kSuccess : kChecksumIncorrect;
}

int updateBufferFromHex32File(const DataFile& file, base::MutableBytes image, u64 least) {
    const Overlay overlay(file, kKeyless);
    if (int status = overlay.check()) return status;
    return overlay.fill(image, least);
}
