// The firmware's answers about bridging: its status words, and the TLVs of the three features.
#pragma once
#include "base/bytes.h"
#include "iscsimgr/bridging.h"

namespace iscsi {

enum TlvType : u32 { kGroupsTlv = 2, kFlowControlTlv = 3, kApplicationsTlv = 4 };

struct TlvHeader {
    u32 type, length;
};
TlvHeader cvutil_ExtractTLVFeaturHeader(base::Bytes tlv);

// Some firmware gives the bytes of each word in the other order.
void cvutil_TLVBuffer32bitSwap(base::MutableBytes data);

void cvutil_TranslateDCBXCtrl(const u32 (&mbSts)[5], DcbxControl& control);
void cvutil_TranslateDCBXTlvParams(const u32 (&mbSts)[5], DcbxView& view);  // which holds its raw TLVs

}  // namespace iscsi
