/* The counters of a network port. */
#pragma once
#include <assert.h>
#include <stddef.h>
#include <stdint.h>

#define CNA_RESERVED_COUNTERS \
    reserved1, reserved2, reserved3, reserved4, reserved5, reserved6, reserved7, reserved8, reserved9

struct _cna_cvNicCounters_t {
    uint64_t lroSessions, lsoTxOk, skbAllocFailure, csummed, ipCsumError, RE1FBQError, invalidMacAddress;
    uint64_t SwitchPktCnt, IpCsumError, pktsDroppedUnknown, reserved, CNA_RESERVED_COUNTERS;
};
struct _cna_cvNicTxStats_t {
    uint64_t txFramesUcast, txFramesMcast, txFramesBcast, txBytesUcast, txBytesMcast, txBytesBcast, txOk;
    uint64_t txErrorCnt, AvgTxBF, txCalled, txBytes, txDmaMapError, xmitOn, xmitOff, ctxTxBytes, ctxTxPkts;
    uint64_t txErrors, txDroppedPkts, txSwitchPktCnt, txNumBuffers, reserved, CNA_RESERVED_COUNTERS;
};
struct _cna_cvNicRxStats_t {
    uint64_t rxFramesUcast, rxFramesMcast, rxFramesBcast, rxBytesUcast, rxBytesMcast, rxBytesBcast, rxOk;
    uint64_t rxErrorCnt, AvgRxBF, rxErrorResource, rxLroFrames, rxLroBytes, AvgLroBF, rxBytes, rxDmaMapError;
    uint64_t nullRxBuf, rxCrcErrors, rxShortLengthError, rxLongLengthError, rxMACErrors, ctxRxBytes,
        ctxRxPkts;
    uint64_t lroPktCnt, rxPktsWoCtx, rxPktsDroppedWoSts, rxOsizedPkts, rxPktsDroppedWoRds;
    uint64_t rxUnexpectedMcastPkts, rxRdsRingPrimAttemoted, rxRdsRingPrimSuccess, numLroFlowsAdded;
    uint64_t numLroFlowsRemoved, numLroFlowsActive, reserved, CNA_RESERVED_COUNTERS;
};
struct cna_cvNicMacStats_t {
    uint64_t macTxFrames, macTxBytes, macTxMcastPkts, macTxBcastPkts, macTxPauseCnt, macTxCtrlPkt;
    uint64_t macTxLt64bPkts, macTxLt127bPkts, macTxLt255bPkts, macTxLt511bPkts, macTxLt1023bPkts;
    uint64_t macTxLt1518bPkts, macTxGt1518bPkts;
    uint64_t macRxFrames, macRxBytes, macRxMcastPkts, macRxBcastPkts, macRxPauseCnt, macRxCtrlPkt;
    uint64_t macRxLt64bPkts, macRxLt127bPkts, macRxLt255bPkts, macRxLt511bPkts, macRxLt1023bPkts;
    uint64_t macRxLt1518bPkts, macRxGt1518bPkts, macRxLengthError, macRxLengthSmall, macRxLengthLarge;
    uint64_t macRxJabber, macRxDropped, macFCSError, macAlignError, reserved0, CNA_RESERVED_COUNTERS;
};
typedef struct _cna_cv_statistics {
    struct _cna_cvNicCounters_t ctrs;
    struct _cna_cvNicTxStats_t txs;
    struct _cna_cvNicRxStats_t rxs;
    struct cna_cvNicMacStats_t macs;
} CNA_CV_NIC_STATISTICS;
static_assert(sizeof(CNA_CV_NIC_STATISTICS) == 1088, "fixed layout");
