// Older ways to NVRAM files.
#include "hbacli/nvram.h"

#include "base/cli_status.h"
#include "base/file.h"
#include "base/guard.h"
#include "base/text.h"
#include "core/runtime/console.h"

namespace {

constexpr std::size_t kLineBuffer = 128;
constexpr char kInvalidLine[] = "Error: Invalid source line number %d";

// Comments and empty lines on the way go to `out`, if there is one.
std::optional<std::string> next_data_line(std::FILE* in, std::FILE* out, int& number) {
    for (;;) {
        std::string line;
        for (int c = 0; c != '\n' && (c = std::fgetc(in)) != EOF;) line += static_cast<char>(c);
        if (line.empty()) return std::nullopt;
        ++number;
        const std::string_view text = base::trim(line);
        if (!text.empty() && !text.starts_with(';')) return line;
        if (out) std::fputs(line.c_str(), out);
    }
}

int refuse(const char* pattern, int line) {
    dkmoPrint(base::format(pattern, line));
    return 0;
}

unsigned GetBitMask(const char* text) { return static_cast<unsigned>(std::strtoul(text, nullptr, 10)); }

}  // namespace

int NVRAMFileCheck(unsigned char* buffer, int size, const char* file) {
    return base::guarded(kOutOfMemory, [&] {
        if (!buffer || size < 0 || !file) return kFileOpenFailed;
        const base::MutableBytes bytes(buffer, static_cast<std::size_t>(size));
        if (!base::file::replace(file, bytes)) {
            dkmoPrint(base::format("Unable to open file '%s' for saving!", file));
            return kFileOpenFailed;
        }
        const auto content = base::file::read(file, bytes.size());
        std::ranges::fill(bytes, 0);
        if (content)
            base::store_bytes(bytes, 0, *content);
        else
            dkmoPrint(base::format("Unable to open file '%s'!", file));
        return content ? kSuccess : kFileOpenFailed;
    });
}

int BuildPreFixStringFromDefFile(FILE* definition, FILE* out, char* prefix, unsigned* mask, int* line) {
    return base::guarded(0, [&] {
        const auto text = next_data_line(definition, out, *line);
        if (!text) return 0;
        const std::size_t mark = text->find_first_of("\"-"), equals = text->find('=');
        const unsigned bytes = mark == text->npos ? 0 : GetBitMask(text->c_str() + mark + 1);
        if (bytes == 0 || bytes > 8 || equals == text->npos) return refuse(kInvalidLine, *line);
        std::snprintf(prefix, kLineBuffer, "%s ", text->substr(0, equals + 1).c_str());
        *mask = bytes >= sizeof *mask ? ~0u : (1u << 8 * bytes) - 1;
        return 1;
    });
}

int BuildSuffixStringFromDefFile(FILE* values, unsigned* value, int* line) {
    return base::guarded(0, [&] {
        const auto text = next_data_line(values, nullptr, *line);
        if (!text) return 0;
        const std::size_t start = text->find_first_of("\"0123456789", text->find('='));
        if (start == text->npos) return refuse(kInvalidLine, *line);
        if (start >= kLineBuffer - 1)
            return refuse("Error: Source %d too long. Line exceeds 100 characters", *line);
        if ((*text)[start] == '"') {
            std::string letters = text->substr(start + 1, text->find('"', start + 1) - start - 1);
            letters.resize(sizeof(u32));
            *value = base::load_le32(base::bytes_of(letters), 0);
        } else {
            *value = GetBitMask(text->c_str() + start);
        }
        return 1;
    });
}
