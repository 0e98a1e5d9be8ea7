/* A port's counters. */
#ifndef NICMGR_STATISTICS_H
#define NICMGR_STATISTICS_H
#include "counter_records.h"
#include "types.h"
CNA_BEGIN

/* Of the 10 Gb MAC. What a port does not count is 0. */
typedef struct _cna_xgmac_statistics {
    CNA_UINT64 txPkts, txOctets, txMulticastPkts, txBroadcastPkts, txUnicastPkts, txControlPkts, txPausePkts;
    CNA_UINT64 txPkts64Octets, txPkts65to127Octets, txPkts128to255Octets, txPkts256to511Octets,
        txPkts512to1023Octets, txPkts1024to1518Octets, txPkts1519toMaxOctets;
    CNA_UINT64 txUndersizePkts, txOversizePkts;
    CNA_UINT64 rxOctets, rxOctetsOK, rxPkts, rxPktsOK, rxBroadcastPkts, rxMulticastPkts, rxUnicastPkts;
    CNA_UINT64 rxUndersizePkts, rxOversizePkts, rxJabberPkts, rxUndersizeFCSerrorPkts, rxDropEvents,
        rxFCSerrorPkts, rxAlignError, rxLengthError, rxSymbolError, rxInternalMACError;
    CNA_UINT64 rxPkts64Octets, rxPkts65to127Octets, rxPkts128to255Octets, rxPkts256to511Octets,
        rxPkts512to1023Octets, rxPkts1024to1518Octets, rxPkts1519toMaxOctets;
    CNA_UINT64 rxControlPkts, rxPausePkts;
    CNA_UINT64 txCBFCPauseFrames0, txCBFCPauseFrames1, txCBFCPauseFrames2, txCBFCPauseFrames3,
        txCBFCPauseFrames4, txCBFCPauseFrames5, txCBFCPauseFrames6, txCBFCPauseFrames7;
    CNA_UINT64 txFCoEPkts, txMgmtPkts;
    CNA_UINT64 rxCBFCPauseFrames0, rxCBFCPauseFrames1, rxCBFCPauseFrames2, rxCBFCPauseFrames3,
        rxCBFCPauseFrames4, rxCBFCPauseFrames5, rxCBFCPauseFrames6, rxCBFCPauseFrames7;
    CNA_UINT64 rxFCoEPkts, rxMgmtPkts, rxNICfifoDrop, rxFCoEfifoDrop, rxMgmtfifoDrop;
    CNA_UINT64 rxPktsPriority0, rxPktsPriority1, rxPktsPriority2, rxPktsPriority3, rxPktsPriority4,
        rxPktsPriority5, rxPktsPriority6, rxPktsPriority7;
    CNA_UINT64 txPktsPriority0, txPktsPriority1, txPktsPriority2, txPktsPriority3, txPktsPriority4,
        txPktsPriority5, txPktsPriority6, txPktsPriority7;
    CNA_UINT64 rxPktsDiscardPriority0, rxPktsDiscardPriority1, rxPktsDiscardPriority2, rxPktsDiscardPriority3,
        rxPktsDiscardPriority4, rxPktsDiscardPriority5, rxPktsDiscardPriority6, rxPktsDiscardPriority7;
    CNA_UINT64 txCalled, rxError, txError, csummed, rxLroFrames, rxBytes, txBytes, rxLroBytes, lsoTxOk,
        xmitOn, xmitOff, skbAllocFailure, nullRxBuf, rxDmaMapError, txDmaMapError;
    CNA_UINT64 reserved[16];
} CNA_XGMAC_STATISTICS;
CNA_ASSERT_SIZE(CNA_XGMAC_STATISTICS, 960);

CNA_STATUS cnaGetXGMACStatistics(CNA_HANDLE port, CNA_XGMAC_STATISTICS* statistics);
/* Of the driver. What a port does not count has all bits set. */
CNA_STATUS cnaGetNICStatistics(CNA_HANDLE port, CNA_CV_NIC_STATISTICS* statistics);

CNA_END
#endif
