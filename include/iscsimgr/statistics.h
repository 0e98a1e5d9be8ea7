/* A port's counters. Each record belongs to certain models; others answer ISCSI_NOT_SUPPORTED. Reserved
 * members are not written, and after a failure nothing is. */
#ifndef ISCSIMGR_STATISTICS_H
#define ISCSIMGR_STATISTICS_H

#include "iscsimgr/types.h"

ISCSI_BEGIN

/* Runs of counters that several records have. */
#define ISCSI_MAC_COUNTERS                                                                          \
    MacTxFrames, MacTxBytes, MacTxMulticastFrames, MacTxBroadcastFrames, MacTxPauseFrames,          \
        MacTxControlFrames, MacTxDeferrals, MacTxExcessDeferrals, MacTxLateCollisions, MacTxAborts, \
        MacTxSingleCollisions, MacTxMultipleCollisions, MacTxCollisions, MacTxFramesDropped,        \
        MacTxJumboFrames, MacRxFrames, MacRxBytes, MacRxUnknownControlFrames, MacRxPauseFrames,     \
        MacRxControlFrames, MacRxDribbles, MacRxFrameLengthErrors, MacRxJabbers, MacRxCarrierSenseErrors
#define ISCSI_MAC_RX_COUNTERS                                                                            \
    MacRxFramesDropped, MacCrcErrors, MacEncodingErrors, MacRxLengthErrorsLarge, MacRxLengthErrorsSmall, \
        MacRxMulticastFrames, MacRxBroadcastFrames
#define ISCSI_IP_COUNTERS \
    IpTxPackets, IpTxBytes, IpTxFragments, IpRxPackets, IpRxBytes, IpRxFragments, IpDatagramReassemblies
#define ISCSI_IP_ERROR_COUNTERS \
    IpRxPacketErrors, IpRxFragmentOverlaps, IpRxFragmentsOutOfOrder, IpFragmentReassemblyTimeouts
#define ISCSI_IPV6_COUNTERS                                                                           \
    Ipv6TxPackets, Ipv6TxBytes, Ipv6TxFragments, Ipv6RxPackets, Ipv6RxBytes, Ipv6RxFragments,         \
        Ipv6DatagramReassemblies, Ipv6InvalidAddressErrors, Ipv6ErrorPackets, Ipv6RxFragmentOverlaps, \
        Ipv6RxFragmentsOutOfOrder, Ipv6DatagramReassemblyTimeouts
#define ISCSI_TCP_COUNTERS TcpTxSegments, TcpTxBytes, TcpRxSegments, TcpRxBytes
#define ISCSI_TCP_DETAIL_COUNTERS                                                                      \
    TcpRetransmitTimerExpirations, TcpRxDuplicateAcks, TcpRxPureAcks, TcpTxDelayedAcks, TcpTxPureAcks, \
        TcpRxSegmentErrors, TcpRxSegmentsOutOfOrder, TcpRxWindowProbes, TcpRxWindowUpdates
#define ISCSI_PDU_COUNTERS                                                                              \
    IscsiTxPdus, IscsiTxBytes, IscsiRxPdus, IscsiRxBytes, IscsiCompletedIos, IscsiUnexpectedIoReceives, \
        IscsiFormatErrors, IscsiHeaderDigests, IscsiDataDigestErrors, IscsiSequenceErrors
#define ISCSI_7630_COUNTERS                                                                       \
    ISCSI_MAC_COUNTERS, MacRxFramesDiscarded, ISCSI_MAC_RX_COUNTERS, ISCSI_IP_COUNTERS,           \
        IpInvalidAddressErrors, ISCSI_IP_ERROR_COUNTERS, ISCSI_IPV6_COUNTERS, ISCSI_TCP_COUNTERS, \
        TcpDuplicateAckRetransmits, ISCSI_TCP_DETAIL_COUNTERS, TcpTxWindowProbePersists,          \
        EccErrorCorrections, ISCSI_PDU_COUNTERS

/* Models 7610 and 7620. The 7620 counts some things in more detail: these are the sums. */
typedef struct {
    uint64_t MacTxFrames, MacTxBytes, MacRxFrames, MacRxBytes, MacCrcErrors, MacEncodingErrors;
    uint64_t ISCSI_IP_COUNTERS, reserved104, IpRxPacketErrors, IpReassemblyErrors;
    uint64_t ISCSI_TCP_COUNTERS, TcpTimerExpirations, TcpRxAcks, TcpTxAcks, TcpRxErrorSegments,
        TcpWindowProbeUpdates;
    uint64_t ISCSI_PDU_COUNTERS;
} IscsiStatsBasic;
ISCSI_SIZE(IscsiStatsBasic, 280);
ISCSI_API uint32_t SDGetStatisticsiSCSI(uint32_t handle, IscsiStatsBasic* stats);

/* Model 7620. */
typedef struct {
    uint64_t ISCSI_MAC_COUNTERS, ISCSI_MAC_RX_COUNTERS;
    uint64_t ISCSI_IP_COUNTERS, reserved304, ISCSI_IP_ERROR_COUNTERS;
    uint64_t ISCSI_TCP_COUNTERS, TcpPersistTimerExpirations, ISCSI_TCP_DETAIL_COUNTERS;
    uint64_t EccErrorCorrections, ISCSI_PDU_COUNTERS;
} IscsiStatsExtended;
ISCSI_SIZE(IscsiStatsExtended, 544);
ISCSI_API uint32_t SDGetStatisticsiSCSIExtend(uint32_t handle, IscsiStatsExtended* stats);

typedef struct {
    uint64_t ISCSI_7630_COUNTERS;
    uint8_t reserved656[392];
} IscsiStats7630;
ISCSI_SIZE(IscsiStats7630, 1048);
ISCSI_API uint32_t SDGetStatisticsiSCSI7630(uint32_t handle, IscsiStats7630* stats);

/* All converged chips. */
typedef struct {
    uint64_t ISCSI_7630_COUNTERS;
    uint32_t ExtraU32A[4];
    uint64_t ExtraU64[2];
    uint32_t ExtraU32B[88];
} IscsiStats9320;
ISCSI_SIZE(IscsiStats9320, 1040);
ISCSI_API uint32_t SDGetStatisticsiSCSI9320(uint32_t handle, IscsiStats9320* stats);

/* The driver's own, of any model. These three calls do not go through the low-level library. */
typedef struct {
    uint64_t values[7];
} IscsiGenStats;
ISCSI_API uint32_t SDGetStatisticsGen(uint32_t handle, IscsiGenStats* stats);
ISCSI_API uint32_t SDResetStatisticsGen(uint32_t handle, uint16_t unused);
ISCSI_API uint32_t SDResetStatisticsiSCSI(uint32_t handle, uint16_t unused);

ISCSI_END

#endif
