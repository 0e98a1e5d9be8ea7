// What the buffer test and the pings found at each target, as a table and as XML.
#pragma once
#include "fc/diag/request.h"
#include "port/worker/chain.h"

enum TargetStatus : i32 {
    kTargetPassed = 0,  // also a target that is not present, in all tests but the FC ping
    kNoBufferCommands = -1,
    kDataMiscompare = -7,
    kAdapterNotOpened = -8,
    kFabricRequestFailed = -9,
    kTargetQueryFailed = -11,
    kLinkErrors = -12,
    kReadBufferFailed = -13,
    kWriteBufferFailed = -14,
    kTargetNotPresent = -16,
};

struct LinkErrors {
    u32 link_failures, loss_of_sync, loss_of_signal, invalid_crc;
    bool operator==(const LinkErrors&) const = default;
};

// Management hosts get the list as it is, so the layout is fixed.
struct RWBufferTestResult {
    TargetStatus status;
    char status_text[64];
    u8 reserved1[192];
    u32 loop_id;  // of a target on no loop: its port id
    base::PortId port_id;
    u8 reserved2;
    u32 miscompares;
    LinkErrors link;  // during the test; when that could not be finished, before it
    u32 result_code;  // 0 passed, 42 failed, 43 miscompare, 44 not present
    char message[256];
    u8 reserved3[64];
    u32 new_entry;
    base::Wwn node_name, port_name;
    u8 received[2048], expected[2048];  // in the last miscompare, and in the last write
    u32 data_length;
    RWBufferTestResult* next;
};
static_assert(sizeof(RWBufferTestResult) == 4744 && offsetof(RWBufferTestResult, miscompares) == 268 &&
              offsetof(RWBufferTestResult, node_name) == 616 && offsetof(RWBufferTestResult, next) == 4736);

using RWBufferTestResultList = Chain<RWBufferTestResult, &RWBufferTestResult::next>;

// The targets that count as failed in the form in which the results are shown.
int count_errors(const RWBufferTestResultList& list);

void PrintDiagnosticsReadWriteBufferResult(const RWBufferTestResultList& list, const DiagTestRequest& request,
                                           DiagTestMode mode, u64 pass);
void PrintDiagnosticsReadWriteBufferHeader();  // tells of the abort key
void XML_EmitHBAReadWriteBufferTestResult(const SDMDevice& port, const RWBufferTestResultList& list,
                                          DiagTestMode mode, bool failed);
