#include "fc/nvram/phy/hex_file.h"

#include "base/checksum.h"
#include "base/cli_status.h"
#include "base/file.h"
#include "base/names.h"
#include "base/text.h"
#include "core/runtime/console.h"
#include "core/runtime/log.h"

namespace {

constexpr std::size_t kBlock = 64, kFirstData = 3, kSum = kFirstData + kBlock;
constexpr u8 kWriteCommand = 0x06;
constexpr u8 kLastLine = 1;
constexpr std::size_t kLongestAddress = 4;  // in the data of an address line

u8 sum_of(base::Bytes record) { return base::sum8(record.subspan(1, kSum - 1)); }

struct HexLine {
    u16 address;
    u8 type;
    std::vector<u8> data;
    bool sum_is_right;
};

// ":", the count of data bytes, address, type, data and checksum in hexadecimal pairs, a line end.
std::optional<HexLine> parseline(std::string_view source) {
    constexpr std::size_t kHead = 4;
    std::string line(source);
    std::erase(line, '\r');
    if (!line.starts_with(':') || !line.ends_with('\n') || line.size() % 2 != 0) return std::nullopt;
    std::vector<u8> bytes;
    for (std::size_t at = 1; at + 1 < line.size(); at += 2) {
        const int high = base::hex_digit(line[at]), low = base::hex_digit(line[at + 1]);
        if (high < 0 || low < 0) return std::nullopt;
        bytes.push_back(static_cast<u8>(high << 4 | low));
    }
    if (bytes.empty() || bytes.size() != kHead + bytes[0] + 1) return std::nullopt;
    return HexLine{base::load_be16(bytes, 1),
                   bytes[3],
                   {bytes.begin() + kHead, bytes.end() - 1},
                   base::sum8(bytes) == 0};
}

// Makes a record of two lines of 32 bytes. Any other line closes the open one, whose rest is 0xFF.
class Assembler {
  public:
    struct Closed {
        EdcImageRecord record;
        bool early;
    };
    std::vector<Closed> done;

    bool add(const HexLine& line) {  // false when its bytes would not land at their address
        if (filled_ != 0 && line.address != start_ + kBlock / 2) close();
        if (line.data.empty()) return true;
        if (line.address % kBlock != filled_ || filled_ + line.data.size() > kBlock) return false;
        if (filled_ == 0) {
            start_ = line.address;
            record_.fill(0xFF);
            record_[0] = kWriteCommand;
            base::store_be16(record_, 1, start_ / kBlock);
        }
        base::store_bytes(record_, kFirstData + filled_, line.data);
        filled_ += line.data.size();
        if (filled_ == kBlock) close();
        return true;
    }
    bool is_open() const { return filled_ != 0; }

  private:
    void close() {
        record_[kSum] = sum_of(record_);
        done.push_back({record_, filled_ < kBlock});
        filled_ = 0;
    }

    EdcImageRecord record_{};
    u16 start_ = 0;
    std::size_t filled_ = 0;
};

void display(const EdcImageRecord& record, bool closed_early) {
    auto pairs = [&](std::size_t from, std::size_t count) {
        return base::hex_pairs(base::Bytes(record).subspan(from, count), "");
    };
    dkmoPrint(" " + pairs(0, 1) + " " + pairs(1, 2) + " -> " + pairs(kFirstData, kBlock / 2));
    dkmoPrint(base::format("%12s", closed_early ? "* " : "") + pairs(kFirstData + kBlock / 2, kBlock / 2) +
              " += " + pairs(kSum, 1));
}

}  // namespace

int read_edc_records(std::string_view text, std::vector<EdcImageRecord>& records) {
    Assembler assembler;
    bool ended = false;
    for (std::string_view source : base::lines(text)) {
        const auto line = parseline(source);
        if (!line) return kEdcRecordInvalid;
        if (!line->sum_is_right) {
            VTCXLogMessage(kDebug, "parseline: Invalid checksum!\n");
            return kEdcChecksumInvalid;
        }
        const bool last = line->type == kLastLine && line->data.empty();
        const bool moves_address = line->type > kLastLine && line->data.size() <= kLongestAddress;
        if (ended || moves_address || !assembler.add(*line)) return kEdcRecordInvalid;
        ended = last;
    }
    // Half a firmware would pass every later check.
    if (!assembler.done.empty() && (!ended || assembler.is_open())) return kEdcRecordInvalid;
    records.clear();
    for (const auto& closed : assembler.done) records.push_back(closed.record);
    return kSuccess;
}

int checkVitessEdcHexFile(const std::string& path) {
    const std::unique_ptr<std::FILE, int (*)(std::FILE*)> file(std::fopen(path.c_str(), "re"), std::fclose);
    if (!file) return kFileOpenFailed;
    char start[7] = {};  // ":", count, address
    const bool whole = std::fread(start, sizeof start, 1, file.get()) == 1;
    return whole && start[0] == ':' && std::string_view(start + 3, 4) == "0000" ? kEdcFileUnsupported
                                                                                : kSuccess;
}

int ValidateSFPBuffer(base::Bytes image) {
    constexpr std::size_t kRecord = sizeof(EdcImageRecord);
    VTCXLogMessage(kDebug, "ValidateSFPBuffer: Buffer size=%zu\n", image.size());
    if (image.empty() || image.size() % kRecord != 0) {
        VTCXLogMessage(kDebug, "ValidateSFPBuffer: Invalid buffer size (%zu bytes).\n", image.size());
        return kEdcSizeInvalid;
    }
    for (std::size_t at = 0; at < image.size(); at += kRecord) {
        const u8 sum = sum_of(image.subspan(at));
        if (sum == image[at + kSum]) continue;
        VTCXLogMessage(kDebug, "ValidateSFPBuffer: Checksum failed at byte %zu .\n", at + kSum);
        VTCXLogMessage(kDebug, "ValidateSFPBuffer: sum=%d pSfpBuffer[i]=%d\n", sum, image[at + kSum]);
        return kEdcChecksumInvalid;
    }
    return kSuccess;
}

std::vector<EdcImageRecord> convert_hex_file(std::string_view text) {
    Assembler assembler;
    for (std::string_view source : base::lines(text))
        if (const auto line = parseline(source)) assembler.add(*line);
    std::vector<EdcImageRecord> records;
    for (const auto& closed : assembler.done) {
        display(closed.record, closed.early);
        records.push_back(closed.record);
    }
    dkmoPrint("-");
    return records;
}
