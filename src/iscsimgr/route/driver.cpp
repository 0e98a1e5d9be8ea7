/*
 * Carries a request to the iSCSI driver by ioctl and turns the outcome into a status of the
 * library. OSD_ioctl checks the slot, and ask_node builds the header, sends it and repeats this
 * while the driver reports that it is busy and patience lasts. The kernel's release and the
 * machine decide the request number and the layout of the header on the way. judge then weighs the
 * last attempt: the driver's own status first, then the system call's error, then the length of
 * the answer.
 */
#include "iscsimgr/route/driver.h"

#include <cerrno>
#include <cstdio>

#include "base/host.h"
#include "base/patience.h"
#include "iscsimgr/ground/trace.h"
#include "iscsimgr/route/driver_names.h"

namespace iscsi {

namespace {
using namespace std::chrono_literals;

constexpr std::chrono::milliseconds kBetweenTries = 100ms;

// Goes by the machine name that the host reports, not by how this program was built. It is read
// once and kept.
bool is_x86_64() {
    static const bool answer = std::string_view(base::host::identity().system.machine) == "x86_64";
    return answer;
}

// The header holds the addresses of the caller's buffers, not copies, so both have to stay valid
// until the call returns.
EXT_IOCTL OSD_InitExtIoctl(const Request& request, u16 driver_instance) {
    EXT_IOCTL header{};
    copy_field(header.Signature, kIscsiSignature);
    header.AddrMode = 1;
    header.Version = kIscsiInterfaceVersion;
    header.SubCode = request.sub_code;
    header.Instance = request.instance;
    header.Reserved1 = request.option;
    header.RequestAdr = reinterpret_cast<std::uintptr_t>(request.in.data());
    header.RequestLen = static_cast<u32>(request.in.size());
    header.ResponseAdr = reinterpret_cast<std::uintptr_t>(request.out.data());
    header.ResponseLen = static_cast<u32>(request.out.size());
    header.HbaSelect = driver_instance;
    return header;
}

// The request's number on a kernel before 2.5.
u32 OSD_convert_code(IoctlCommandCode code) {
    // These codes form a run with numbers of their own: INT_CC_GET_DATA becomes 0xF0002001 and the
    // code after it 0xF0002002. All others are added to a base that depends on the machine.
    if (code >= INT_CC_GET_DATA && code <= INT_CC_RESTORE_DEFAULTS)
        return 0xF0002001 + code - INT_CC_GET_DATA;
    return (is_x86_64() ? 0xC0087900 : 0xC0047900) + code;
}

template <typename Wide>
int send_wide(int descriptor, IoctlCommandCode code, EXT_IOCTL& header) {
    Wide wide = in_form<Wide>(header);
    const int result = base::host::control(descriptor, OSD_convert_code(code), &wide);
    // The driver answers in the wide form. Copying it back, also after a failed call, is what lets
    // the caller see Status and ResponseLen.
    header = in_form<EXT_IOCTL>(wide);
    return result;
}

int send_in_form(int descriptor, IoctlCommandCode code, EXT_IOCTL& header) {
    // A release that cannot be read counts as a newer kernel.
    if (is_kernel_before_2_5().value_or(false))
        return is_x86_64() ? send_wide<ExtIoctlWide64>(descriptor, code, header)
                           : send_wide<ExtIoctlWide32>(descriptor, code, header);
    // Replaces the 1 from OSD_InitExtIoctl, and only where the header goes out unconverted.
    if (is_x86_64()) header.AddrMode = 2;
    return base::host::control(descriptor, kIscsiRequestBase + code, &header);
}

// 0, or the error number of the system call.
int OSD_SDSendIoctlCmd(int descriptor, IoctlCommandCode code, EXT_IOCTL& header) {
    TRACE(kDetails, "Enter: OSD_SDSendIoctlCmd, Device=%d, Handle=%d, ioCmdCode=0x%x, SubCode=0x%x (%s)\n",
          trace::device(), descriptor, kIscsiRequestBase + code, header.SubCode,
          translateIoctlCmds(code, header.SubCode).c_str());
    // errno is fetched in the same statement, before the trace below makes calls that may change
    // it.
    const int result = send_in_form(descriptor, code, header), error = errno;
    TRACE(
        kDetails,
        "Enter: OSD_SDSendIoctlCmd, Device=%d, Handle=%d, ioCmdCode=0x%x, SubCode=0x%x, pExt->Status=0x%x \n",
        trace::device(), descriptor, kIscsiRequestBase + code, header.SubCode, header.Status);
    TRACE(kDetails, "Exit: OSD_SDSendIoctlCmd, rc = %x\n", result);
    // errno means something only after a failure, so it is ignored when the result is 0. A failure
    // that left it at 0 becomes EIO, so that it cannot pass for success.
    return result == 0 ? 0 : error ? error : EIO;
}

void trace_loop(const char* caller, const char* step, u32 number) {
    // DeltaTime is the fixed pause between tries, not a measured time.
    TRACE(kDetails, "%s-%s(obj); %s LOOP Loop#=%d; DeltaTime=%d\n", trace::getTimePidString().c_str(), caller,
          step, number, static_cast<int>(kBetweenTries.count()));
}

// The driver's status comes before errno because it says more: a failed call with a known driver
// status gives that status and not just -1. Overrun and underrun pass the first test and go on to
// the other two.
Status judge(const Request& request, const EXT_IOCTL& header, int error) {
    const u32 number = kIscsiRequestBase + request.code, status = header.Status;
    if (status != EXT_STATUS_OK && status != EXT_STATUS_DATA_OVERRUN && status != EXT_STATUS_DATA_UNDERRUN)
        return FAIL(cvutil_SDXlateSDMErr(header), status == EXT_STATUS_SCSI_STATUS ? kDetails : kErrors,
                    "OSD_ioctl(code = %#x, Subcode = %#x) status = %#x\n", number, request.sub_code, status);
    if (error)
        return FAIL(ISCSI_MINUS_ONE, kErrors,
                    "ioctl failed(code = %#x, Subcode = %#x): statusRet = %#x, errno = %d\n", number,
                    request.sub_code, ISCSI_MINUS_ONE, error);
    // Counts what the driver says it delivered. With least at 768, an answer of 512 bytes fails;
    // the default of 0 lets any length through.
    if (header.ResponseLen < request.least)
        return FAIL(ISCSI_DATA_UNDERRUN, kErrors,
                    "OSD_ioctl(code = %#x, Subcode = %#x) gave %u of %u bytes\n", number, request.sub_code,
                    header.ResponseLen, request.least);
    TRACE(kDetails, "OSD_ioctl: Exit, rc = %x\n", ISCSI_OK);
    return ISCSI_OK;
}
}  // namespace

Answer OSD_ioctl(const Slot& port, const Request& request, const char* caller) {
    TRACE(kDetails, "OSD_ioctl: Enter\n");
    // This and the next check return before anything is sent. The header in the answer is then all
    // zeros, so the caller has to go by the status.
    if (port.isTDRAPIMode)
        return {FAIL(ISCSI_NOT_SUPPORTED, kErrors, "%s: the low-level library has no call for request %#x\n",
                     caller, request.code)};
    if (port.handle == 0) return {ISCSI_INVALID_HANDLE};
    return ask_node(port.handle, port.drvr_inst, request, caller);
}

Answer ask_node(int descriptor, u16 driver_instance, const Request& request, const char* caller) {
    EXT_IOCTL header{};
    int error = 0;
    base::Patience patience(kBetweenTries);
    for (u32 attempt = 0;; ++attempt) {
        // Built anew for each try, since the driver writes its answer into the header. A reused
        // one could offer the length of the last answer as the size of the buffer.
        header = OSD_InitExtIoctl(request, driver_instance);
        error = OSD_SDSendIoctlCmd(descriptor, request.code, header);
        // A system call that failed with this status also leaves the loop; judge then reports it
        // by its error number.
        if (header.Status == EXT_STATUS_OK) break;
        TRACE(kDetails,
              "\n%s-%s(obj) CalledIoctlIter=%d; Device=%d; DevHandle=%d; Status=0x%x; pext->Instance=%d; "
              "pext->DetailStatus=0x%x\n",
              trace::getTimePidString().c_str(), caller, attempt, trace::device(), descriptor, header.Status,
              header.Instance, header.DetailStatus);
        if (!isDriverBusy(header.Status)) {
            trace_loop(caller, "EXIT", attempt);
            break;
        }
        trace_loop(caller, "RETRY", attempt + 1);
        // When the time is up, the last header still has its busy status, and judge translates
        // that for the caller.
        if (!patience.wait()) {
            trace_loop(caller, "EXCEEDED TIME LIMIT FOR RETRY", attempt + 1);
            break;
        }
    }
    return {judge(request, header, error), header};
}

Status cvutil_CheckVendorSpecificStat(const EXT_IOCTL& header) {
    // Only the low 16 bits count: 0x0005000B gives 11, which is passed on, while 9 or 14 give
    // ISCSI_FAILED.
    const u32 word = header.VendorSpecificStatus[1] & 0xFFFF;
    return word >= 10 && word <= 13 ? word : ISCSI_FAILED;
}

std::optional<bool> is_kernel_before_2_5() {
    static const std::optional<bool> answer = []() -> std::optional<bool> {
        int major = 0, minor = 0;
        // Both numbers must be read for an answer. "2.4.21" gives true, "2.6.32" and "3.10.0" give
        // false. The answer is kept, also when it is nothing.
        if (std::sscanf(base::host::identity().system.release, "%d.%d", &major, &minor) != 2) return {};
        return major < 2 || (major == 2 && minor < 5);
    }();
    return answer;
}

}  // namespace iscsi
