/* What all headers of libiscsimgr share. Numbers in records are in the host's order. */
#ifndef ISCSIMGR_TYPES_H
#define ISCSIMGR_TYPES_H

#include <stddef.h>
#include <stdint.h>

#ifdef __cplusplus
#define ISCSI_BEGIN extern "C" {
#define ISCSI_END }
#define ISCSI_ASSERT static_assert
#else
#define ISCSI_BEGIN
#define ISCSI_END
#define ISCSI_ASSERT _Static_assert
#endif

#define ISCSI_API __attribute__((visibility("default")))
#define ISCSI_SIZE(record, size) ISCSI_ASSERT(sizeof(record) == (size), "size of " #record)
#define ISCSI_OFFSET(record, field, offset) ISCSI_ASSERT(offsetof(record, field) == (offset), #field)

/* Model codes. */
#define ISCSI_MODEL_7610 0x7610u /* the first generation: adapters for iSCSI alone */
#define ISCSI_MODEL_7620 0x7620u
#define ISCSI_MODEL_7630 0x7630u
#define ISCSI_MODEL_9320 0x9320u /* iSCSI functions of converged adapters */
#define ISCSI_MODEL_9410 0x9410u
#define ISCSI_MODEL_9520 0x9520u

#define ISCSI_IPV4 0u
#define ISCSI_IPV6 1u

typedef struct {
    uint8_t address[16];  /* as on the wire; IPv4 in the first four bytes */
    uint16_t addressType; /* ISCSI_IPV4, ISCSI_IPV6 */
    uint8_t reserved[2];
} IscsiIpAddress;
ISCSI_SIZE(IscsiIpAddress, 20);

/* Session settings of a port and of a target entry. The library only carries most of them; those are
 * named after their offsets in the firmware's target entry. An IPv6 entry uses the v6 members in place of the
 * v4 ones. */
typedef struct {
    uint16_t word0;
    uint16_t ddbWord2;
    uint8_t v4Byte454, v4Byte455, v6Byte454, v6Byte455;
    uint8_t reserved8;
    uint8_t ddbByte6, ddbByte7;
    uint8_t reserved11;
    uint16_t iscsiOptions;       /* ISCSI_LOGIN_CHAP, ISCSI_LOGIN_MUTUAL_CHAP */
    uint16_t v4Word10, v6Word10; /* TCP options */
    uint16_t v4Word12, v6Word12; /* IP options */
    uint16_t ddbWord14;
    uint16_t ddbWords22[5];
    uint16_t ipv4Port, ipv6Port; /* of TCP */
    uint16_t ddbWord42, ddbWord44;
    char ddbText96[32];
} IscsiDeviceSettings;
ISCSI_SIZE(IscsiDeviceSettings, 74);

#endif
