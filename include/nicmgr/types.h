/* Numbers, addresses and statuses of libnicmgr. Its headers are for C11 and later, and for C++. */
#ifndef NICMGR_TYPES_H
#define NICMGR_TYPES_H
#include <assert.h>
#include <stddef.h>
#include <stdint.h>

/* Around the declarations of each header. */
#ifdef __cplusplus
#define CNA_BEGIN \
    extern "C" {  \
    _Pragma("GCC visibility push(default)")
#define CNA_END                   \
    _Pragma("GCC visibility pop") \
    }
#else
#define CNA_BEGIN _Pragma("GCC visibility push(default)")
#define CNA_END _Pragma("GCC visibility pop")
#endif

/* Hosts keep and copy these records whole: their sizes are part of the interface. */
#define CNA_ASSERT_SIZE(record, size) static_assert(sizeof(record) == (size), #record)

typedef uint8_t CNA_UINT8;
typedef uint16_t CNA_UINT16;
typedef uint32_t CNA_UINT32;
typedef uint64_t CNA_UINT64;
typedef int32_t CNA_INT32;
typedef uint32_t CNA_SIZE;
typedef uint8_t CNA_BOOLEAN; /* anything but 0 is true */
enum { CNA_FALSE = 0, CNA_TRUE = 1 };

/* An open adapter or port, or a port test. Never 0. */
typedef uint32_t CNA_HANDLE;

enum { CNA_IPADDR_NONE = 0, CNA_IPADDR_V4 = 1, CNA_IPADDR_V6 = 2 };
typedef struct {
    CNA_UINT8 Data[16]; /* in network order; IPv4 fills the first four */
    CNA_UINT8 Type;     /* CNA_IPADDR_... */
    CNA_UINT8 Prefix;   /* its length, or 0 */
    CNA_UINT8 reserved[2];
    CNA_UINT32 ScopeID;
} CNA_IPADDR;
CNA_ASSERT_SIZE(CNA_IPADDR, 24);

typedef struct {
    CNA_UINT8 Data[6];
    CNA_UINT8 reserved[2];
} CNA_MACADDR;

typedef struct {
    CNA_UINT8 Data[8];
} CNA_WWN;

typedef struct {
    CNA_UINT8 Data[3]; /* most significant byte first */
    CNA_UINT8 reserved[5];
} CNA_FCADDR;

/* The result of nearly every call; cnaGetStatusDescription() has a text for each. */
typedef uint32_t CNA_STATUS;
#define CNA_STATUS_OK 0u
#define CNA_STATUS_BAD_PARAMETER 1u
#define CNA_STATUS_BUFFER_TOO_SMALL 2u
#define CNA_STATUS_OS_NOT_SUPPORTED 3u
#define CNA_STATUS_FOREIGN_PORT 4u
#define CNA_STATUS_NOT_FOUND 5u
#define CNA_STATUS_AMBIGUOUS 6u
#define CNA_STATUS_WRONG_INTERFACE 7u
#define CNA_STATUS_WRONG_PORT_TYPE 8u
#define CNA_STATUS_OUT_OF_RANGE 9u
#define CNA_STATUS_INVALID_HANDLE 10u /* also: the network driver lacks the operation */
#define CNA_STATUS_NOT_LOADED 11u
#define CNA_STATUS_FILE_ACCESS 12u
#define CNA_STATUS_NO_MEMORY 13u
#define CNA_STATUS_SYSTEM_CALL 14u
#define CNA_STATUS_LINK_DOWN 15u
#define CNA_STATUS_ATOMIC_OPERATION 16u
#define CNA_STATUS_BUSY 17u
#define CNA_STATUS_NO_RESOURCES 18u
#define CNA_STATUS_UNAVAILABLE 19u
#define CNA_STATUS_CONFLICT 20u /* also: the call needs cache mode */
#define CNA_STATUS_MUTEX 21u
#define CNA_STATUS_COM 22u
#define CNA_STATUS_WMI_CONNECT 23u
#define CNA_STATUS_WMI_ATTRIBUTE 24u
#define CNA_STATUS_NO_PROPERTY 25u /* also: the property file could not be written */
#define CNA_STATUS_FLASH_READ 26u
#define CNA_STATUS_FLASH_WRITE 27u
#define CNA_STATUS_FLASH_DATA 28u
#define CNA_STATUS_NOT_SUPPORTED 29u
#define CNA_STATUS_PARTIAL_RESULTS 30u
#define CNA_STATUS_NO_DRIVER 31u
#define CNA_STATUS_WRONG_IMAGE 32u
#define CNA_STATUS_CORRUPT_IMAGE 33u
#define CNA_STATUS_NO_TLV 34u
#define CNA_STATUS_NO_UTILITY 35u
#define CNA_STATUS_PARAMETER_READ 36u
#define CNA_STATUS_PARAMETER_WRITE 37u
#define CNA_STATUS_FCOE_DATA 38u
#define CNA_STATUS_REGISTRY 39u
#define CNA_STATUS_PCI 40u
#define CNA_STATUS_CVTOOLS 41u
#define CNA_STATUS_CVVTAPI 42u
#define CNA_STATUS_NO_TRANSCEIVER 43u
#define CNA_STATUS_TIMEOUT 44u
#define CNA_STATUS_NO_MANAGEMENT_PORT 45u
#define CNA_STATUS_CHIP_RESET 46u
#define CNA_STATUS_VPD_PARSE 47u
#define CNA_STATUS_INVALID_MAC 48u
#define CNA_STATUS_FLASH_LOAD 49u
#define CNA_STATUS_OK_REBOOT 50u
#define CNA_STATUS_UNKNOWN_CHIP 51u
#define CNA_STATUS_ILT_SIGNATURE 52u
#define CNA_STATUS_BIOS_SIGNATURE 53u
#define CNA_STATUS_NO_CARD_TYPE_LIST 54u
#define CNA_STATUS_PEGTUNE_WRITE 55u
#define CNA_STATUS_NOT_ACTIVATED 56u
#define CNA_STATUS_VPD_BLANK 57u
#define CNA_STATUS_VPD_CODE_NOT_FOUND 58u
#define CNA_STATUS_VPD_CHECKSUM 59u
#define CNA_STATUS_FLASH_LAYOUT 60u
#define CNA_STATUS_BOOT_CODE_WRITE 61u
#define CNA_STATUS_CRBINIT_WRITE 62u
#define CNA_STATUS_NIC_BOOT_WRITE 63u
#define CNA_STATUS_ISCSI_BOOT_WRITE 64u
#define CNA_STATUS_FCOE_BOOT_WRITE 65u
#define CNA_STATUS_FIRMWARE_WRITE 66u
#define CNA_STATUS_CORRUPT_ILT 67u
#define CNA_STATUS_OTHER_CHIP_VERSION 68u
#define CNA_STATUS_DRIVER_BUFFER 70u /* without a text of its own */
#define CNA_STATUS_REBOOT_AND_REPEAT 71u
#define CNA_STATUS_MINIDUMP_WRITE 72u
#define CNA_STATUS_RESET_SEQUENCE_WRITE 73u
#define CNA_STATUS_FLASH_DIFFERS 74u
#define CNA_STATUS_REGION_READ 75u
#define CNA_STATUS_INVALID_PRIMARY 76u

#endif
