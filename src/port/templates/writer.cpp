#include "port/templates/writer.h"

#include "base/cli_status.h"
#include "base/text.h"
#include "core/runtime/log.h"
#include "core/runtime/user_file.h"

namespace {

using Kind = TemplateLine::Kind;

std::optional<std::string> number_in(base::Bytes image, const TemplateLine& field, const Dialect& dialect) {
    auto bytes = base::part(image, field.offset, (field.bit + field.width + 7) / 8);
    if (!bytes || !field.value || field.high <= field.low) return std::nullopt;
    u64 bits = 0;
    for (auto byte = bytes->rbegin(); byte != bytes->rend(); ++byte) bits = bits << 8 | *byte;
    const auto value = static_cast<u32>(bits >> field.bit & ((u64{1} << field.width) - 1));
    return base::format(dialect.decimal() ? "%u" : "%X", value);
}

std::optional<std::string> text_in(base::Bytes image, const TemplateLine& field) {
    auto bytes = base::part(image, field.offset, field.width);
    if (!bytes) return std::nullopt;
    std::string text = "\"";
    for (u8 byte : *bytes) text += byte < ' ' || bytes->front() == 0 ? ' ' : static_cast<char>(byte);
    return text + '"';
}

}  // namespace

TemplateText text_of(const Template& layout, base::Bytes image) {
    TemplateText result;
    result.text.reserve(layout.file_size() * 5 / 4);
    for (const TemplateLine& line : layout.lines()) {
        std::string_view source = line.source;
        if (!layout.dialect().decimal())  // only NVRAM files keep their indents
            source.remove_prefix(std::min(source.find_first_not_of(" \t"), source.size()));
        if (line.kind == Kind::Remark) {
            result.text += source;
            continue;
        }
        const std::size_t equals = source.find('=', source.find('['));
        auto value =
            line.kind == Kind::Text ? text_in(image, line) : number_in(image, line, layout.dialect());
        if (!value || equals == source.npos) {
            result.invalid = &line;
            break;
        }
        result.text.append(source.substr(0, equals + 1)).append(" ").append(*value).append("\r\n");
    }
    return result;
}

int save_by_template(const char* caller, const Template& layout, base::Bytes image, const std::string& file) {
    const TemplateText result = text_of(layout, image);
    if (result.invalid) {
        VTCXLogMessage(kDebug, "%s: invalid data - source line number %td!", caller,
                       result.invalid - layout.lines().data() + 1);
        VTCXLogMessage(kDebug, "%s: Aborting at byte offset %d bit offset=%d\n", caller,
                       static_cast<int>(result.invalid->offset), result.invalid->bit);
        return kTemplateAborted;
    }
    if (save_user_file(file, base::bytes_of(result.text))) return kSuccess;
    VTCXLogMessage(kDebug, "%s: Unable to open output file %s", caller, file.c_str());
    return kFileOpenFailed;
}

int WriteMpiBufferToFile(base::Bytes image, const DataFile& layout, const std::string& file) {
    static constexpr Dialect kKeyless{Dialect::Radix::Hexadecimal};
    if (layout.status() != kSuccess) {
        VTCXLogMessage(kDebug, "WriteMpiBufferToFile: Unable to open template file %s",
                       layout.path().c_str());
        return kFileOpenFailed;
    }
    return save_by_template("WriteMpiBufferToFile", layout.lines(kKeyless), image, file);
}
