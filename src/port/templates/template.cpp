#include "port/templates/template.h"

#include <unistd.h>

#include <bit>

#include "base/cli_status.h"
#include "base/file.h"
#include "base/text.h"

namespace {

using Kind = TemplateLine::Kind;
constexpr auto npos = std::string_view::npos;
constexpr std::size_t kShortestField = 11;  // characters, the line end included
constexpr u32 kLongestNvramText = 80;
constexpr u64 kLargestFile = 16 << 20;

std::string_view without_indent(std::string_view text) {
    return text.substr(std::min(text.find_first_not_of(" \t"), text.size()));
}

std::string_view behind(std::string_view text, char mark) {
    const std::size_t at = text.find(mark);
    return at == npos ? std::string_view() : without_indent(text.substr(at + 1));
}

// The number at the start of a text; of a longer one, its low 32 bits.
std::optional<u32> leading_decimal(std::string_view text) {
    const bool negative = text.starts_with('-');
    if (negative || text.starts_with('+')) text.remove_prefix(1);
    if (text.empty() || !base::is_digit(text[0])) return std::nullopt;
    u32 number = 0;
    for (std::size_t i = 0; i < text.size() && base::is_digit(text[i]); ++i)
        number = number * 10 + (text[i] - '0');
    return negative ? -number : number;
}

// The word at the start of a text, which a remark may follow.
std::optional<u32> decimal_word(std::string_view text) {
    const std::string_view word = text.substr(0, text.find_first_of(" \t\r\n;"));
    const std::size_t digits = word.find_first_of("0123456789");
    const bool is_number = digits <= 1 && word.find_first_not_of("0123456789", digits) == npos;
    return is_number ? leading_decimal(word) : std::nullopt;
}

// All of a text, in which blanks may stand anywhere.
std::optional<u32> whole_hexadecimal(std::string_view text) {
    if (text.starts_with("0x") || text.starts_with("0X")) text.remove_prefix(2);
    std::optional<u32> number;
    for (char c : text) {
        if (c == ' ') continue;
        if (base::hex_digit(c) < 0) return std::nullopt;
        number = number.value_or(0) << 4 | static_cast<u32>(base::hex_digit(c));
    }
    return number;
}

std::optional<u32> value_of(std::string_view text, const Dialect& dialect) {
    if (dialect.decimal()) return decimal_word(text);
    text = text.substr(0, text.find(';'));  // a remark may follow
    return whole_hexadecimal(text.substr(0, text.find_last_of("0123456789abcdefABCDEF") + 1));
}

// `rest` is what follows the opening bracket.
void read_number(TemplateLine& line, std::string_view rest, const Dialect& dialect) {
    const std::string_view bounds = rest.substr(0, rest.find(']'));
    const std::string_view low = bounds.substr(0, bounds.find('-')), high = behind(bounds, '-');
    const bool marked = !dialect.decimal() && !high.empty() && dialect.hex_marks.find(high.back()) != npos;
    line.low = value_of(low, dialect).value_or(0);
    line.high =
        (marked ? whole_hexadecimal(high.substr(0, high.size() - 1)) : leading_decimal(high)).value_or(0);
    line.width = static_cast<u32>(std::bit_width(line.high));
    line.value = value_of(behind(line.source, '='), dialect);
    if (line.value) *line.value &= static_cast<u32>((u64{1} << line.width) - 1);
}

void read_text(TemplateLine& line, std::string_view rest, const Dialect& dialect) {
    const std::string_view length = behind(rest, '"');
    line.width = length.starts_with('-') ? 0 : leading_decimal(length).value_or(0);
    if (dialect.decimal()) line.width = std::min(line.width, kLongestNvramText);

    std::size_t quotes[4], from = 0;  // two around the length, two around the text
    for (std::size_t& quote : quotes) {
        quote = line.source.find('"', from);
        if (quote == npos) return;
        from = quote + 1;
    }
    if (quotes[3] - quotes[2] - 1 == line.width) line.text = line.source.substr(quotes[2] + 1, line.width);
}

// A dialect's keys, made ready for many lines.
class KeyFinder {
  public:
    explicit KeyFinder(const Dialect& dialect) : minds_case_(dialect.decimal()) {
        for (const KeyWords& row : dialect.keys) keys_.emplace_back(comparable(row.words), row.key);
    }
    // Neither a value nor a remark names a field.
    FieldKey in(std::string_view line) const {
        const std::string name = comparable(line.substr(0, line.find_first_of("=;")));
        for (const auto& [words, key] : keys_)
            if (name.find(words) != npos) return key;
        return FieldKey::None;
    }

  private:
    std::string comparable(std::string_view text) const {
        return minds_case_ ? std::string(text) : base::lower(text);
    }

    bool minds_case_;
    std::vector<std::pair<std::string, FieldKey>> keys_;
};

void read_line(TemplateLine& line, const Dialect& dialect, const KeyFinder& keys) {
    const std::string_view text = without_indent(line.source);
    if (base::trim(text).empty() || text.starts_with(';')) return;
    line.kind = Kind::Other;
    if (text.size() < kShortestField) return;
    line.key = keys.in(text);
    if (text.find('[') == npos) return;
    const std::string_view rest = behind(text, '[');
    if (rest.starts_with('"') && !dialect.has_texts) return;
    line.kind = rest.starts_with('"') ? Kind::Text : Kind::Number;
    (line.kind == Kind::Text ? read_text : read_number)(line, rest, dialect);
}

}  // namespace

Template::Template(std::string content, const Dialect& dialect)
    : dialect_(dialect), content_(std::make_shared<const std::string>(std::move(content))) {
    const KeyFinder keys(dialect);
    u64 offset = 0;
    u8 bit = 0;
    for (std::string_view source : base::lines(*content_)) {
        TemplateLine& line = lines_.emplace_back();
        line.source = source;
        line.offset = offset;
        line.bit = bit;
        read_line(line, dialect, keys);
        offset = line.end();
        bit = line.end_bit();
    }
}

int Template::load(const std::string& path, const Dialect& dialect) {
    auto content = base::file::read_text(path, kLargestFile);
    if (!content) return access(path.c_str(), R_OK) == 0 ? kFileReadFailed : kFileOpenFailed;
    *this = Template(std::move(*content), dialect);
    return kSuccess;
}

const TemplateLine* Template::find(FieldKey key) const {
    auto found = std::ranges::find_if(lines_, [&](auto& line) { return line.key == key && line.is_field(); });
    return found == lines_.end() ? nullptr : &*found;
}

bool Template::is_sound() const {
    return std::ranges::all_of(lines_, [&](const TemplateLine& line) {
        const bool gives_a_byte = line.width != 0 || line.bit != 0;
        return line.kind != Kind::Number || (line.value && (gives_a_byte || dialect_.decimal()));
    });
}

bool Template::fill(base::MutableBytes image) const {
    if (!is_sound() || image_size() > image.size()) return false;
    u64 pending = 0;  // the bits of a byte that is not complete yet; a text goes in before them
    for (const TemplateLine& line : lines_) {
        if (line.kind == Kind::Text) {
            std::ranges::fill(image.subspan(line.offset, line.width), 0);
            base::store_text(image, line.offset, line.text);
        } else if (line.kind == Kind::Number) {
            pending |= u64{*line.value} << line.bit;
            for (u64 at = line.offset; at < line.end(); ++at, pending >>= 8)
                image[at] = static_cast<u8>(pending);
        }
    }
    return true;
}
