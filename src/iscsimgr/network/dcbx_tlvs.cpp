#include "iscsimgr/network/dcbx_tlvs.h"

#include "iscsimgr/ground/trace.h"

namespace iscsi {

namespace {
// A flag for each bit, from bit `first` on, upwards or downwards.
enum Direction { kUp = 1, kDown = -1 };
template <typename Flags>
void spread(u32 word, int first, Direction direction, Flags&& flags) {
    for (auto& flag : flags) {
        flag = word >> first & 1;
        first += direction;
    }
}

DcbxApplication cvutil_ExtractAppTLVRecord(base::Bytes entry) {
    DcbxApplication app{};
    app.AppProtocolID = base::load_be16(entry, 0);
    app.SelectorField = base::load_u8(entry, 2) & 3;
    app.OUI_ID = base::load_be16(entry, 3);
    app.UserPriority8021Q = base::load_u8(entry, 5);
    TRACE(kDetails, "\nTLV App Feature Data: \n");
    TRACE(kDetails, app.SelectorField ? "AppProtocolID=      %4d \n" : "AppProtocolID=      0x%4.4x \n",
          app.AppProtocolID);
    TRACE(kDetails, "OUI_ID=             0x%8.8x \n", app.OUI_ID);
    TRACE(kDetails, "SelectorField=      %3d \n", app.SelectorField);
    TRACE(kDetails, "UserPriority8021Q=  %3d\n", app.UserPriority8021Q);
    return app;
}

void translate_applications(DcbxView& view) {
    constexpr u32 kHeader = 6, kEntry = 6;
    const u32 entries = (std::max(view.SizeAppTlv, kHeader) - kHeader) / kEntry;
    view.AppProtoCount = static_cast<u8>(std::min<u32>(entries, std::size(view.app)));
    for (u8 i = 0; i < view.AppProtoCount; ++i) {
        view.app[i] =
            cvutil_ExtractAppTLVRecord(std::span(view.AppTlv).subspan(kHeader + i * kEntry, kEntry));
        view.app[i].AppProtoIndex = i;
    }
}

void translate_priorities(DcbxView& view) {
    constexpr u32 kPauseBits = 8, kPauseClasses = 9, kGroupIds = 8, kBandwidths = 12, kGroupClasses = 20;
    view.NumPFC_TCs = view.PFCTlv[kPauseClasses];
    view.NumPG_TCs = view.PGTlv[kGroupClasses];
    for (u8 i = 0; i < 8; ++i) {
        DcbxPriority& priority = view.Priorities[i];
        priority.Priority = i;
        priority.EnablePFC = view.PFCTlv[kPauseBits] >> (7 - i) & 1;
        priority.GroupID = view.PGTlv[kGroupIds + i / 2] >> (i % 2 * 4) & 0x0F;
        if (priority.GroupID < std::size(view.Groups)) view.Groups[priority.GroupID].PriorityBits |= 1 << i;
        view.Groups[i].GroupID = i;
        view.Groups[i].Bandwidth = view.PGTlv[kBandwidths + i];
    }
}

void take_header(base::Bytes tlv, u32& type, u32& length) {
    const TlvHeader header = cvutil_ExtractTLVFeaturHeader(tlv);
    type = header.type;
    length = header.length;
}
}  // namespace

TlvHeader cvutil_ExtractTLVFeaturHeader(base::Bytes tlv) {
    const u32 word = base::load_be16(tlv, 0), flags = base::load_u8(tlv, 4);
    const TlvHeader header = {word >> 9, word & 0x1FF};
    TRACE(kDetails, "TLV Feature Header: \n");
    TRACE(kDetails, "Type= %3d,       Length=%3d: \n", header.type, header.length);
    TRACE(kDetails, "OpVer= %3d,      MaxVer=%3d: \n", base::load_u8(tlv, 2), base::load_u8(tlv, 3));
    TRACE(kDetails, "IsEnabled= %3d,  IsWilling=%3d: \n", flags >> 7, flags >> 6 & 1);
    TRACE(kDetails, "SubType= %3d\n", base::load_u8(tlv, 5));
    return header;
}

void cvutil_TLVBuffer32bitSwap(base::MutableBytes data) {
    trace::dump(kDetails, data);
    for (std::size_t at = 0; at + sizeof(u32) <= data.size(); at += sizeof(u32))
        std::ranges::reverse(data.subspan(at, sizeof(u32)));
    trace::dump(kDetails, data);
}

void cvutil_TranslateDCBXCtrl(const u32 (&mbSts)[5], DcbxControl& control) {
    spread(mbSts[1], 24, kUp, control.word1Bits24To31);
    spread(mbSts[2], 24, kUp, control.word2Bits24To31);
    spread(mbSts[1], 16, kUp, control.word1Bits16To23);
    spread(mbSts[1], 12, kDown, control.word1Bits12To10);
    control.IsPeerValid = mbSts[1] >> 9 & 1;
    spread(mbSts[1], 8, kDown, control.word1Bits8To4);
}

void cvutil_TranslateDCBXTlvParams(const u32 (&mbSts)[5], DcbxView& view) {
    spread(mbSts[1], 23, kDown, std::span(view.word1Bits23To16).first(4));
    spread(mbSts[1], 18, kDown, std::span(view.word1Bits23To16).last(3));
    view.word2Bits0To1 = mbSts[2] & 3;
    view.word1Bits8To15 = mbSts[1] >> 8 & 0xFF;
    view.word4 = mbSts[4];
    spread(mbSts[1], 7, kDown, view.word1Bits7To1);

    take_header(view.PFCTlv, view.PFCTlvType, view.PFCTlvLength);
    take_header(view.PGTlv, view.PGTlvType, view.PGTlvLength);
    take_header(view.AppTlv, view.AppTlvType, view.AppTlvLength);
    translate_priorities(view);
    translate_applications(view);
}

}  // namespace iscsi
