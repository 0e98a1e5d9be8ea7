#include "hbacli/files.h"

#include <sys/stat.h>

#include <cstring>

#include "base/cli_status.h"
#include "base/file.h"
#include "base/guard.h"
#include "base/text.h"
#include "core/runtime/log.h"
#include "core/runtime/os.h"

int getFileSize(const char* path, u32* size) {
    std::FILE* file = std::fopen(path, "rbe");
    if (!file) return 1;
    bool measured = std::fseek(file, 0, SEEK_END) == 0;
    if (measured) *size = static_cast<u32>(std::ftell(file));
    std::fclose(file);
    if (!measured) return kFileCorrupted;
    VTCXLogMessage(kDebug, "getFileSize: File size=%u", *size);
    return 0;
}

long filesize(std::FILE* file) {
    if (!file) return 0;
    long here = std::ftell(file);
    std::fseek(file, 0, SEEK_END);
    long size = std::ftell(file);
    std::fseek(file, here, SEEK_SET);
    return size;
}

long GetBinaryFileSize(const char* path) {
    u32 size = 0;
    return getFileSize(path, &size) == 0 ? static_cast<long>(size) : 0;
}

namespace {
std::optional<std::vector<u8>> read_whole(const char* path) {
    std::optional<std::vector<u8>> content = base::file::read(path);
    u32 size = 0;
    if (content) return content;
    if (getFileSize(path, &size) != 0)
        VTCXLogMessage(kDebug, "CoreGetDumpFile: ERROR: Could not open file %s  !", path);
    else if (size > base::file::kLargest)
        VTCXLogMessage(kDebug, "CoreReadFileToBuffer: ERROR:read file %s length %u too long  !", path, size);
    else
        CoreLogMessage(kError, "Failed to read the %s file!", path);
    return std::nullopt;
}
}  // namespace

int CoreReadFileToBuffer(u8** buffer, const char* path, u32* length) try {
    std::optional<std::vector<u8>> content = read_whole(path);
    if (!content) return -1;
    *buffer = static_cast<u8*>(std::calloc(std::max<std::size_t>(content->size(), 1), 1));
    if (!*buffer) throw std::bad_alloc();
    std::copy(content->begin(), content->end(), *buffer);
    *length = static_cast<u32>(content->size());
    VTCXLogMessage(kDebug, "CoreReadFileToBuffer: totalBytes %u bytes \n", *length);
    return 0;
} catch (const std::bad_alloc&) {
    VTCXLogMessage(kDebug, "CoreReadFileToBuffer: Out of Memory.");
    return -17;
}

int CoreCopyFile(const char* source, const char* destination) try {
    std::optional<std::vector<u8>> content = read_whole(source);
    if (!content) return -1;
    if (base::file::replace(destination, *content)) return 0;
    VTCXLogMessage(kDebug, "CoreGetDumpFile: ERROR: Could not open file %s  !", destination);
    return -1;
} catch (const std::bad_alloc&) {
    return -1;
}

int saveBufferToFile(const void* buffer, u32 count, const char* path) {
    return base::guarded(1, [&] {
        return base::file::replace(path, {static_cast<const u8*>(buffer), count}) ? 0 : 1;
    });
}

int WriteBufferToFile(const char* path, const char* mode, const void* buffer, u32 count) {
    std::FILE* file = base::file::open(path, mode);
    if (!file) {
        VTCXLogMessage(kDebug, "WriteBufferToFile: Unable to open file %s for writing!", path);
        return 1;
    }
    bool written = std::fwrite(buffer, 1, count, file) == count;
    if (std::fclose(file) == 0 && written) {
        VTCXLogMessage(kDebug, "WriteBufferToFile: Number of bytes written %u", count);
        return 0;
    }
    VTCXLogMessage(kDebug,
                   "Not enought space on disk.\nYou need at least %u bytes available for the save operation!",
                   count);
    return kFileWriteFailed;
}

namespace {
u32 mode_of(const char* path) {
    struct stat facts {};
    return path && ::stat(path, &facts) == 0 ? facts.st_mode : 0;
}

// Copies a stream; `next` writes a character, given the one before and the one behind it. 0, or 15.
template <typename Write>
int convert(std::FILE* in, std::FILE* out, Write write) {
    int before = EOF, c = std::getc(in);
    while (c != EOF) {
        int behind = std::getc(in);
        write(before, c, behind);
        before = c;
        c = behind;
    }
    return std::ferror(in) || std::fflush(out) != 0 || std::ferror(out) ? kFileDataInvalid : 0;
}
}  // namespace

int isFileExists(const char* path) {
    u32 size;
    return getFileSize(path, &size) != 1;
}
int IsFileExist(const char* path) { return S_ISREG(mode_of(path)); }
int isDirExists(const char* path) { return (mode_of(path) & S_IFDIR) != 0; }

int IsBinary(const void* buffer, u32 length) { return std::memchr(buffer, 0, length) != nullptr; }

int FileBinary(std::FILE* file) {
    char start[8192];
    std::rewind(file);
    std::size_t size = std::fread(start, 1, sizeof start, file);
    return std::ferror(file) ? -1 : IsBinary(start, static_cast<u32>(size));
}

int ConvertDosFileToUnixFile(std::FILE* in, std::FILE* out, int drop_all) {
    int result = convert(in, out, [&](int, int c, int behind) {
        if (c != '\r' || (!drop_all && behind != '\n' && behind != EOF)) std::putc(c, out);
    });
    if (result) VTCXLogMessage(kDebug, "ConvertDosFileToUnixFile: Failed to convert file!");
    return result;
}

int ConvertUnixFileToDosFile(std::FILE* in, std::FILE* out, int always) {
    int result = convert(in, out, [&](int before, int c, int) {
        if (c == '\n' && (always || before != '\r')) std::putc('\r', out);
        std::putc(c, out);
    });
    if (result) VTCXLogMessage(kDebug, "Failed to convert file!");
    return result;
}

char* BuildFileName(char* out, const char* prefix, const char* extension, int size) {
    return base::guarded(nullptr, [&]() -> char* {
        if (!out || size <= 0) return nullptr;
        std::snprintf(out, static_cast<std::size_t>(size), "%s",
                      name_for_file(prefix ? prefix : "", extension ? extension : "").c_str());
        return out;
    });
}
