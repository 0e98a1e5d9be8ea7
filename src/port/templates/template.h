// The text form of NVRAM images and flash regions. Each line is a field, and each field follows the one
// before it without a gap, lowest bit first:
//
//     ; a comment
//     Enable hard loop ID [0-1] = 1          the upper bound gives the width
//     Signature [0-FFFFFFFFh] = CABA3821     in the hexadecimal dialects
//     Model ["8"] = "VKE6642 "               a text of so many bytes
//
// The same file describes a layout and holds values: fill() makes an image of it, text_of() (writer.h) a file
// of the same lines from an image. It is read once and can serve many ports.
#pragma once
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "base/bytes.h"

// What builders look for in a file.
enum class FieldKey : u8 {
    None,
    Checksum,
    SerialNumber,
    VendorId,
    DeviceId,
    Signature,
    MajorVersion,
    MinorVersion,
    Count,
    ErrorCorrection,
    CreditRecovery,
    Other,  // nothing is done with it, but it keeps the later keys of its table from a line
};

struct KeyWords {
    std::string_view words;  // anywhere in the field's name
    FieldKey key;
};

struct Dialect {
    // NVRAM files are decimal. They mind the case of keys, have texts of at most 80 bytes, and pass over a
    // field without a width. In the others values are hexadecimal, and so are bounds that end with a mark.
    enum class Radix : u8 { Decimal, Hexadecimal } radix;
    std::span<const KeyWords> keys = {};  // the first that a name holds counts
    std::string_view hex_marks = "hH";
    bool has_texts = true;  // else their lines take no place

    bool decimal() const { return radix == Radix::Decimal; }
};

struct TemplateLine {
    enum class Kind : u8 {
        Remark,  // a comment or an empty line
        Other,   // too short for a field, or without a bracket: it takes no place, but may hold a key
        Number,
        Text,
    } kind = Kind::Remark;
    FieldKey key = FieldKey::None;
    std::string_view source;  // as it stands in the file, with its line end

    u64 offset = 0;  // the byte in which the field begins
    u8 bit = 0;
    u32 width = 0;  // of a number in bits, of a text in bytes
    u32 low = 0, high = 0;
    std::optional<u32> value;  // cut to the width; nothing when the line has none that can be read
    std::string_view text;     // empty unless it has the field's length: the field is zeros then

    bool is_field() const { return kind == Kind::Number || kind == Kind::Text; }
    u64 end() const {
        return offset + (kind == Kind::Text ? width : (bit + width) / 8);
    }  // behind its whole bytes
    u8 end_bit() const { return (bit + (kind == Kind::Number ? width : 0)) % 8; }
};

class Template {
  public:
    Template() = default;
    Template(std::string content, const Dialect& dialect);

    int load(const std::string& path, const Dialect& dialect);  // 0, kFileOpenFailed, kFileReadFailed

    const Dialect& dialect() const { return dialect_; }
    const std::vector<TemplateLine>& lines() const { return lines_; }
    const TemplateLine* find(FieldKey key) const;  // the first field with this key
    u64 file_size() const { return content_ ? content_->size() : 0; }
    u64 image_size() const {
        return lines_.empty() ? 0 : lines_.back().end();
    }  // a byte left open is not counted
    u8 open_bits() const { return lines_.empty() ? 0 : lines_.back().end_bit(); }
    bool is_sound() const;  // every number has a value and, where it must, a width
    bool ends_whole() const { return !lines_.empty() && lines_.back().source.ends_with('\n'); }

    // Stores the values from the start of the image; what lies behind them stays. False, and nothing is
    // stored, unless the file is sound and fits.
    [[nodiscard]] bool fill(base::MutableBytes image) const;

  private:
    Dialect dialect_{Dialect::Radix::Decimal};
    std::shared_ptr<const std::string> content_;  // the lines point into it
    std::vector<TemplateLine> lines_;
};
