/* Tests of a port. */
#ifndef ISCSIMGR_DIAGNOSTICS_H
#define ISCSIMGR_DIAGNOSTICS_H

#include "iscsimgr/types.h"

ISCSI_BEGIN

#define ISCSI_LOOPBACK_INTERNAL 7u /* on converged chips the call returns ten seconds after it */
#define ISCSI_LOOPBACK_EXTERNAL 8u
/* Of the external test, by the first generation's driver. Elsewhere the internal test runs in its place. */
#define ISCSI_LOOPBACK_OPTION 0x10000u
/* A test that fails is ISCSI_PASSTHRU_FAILED. */
ISCSI_API uint32_t SDPerformLoopBackTest(uint32_t handle, uint32_t testType);

ISCSI_API uint32_t SDSetBeaconing(uint32_t handle, uint32_t on); /* converged chips */

typedef struct {
    IscsiIpAddress address;
    uint16_t parameter; /* the firmware's */
} DiagPingRequest;
ISCSI_SIZE(DiagPingRequest, 22);
/* The options are the firmware's, and count for IPv6 only. */
ISCSI_API uint32_t SDDiagPing(uint32_t handle, const DiagPingRequest* request, uint16_t options);

ISCSI_END

#endif
