// One iteration of the loopback test. The FC library sends the data, takes it back and compares.
#pragma once
#include "fc/diag/request.h"

// Management hosts get it whole, so its layout is fixed.
struct LoopbackTestResult {
    u32 status;  // the library's: 1 good, 2 bad parameter, 3 loop down, 4 errors; kDiagFailed when the call
                 // failed
    char status_text[64];
    u32 crc_errors, disparity_errors, frame_length_errors;  // summed up until an attempt succeeds
    u32 result_code;                                        // the command's status
    char message[256];
    u8 reserved1[64];
    DiagPatternType pattern_type;
    DataPattern pattern;
    u8 reserved2[4];
};
static_assert(sizeof(LoopbackTestResult) == 420 && offsetof(LoopbackTestResult, pattern_type) == 404);

// `result` is that of the iteration before, or zeros. The request gets the size and the pattern that were
// sent; a random one is drawn anew unless it is to be kept.
void DiagnosticsLoopBackTest(const SDMDevice& port, DiagTestRequest& request, LoopbackTestResult& result,
                             bool keep_pattern = false);

// What goes out for this request.
std::vector<u8> loopback_data(const DiagTestRequest& request);
