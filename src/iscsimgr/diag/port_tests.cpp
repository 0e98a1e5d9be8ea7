#include "iscsimgr/diag/port_tests.h"

#include "base/host.h"
#include "base/outside/iscsi_network.h"
#include "iscsimgr/ground/trace.h"
#include "iscsimgr/route/mailbox.h"

namespace iscsi {

namespace {
const char* name_of(u32 test) {
    return test == ISCSI_LOOPBACK_INTERNAL   ? "Internal Loopback"
           : test == ISCSI_LOOPBACK_EXTERNAL ? "External Loopback"
                                             : "Unknown";
}

Status exchange(const Slot& port, DiagTestBlock& block) {
    return ask(port, both_ways(INT_CC_DIAG_TEST, 0, block), tdr::DiagTest, &block);
}
bool passed(Status status, const DiagTestBlock& block) {
    return status == ISCSI_OK && block.completion == MailboxPassthruBlock::kComplete;
}

Status loopback_failure(Status sent, const DiagTestBlock& block, u32 test) {
    constexpr const char* kFailures[] = {"No Error", "No Data Received", "Data Compare Error", "DMA Error",
                                         "System Resource Error"};
    const bool known = block.detail < std::size(kFailures);
    const Status status = known ? ISCSI_PASSTHRU_FAILED : ISCSI_WRONG_DRIVER;
    TRACE(kDetails, "SDPerformLoopBackTest Failure: IOCTL INT_CC_DIAG_TEST ReturnStatus: 0x%x\n", sent);
    TRACE(kDetails, "SDPerformLoopBackTest Failure: testtype = %s, FailureType=%s, ReturnStatus: %x\n",
          name_of(test), known ? kFailures[block.detail] : "Unknown", status);
    if (!known)
        TRACE(kWarnings,
              "SDPerformLoopBackTest Failure - Current Driver Version Does Not Support LoopBack: statusRet: "
              "0x%x, "
              "ErrorStr=%s\n",
              status, status_text(status));
    return status;
}

Status loopback_by_block(const Slot& port, u32 type) {
    const u32 test = type == ISCSI_LOOPBACK_EXTERNAL ? type : ISCSI_LOOPBACK_INTERNAL;
    DiagTestBlock block{};
    block.command = INT_MB_LOOPBACK;
    block.test = test;
    Status status = exchange(port, block);
    if (passed(status, block))
        TRACE(kDetails, "SDPerformLoopBackTest Success: testtype = %s, statusRet: %x\n", name_of(test),
              status);
    else
        status = loopback_failure(status, block, test);

    // The link needs this long to come back, and nobody must ask the port meanwhile.
    if (test == ISCSI_LOOPBACK_INTERNAL && status != ISCSI_WRONG_DRIVER)
        base::host::wait(std::chrono::milliseconds(10100));
    return status;
}

Status loopback_by_mailbox(const Slot& port, u32 type) {
    const u32 test = type & ~ISCSI_LOOPBACK_OPTION;
    MailboxRegisters command = {INT_MB_LOOPBACK, test & 0xFF};
    command.back() = type == (ISCSI_LOOPBACK_EXTERNAL | ISCSI_LOOPBACK_OPTION);
    const MailboxReply reply = mailbox(port, command);
    if (reply.good()) return ISCSI_OK;
    if (reply.sent) return FAIL(reply.sent, kErrors, "SDPerformLoopBackTest: set passthru failed.\n");
    return FAIL(
        ISCSI_PASSTHRU_FAILED, kErrors,
        "SDPerformLoopBackTest Failure: testtype = %s, statusRet: %x, fwReturnCode: %x, ErrorStr=%s\n",
        name_of(test), reply.received, reply.firmware, status_text(ISCSI_PASSTHRU_FAILED));
}

constexpr struct {
    u32 detail;
    Status status;
    const char* line;
} kBeaconFailures[] = {
    {kFirmwareFailure, ISCSI_PASSTHRU_FAILED,
     "SDSetBeaconing Unknown Failure: Cmd=0x%x ReturnStatus: %x, MB Status=0x%x\n"},
    {kFirmwareCommandError, ISCSI_PASSTHRU_FAILED,
     "SDSetBeaconing Command Failure: Cmd=0x%x ReturnStatus: %x, MB Status=0x%x\n"},
    {kFirmwareParameterError, ISCSI_INVALID_PARAMETER,
     "SDSetBeaconing Parameter Failure: Cmd=0x%x ReturnStatus:  %x, MB Status=0x%x\n"},
};
}  // namespace

Status run_loopback(const Slot& port, u32 type) {
    return port.converged() || port.isTDRAPIMode ? loopback_by_block(port, type)
                                                 : loopback_by_mailbox(port, type);
}

Status set_beacon(const Slot& port, bool on) {
    if (!port.converged())
        return FAIL(ISCSI_WRONG_MODEL, kDetails,
                    "SDSetBeaconing Not Supported For HBA Model ret = 0x%x, ErrorStr=%s\n", ISCSI_WRONG_MODEL,
                    status_text(ISCSI_WRONG_MODEL));
    DiagTestBlock block{};
    block.command = INT_MB_BEACON;
    block.beacon = on ? DiagTestBlock::kBeaconOn : DiagTestBlock::kBeaconOff;
    if (passed(exchange(port, block), block)) {
        TRACE(kDetails, "SDSetBeaconing Success: statusRet: %x\n", ISCSI_OK);
        TRACE(kDetails, "SDSetBeaconing Cmd Success: Cmd=0x%x ReturnStatus: %x, MB Status=0x%x\n",
              block.command, ISCSI_OK, block.completion);
        return ISCSI_OK;
    }
    for (const auto& failure : kBeaconFailures)
        if (failure.detail == block.detail)
            return FAIL(failure.status, kDetails, failure.line, block.command, failure.status, block.detail);
    TRACE(kDetails,
          "SDSetBeaconing Driver does not support Failure: Cmd=0x%x ReturnStatus:  %x, MB Status=0x%x\n",
          block.command, ISCSI_WRONG_DRIVER, block.detail);
    return FAIL(
        ISCSI_WRONG_DRIVER, kWarnings,
        "SDSetBeaconing Failure - Current Driver Version Does Not Beaconing: statusRet: 0x%x, ErrorStr=%s\n",
        ISCSI_WRONG_DRIVER, status_text(ISCSI_WRONG_DRIVER));
}

Status ping(const Slot& port, const DiagPingRequest& request, u16 options) {
    constexpr u16 kByIpv6 = 1;
    const bool ipv6 = request.address.addressType == ISCSI_IPV6;
    DriverPingRecord record{};
    std::copy_n(request.address.address, ipv6 ? 16 : 4, record.address.bytes);
    record.address.type = request.address.addressType;
    record.parameter = request.parameter;
    if (ipv6) record.options = kByIpv6 | options;
    return ask(port, both_ways(INT_CC_DIAG_PING, 0, record), tdr::DiagPing, &record);
}

}  // namespace iscsi
