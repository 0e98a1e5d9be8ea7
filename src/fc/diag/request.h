// What one run of a test is to do, and the blocks of text that show it.
#pragma once
#include "core/board/device.h"
#include "fc/diag/parameters.h"

enum OnError : i32 { kIgnoreErrors, kStopOnError, kLoopOnError };

// Management hosts pass it in, so its layout is fixed.
struct DiagTestRequest {
    u32 device_number;
    i32 test_count;
    u32 continuous;  // 1 when the count is 0
    OnError on_error;
    u32 reserved1;
    i32 test_increment;
    DiagPatternType pattern_type;
    LoopbackType loopback_type;
    i32 data_size;
    u16 data_integrity, reserved2;
    DataPattern pattern;
    u8 excluded_marker;           // 'D' when the next holds something
    u8 excluded_port_ids[20][3];  // up to one of zeros
    u8 reserved3[35];

    // How often a counted run repeats its test.
    u64 iterations() const;
};
static_assert(sizeof(DiagTestRequest) == 144 && offsetof(DiagTestRequest, pattern) == 40 &&
              offsetof(DiagTestRequest, excluded_port_ids) == 49);

DiagTestRequest CopyUserDiagnosticsDataToDiagTable(const SDMDevice& port, DiagTestMode mode);

DataPattern GenerateRandomPattern();  // the same within a second

// Fills the buffer; the last copy may be cut.
void repeat_pattern(base::Bytes pattern, base::MutableBytes buffer);

// Before a loopback test; with each pass of the others; and the user's settings as they stand.
void PrintDiagnosticsDataParams(SDMDevice& port, const DiagTestRequest& request, DiagTestMode mode);
void PrintCurrDiagnosticsParams(const DiagTestRequest& request, DiagTestMode mode, u64 pass);
int DisplayDiagnosticSettings(SDMDevice& port, DiagTestMode mode);  // 0
