#include "fc/diag/loopback_iteration.h"

#include "base/cli_status.h"
#include "base/text.h"
#include "core/runtime/log.h"
#include "core/runtime/os.h"
#include "port/worker/worker.h"

namespace {

constexpr u8 kCrpatBytes[] = {0xBE, 0xD7, 0x23, 0x47, 0x6B, 0x8F, 0xB3, 0x14, 0x5E, 0xFB, 0x35, 0x59};

// A long run of few transitions, then one of many.
void fill_cjtpat(base::MutableBytes data) {
    const base::MutableBytes tail = data.last(64);
    std::ranges::fill(data, u8{0x7E});
    std::ranges::fill(tail, u8{0xB5});
    base::store_bytes(tail, 0, std::array<u8, 6>{0x7E, 0x7E, 0x7E, 0x74, 0x7E, 0xAB});
    base::store_bytes(tail, 57, std::array<u8, 7>{0x5E, 0x4A, 0x7E, 0x7E, 0x7E, 0x7E, 0xFE});
}

void fill(const DiagTestRequest& request, base::MutableBytes data) {
    switch (request.pattern_type) {
        case kCrpat:
            return repeat_pattern(kCrpatBytes, data);
        case kCjtpat:
            return fill_cjtpat(data);
        case kCspat:
            return std::fill(data.begin(), data.end(), u8{0x7F});
        default:
            return repeat_pattern(request.pattern, data);
    }
}

std::size_t length_of(const DiagTestRequest& request) {
    constexpr std::size_t kNamedLengths[] = {192, 232, 2048};
    if (is_named(request.pattern_type)) return kNamedLengths[request.pattern_type - kCrpat];
    return static_cast<std::size_t>(
        std::clamp(request.data_size, 8, request.loopback_type == kMaxIo ? 65536 : 2097152));
}

enum LibraryVerdict : u16 { kGood = 1, kBadParameter = 2, kLoopDown = 3, kErrorsCounted = 4 };
struct ResultBlock {
    u16 verdict, crc_errors, disparity_errors, frame_length_errors;
    u8 rest[132];
};
static_assert(sizeof(ResultBlock) == 140);

u32 options_of(LoopbackType type) {
    constexpr u32 kOptions = 0xF0, kTenBit = 0, kSerial = 1, kOverTheLink = 2;
    return kOptions + (type == kInternal10Bit                         ? kTenBit
                       : type == kInternalSerial || type == kInternal ? kSerial
                                                                      : kOverTheLink);
}

u32 send(const SDMDevice& port, const DiagTestRequest& request, std::vector<u8>& out, std::vector<u8>& in,
         ResultBlock& block) {
    const u32 length = static_cast<u32>(out.size());
    const u16 loops = static_cast<u16>(std::max(request.test_increment, 1));
    if (request.loopback_type != kMaxIo)
        return SDRunDiagLoopbackEx(port.DeviceHandle, 0, options_of(request.loopback_type), out.data(),
                                   length, in.data(), length, loops, &block);
    VTCXLogMessage(kDebug, "DiagLoopbackTest: Running Max I/O LB test.");
    block.verdict = kGood;  // this call has only its status
    return SDDiagIO(port.DeviceHandle, out.data(), length, in.data(), length, 10, loops,
                    request.data_integrity);
}

void settle(LoopbackTestResult& result, u32 status, const char* text, u32 code) {
    result.status = status;
    base::set_field(result.status_text, text);
    result.result_code = code;
}

void add_errors(LoopbackTestResult& result, const ResultBlock& block) {
    result.crc_errors += block.crc_errors;
    result.disparity_errors += block.disparity_errors;
    result.frame_length_errors += block.frame_length_errors;
    if (result.crc_errors || result.disparity_errors || result.frame_length_errors)
        base::set_field(result.message,
                        base::format("CRCError=0x%04x DisparityError==0x%04x FrameLengthError=0x%04x\n",
                                     result.crc_errors, result.disparity_errors, result.frame_length_errors));
}

// Whether another attempt may end better.
bool record_attempt(LoopbackTestResult& result, u32 status, const ResultBlock& block) {
    if (status != SDM_OK) {
        VTCXLogMessage(kDebug, "\nDiagLoopbackTest: SDRunDiagLoopback failed (0x%x) (%s)", status,
                       SDGetErrorString(status));
        settle(result, kDiagFailed,
               status == SDM_BUSY        ? "Failure"
               : status == SDM_NOT_FOUND ? "DevNotFound"
                                         : "Error",
               kDiagFailed);
        return status == SDM_BUSY || status == SDM_NOT_FOUND;
    }
    switch (block.verdict) {
        case kGood:
            settle(result, kGood, "Success", 0);
            result.crc_errors = result.disparity_errors = result.frame_length_errors = 0;
            break;
        case kBadParameter:
            settle(result, kBadParameter, "Param Error", kDiagParameterError);
            break;
        case kLoopDown:
            settle(result, kLoopDown, "Loop Down", kDiagLoopDown);
            break;
        case kErrorsCounted:
            settle(result, kErrorsCounted, "Error", kDiagFailed);
            add_errors(result, block);
            break;
        default:
            settle(result, kDiagFailed, "Failure", kDiagFailed);
    }
    return block.verdict == kErrorsCounted;
}

}  // namespace

std::vector<u8> loopback_data(const DiagTestRequest& request) {
    constexpr std::size_t kEchoLength = 252, kWord = 4;
    constexpr u8 kElsEcho = 0x10;
    const bool echo = request.loopback_type == kExternalEcho;
    std::vector<u8> data(echo ? kEchoLength : length_of(request));
    base::MutableBytes pattern = data;
    if (echo) {
        data[0] = kElsEcho;
        pattern = pattern.subspan(kWord);
    } else if (request.pattern_type == kCjtpat) {
        pattern = pattern.first(data.size() - kWord);  // the last word stays 0
    }
    fill(request, pattern);
    return data;
}

void DiagnosticsLoopBackTest(const SDMDevice& port, DiagTestRequest& request, LoopbackTestResult& result,
                             bool keep_pattern) {
    constexpr int kAttempts = 30, kLastWithPause = 20;
    CoreLockGuard lock;
    if (request.pattern_type == kRandomPattern && !keep_pattern) request.pattern = GenerateRandomPattern();
    result.pattern_type = request.pattern_type;
    result.pattern = request.pattern;
    std::vector<u8> out = loopback_data(request), in(out.size());
    request.data_size = static_cast<i32>(out.size());

    for (int next = 2;; ++next) {
        ResultBlock block{};
        const u32 status = send(port, request, out, in, block);
        if (!record_attempt(result, status, block) || next > kAttempts) return;
        if (next > kLastWithPause) continue;
        VTCXLogMessage(kDebug, "DiagLoopbackTest: Retrying request:  %d.", next);
        if (!rest(std::chrono::seconds(1))) return;
    }
}
