#include "iscsimgr/network/dcbx_state.h"

#include "base/outside/iscsi_network.h"
#include "iscsimgr/ground/trace.h"
#include "iscsimgr/network/dcbx_tlvs.h"
#include "iscsimgr/route/driver.h"

namespace iscsi {

namespace {
using Record = DcbxRequestRecord;

// In the order in which they are asked for.
constexpr struct {
    Record::Kind kind;
    TlvType type;
    u8 (DcbxView::*bytes)[128];
    u32 DcbxView::*size;
    const char* name;
} kFeatures[] = {
    {Record::kApplications, kApplicationsTlv, &DcbxView::AppTlv, &DcbxView::SizeAppTlv, "App"},
    {Record::kFlowControl, kFlowControlTlv, &DcbxView::PFCTlv, &DcbxView::SizePFCTlv, "Pri Flow Control"},
    {Record::kGroups, kGroupsTlv, &DcbxView::PGTlv, &DcbxView::SizePGTlv, "Priority Group"},
};

void cvutil_HandleDCBXErrorStatus(Status driver, u32 firmware, u32 command) {
    constexpr std::pair<u32, const char*> kTexts[] = {{MailboxPassthruBlock::kComplete, "FW MB Success"},
                                                      {kFirmwareFailure, "FW MB General Failure Error"},
                                                      {kFirmwareCommandError, "FW MB Command Error"},
                                                      {kFirmwareParameterError, "FW MB Parameter Error"}};
    const char* text = "Unknown FW MB Error, returned unknown return code";
    for (auto [code, known] : kTexts)
        if (code == firmware) text = known;
    if (firmware != MailboxPassthruBlock::kComplete)
        TRACE(kErrors,
              "SDGetDCBX FW MB CTRL Block Error Returned: CmdType=0x%x, Driver_RC=0x%x, FW-MB_RC=0x%x \n",
              command, driver, firmware);
    TRACE(kErrors, "cvutil_HandleDCBXErrorStatus-SDGetDCBX_TLVs: Error return value=0x%x, Error Type=%s\n",
          firmware, text);
}

// The low-level library has no such call: there every answer is empty.
Status cvutil_GetDcbxTlvData(const Slot& port, u32 command, u32 selector, Record& record) {
    constexpr u32 kRegisters = offsetof(Record, data), kDataShown = 40;
    TRACE(kDetails, "Enter: cvutil_GetDcbxTlvData() - isTDRAPIMode=%d\n", port.isTDRAPIMode.get());
    record = {};
    record.command = command;
    record.selector = selector;
    if (port.isTDRAPIMode) return ISCSI_OK;

    record.room = sizeof record.data;
    trace::dump(kDetails, room_of(record).first(kRegisters));
    const Status status = OSD_ioctl(port, both_ways(INT_CC_DCBX_TLV, 0, record)).status;
    trace::dump(kDetails, room_of(record).first(kRegisters + kDataShown));
    if (status || record.mbSts[0] != MailboxPassthruBlock::kComplete) {
        cvutil_HandleDCBXErrorStatus(status, record.mbSts[0], command);
        return ISCSI_MAILBOX_FAILED;
    }
    TRACE(kDetails, "Exit: cvutil_GetDcbxTlvData, rc=0x%.8x\n", ISCSI_OK);
    return ISCSI_OK;
}

base::MutableBytes data_of(Record& record, u32 most) {
    return std::span(record.data).first(std::min(record.mbSts[4], most));
}

// A feature that the firmware refuses is empty; the call fails when it refuses all. What stays in `record` is
// the last answer.
Status cvutil_GetIndividualRawTLVs(const Slot& port, Record::View which, DcbxView& view, Record& record) {
    Status result = ISCSI_MAILBOX_FAILED;
    for (const auto& feature : kFeatures) {
        auto& bytes = view.*feature.bytes;
        std::ranges::fill(bytes, 0);
        view.*feature.size = 0;
        Record answer;
        if (cvutil_GetDcbxTlvData(port, INT_MB_DCBX_TLVS, u32{feature.kind} + which, answer)) continue;
        result = ISCSI_OK;
        record = answer;
        const base::MutableBytes tlv = data_of(record, sizeof bytes);
        if (cvutil_ExtractTLVFeaturHeader(record.data).type != feature.type) cvutil_TLVBuffer32bitSwap(tlv);
        base::store_bytes(bytes, 0, tlv);
        view.*feature.size = static_cast<u32>(tlv.size());
        TRACE(kDetails, "\n%s Raw TLVs (total TLVsnumber=%zu):\n", feature.name, tlv.size());
        trace::dump(kDetails, tlv);
    }
    return result;
}

// Adds the view's TLVs at the start of `combined`, and takes that part off it.
Status read_view(const Slot& port, Record::View which, DcbxView& view, base::MutableBytes& combined) {
    Record record;
    DcbxView read{};
    if (Status status = cvutil_GetIndividualRawTLVs(port, which, read, record)) return status;
    if (Status status = cvutil_GetDcbxTlvData(port, INT_MB_DCBX_TLVS, u32{Record::kAllKinds} + which, record))
        return status;
    const base::MutableBytes tlvs = data_of(record, sizeof read.TLVParmsAndData);
    if (cvutil_ExtractTLVFeaturHeader(record.data).type == 0) cvutil_TLVBuffer32bitSwap(tlvs);
    base::store_bytes(read.TLVParmsAndData, 0, tlvs);
    read.SizeTLVData = static_cast<u32>(tlvs.size());
    if (which == Record::kOperational)  // may have moved on
        if (Status status = cvutil_GetIndividualRawTLVs(port, which, read, record)) return status;

    base::store_bytes(combined, 0, std::span(read.TLVParmsAndData).first(read.SizeTLVData));
    combined = combined.subspan(read.SizeTLVData);
    cvutil_TranslateDCBXTlvParams(record.mbSts, read);
    read.AreTLVsValid = 1;
    view = read;
    return ISCSI_OK;
}
}  // namespace

Status get_dcbx_state(const Slot& port, DcbxControl* control, DcbxData* data) {
    TRACE(kDetails, "Enter: SDGetDCBX_TLVs() - isTDRAPIMode=%d\n", port.isTDRAPIMode.get());
    if (!is_third_generation(port.hbaModel))
        return FAIL(ISCSI_WRONG_MODEL, kChecks,
                    "SDGetDCBX_TLVs: Model not supported (Must be VKE94xx or newer), model = %#x\n",
                    port.hbaModel.get());
    if (!control || !data) return ISCSI_INVALID_PARAMETER;
    *control = {};
    *data = {};

    if (Record flags; cvutil_GetDcbxTlvData(port, INT_MB_DCBX_FLAGS, 0, flags) == ISCSI_OK)
        cvutil_TranslateDCBXCtrl(flags.mbSts, *control);
    base::MutableBytes room = data->combined;
    read_view(port, Record::kOperational, data->Current, room);
    const Status status = read_view(port, Record::kLocal, data->Local, room);
    if (control->IsPeerValid) read_view(port, Record::kRemote, data->Remote, room);

    TRACE(kDetails, "SDGetDCBX_TLVs: SizeTLVData Current=%d, Local=%d, Remote=%d\n",
          data->Current.SizeTLVData, data->Local.SizeTLVData, data->Remote.SizeTLVData);
    TRACE(kDetails, "\nSDGetDCBX_TLVs: ** Remote/Peer RLV Data Bit Indicates Valid Peer TLV Data= %#x\n",
          control->IsPeerValid);
    trace::dump(kDetails, std::span(data->combined).first(sizeof data->combined - room.size()));
    return status;
}

}  // namespace iscsi
