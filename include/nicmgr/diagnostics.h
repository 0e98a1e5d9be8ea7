/* Finding faults: port tests with their events, the beacon, the transceiver, parity and minidumps. */
#ifndef NICMGR_DIAGNOSTICS_H
#define NICMGR_DIAGNOSTICS_H
#include "types.h"
CNA_BEGIN

/* ---- Port tests: each runs on a thread of its own, and outlives the port's handle ---- */

enum {
    CNA_TEST_EXTERNAL_LOOPBACK = 1,
    CNA_TEST_INTERNAL_LOOPBACK = 4,
    CNA_TEST_HARDWARE = 8,
    CNA_TEST_CONTROL_REGISTERS = 16,
    CNA_TEST_EEPROM = 32,
    CNA_TEST_INTERRUPT = 64,
    CNA_TEST_LINK = 128,
    CNA_TEST_LED = 256,
    CNA_TEST_PING = 512 /* not supported */
};
enum { CNA_TEST_RUNNING = 1, CNA_TEST_PASSED = 2, CNA_TEST_FAILED = 3, CNA_TEST_ABORTED = 4 };

typedef struct {
    CNA_UINT32 PatternID, CustomPattern, Size;
    CNA_UINT32 reserved[5];
} CNA_PORT_TEST_DATA;

typedef union {
    CNA_UINT32 TestID; /* CNA_TEST_EXTERNAL_LOOPBACK ... */
    struct {
        CNA_UINT32 TestID, LoopCount;
        CNA_PORT_TEST_DATA TestData; /* not used */
        CNA_UINT8 StopOnError, LoopContinuously;
        CNA_UINT8 reserved[30];
    } LoopBack;
    struct {
        CNA_UINT32 TestID, PingCount, PacketSize, Timeout;
        CNA_IPADDR TargetAddress;
        CNA_UINT16 TTL;
        CNA_UINT8 reserved2[23];
    } Ping;
    CNA_UINT64 reserved[12];
} CNA_PORT_TEST_CFG;
CNA_ASSERT_SIZE(CNA_PORT_TEST_CFG, 96);

typedef struct {
    CNA_UINT32 TestID, Passed, Failed, Timeouts;
    CNA_UINT32 Status;    /* CNA_TEST_RUNNING ... */
    CNA_UINT32 ErrorCode; /* of the last cycle; 0 for none */
} CNA_PORT_TEST_STATUS;

typedef struct {
    CNA_UINT32 SupportedTestIDMap, FramesPerLoop;
    CNA_UINT8 LoopCountSupported, TestDataSupported;
    CNA_UINT8 reserved[6];
} CNA_PORT_TEST_CAPABILITIES;
CNA_ASSERT_SIZE(CNA_PORT_TEST_CAPABILITIES, 16);

CNA_STATUS cnaGetPortTestCapabilities(CNA_HANDLE port, CNA_PORT_TEST_CAPABILITIES* capabilities);
CNA_STATUS cnaStartPortTest(CNA_HANDLE port, CNA_PORT_TEST_CFG config, CNA_HANDLE* test);
CNA_STATUS cnaGetPortTestStatus(CNA_HANDLE test, CNA_PORT_TEST_STATUS* status);
CNA_STATUS cnaStopPortTest(CNA_HANDLE test);    /* not supported: a test ends by itself, or is destroyed */
CNA_STATUS cnaDestroyPortTest(CNA_HANDLE test); /* waits for the cycle that runs; needed after every test */

/* ---- Events ---- */

enum { CNA_EVENT_PORT_TEST = 1 }; /* after each cycle of a test */

typedef struct {
    CNA_UINT32 Counter, TimeMS, Hops, ResponseCode;
} CNA_PING_RESPONSE;

typedef struct _cna_event {
    CNA_UINT32 EventID; /* CNA_EVENT_... */
    CNA_HANDLE eventSource;
    union {
        CNA_UINT32 linkState;
        CNA_PING_RESPONSE pingResponse;
        CNA_PORT_TEST_STATUS testStatus;
    } Payload;
} CNA_EVENT;
CNA_ASSERT_SIZE(CNA_EVENT, 32);

/* Runs on the test's thread, one handler at a time. It may call the library, and must not wait for another
 * thread that unregisters handlers or destroys a test. A thread that keeps others from the adapters, as in
 * the progress of an update, waits for no handler: its event is handed to the thread that runs them, and a
 * handler or test of which it gets rid may just be at its last event. */
typedef void (*CNA_EVENT_HANDLER)(CNA_EVENT* event);

/* These two answer CNA_STATUS_MUTEX while the library is not loaded. */
CNA_STATUS cnaRegisterForEvent(CNA_UINT32 eventID, CNA_EVENT_HANDLER handler);
CNA_STATUS cnaUnRegisterForEvent(CNA_UINT32 eventID, CNA_EVENT_HANDLER handler);
CNA_STATUS cnaBroadCastEvent(CNA_EVENT* event); /* from cnaMalloc(); the call frees it */

/* ---- Beacon ---- */

enum { CNA_BEACON_ON = 1, CNA_BEACON_OFF = 2 };
CNA_STATUS cnaGetPortBeaconCapabilities(CNA_HANDLE port, CNA_BOOLEAN* allowGet, CNA_BOOLEAN* allowSet);
/* CNA_BEACON_... */
CNA_STATUS cnaGetPortBeaconStatus(CNA_HANDLE port, CNA_UINT32* status);
CNA_STATUS cnaSetPortBeaconStatus(CNA_HANDLE port, CNA_UINT32 status);

/* ---- The transceiver of a Kallor port ---- */

#pragma pack(push, 4)
typedef struct cna_diag_test_caps_ {
    CNA_UINT32 support; /* 1: the transceiver can be read */
    CNA_UINT32 rsvd1;
    CNA_UINT64 rsvd2;
} CNA_DIAG_TEST_CAPS;
#pragma pack(pop)

typedef struct _cna_dmi_media {
    char Vendor[64];
    CNA_UINT8 VendorOUI[3];
    CNA_BOOLEAN IsCorvaneSFP;
    CNA_UINT32 Speed; /* Mb/s */
    char MediaType[64], PartNumber[32], Revision[8], SerialNumber[32];
} CNA_DMI_MEDIA;
CNA_ASSERT_SIZE(CNA_DMI_MEDIA, 208);

enum { CNA_DMI_HIGH_ALARM = 1, CNA_DMI_HIGH_WARNING, CNA_DMI_NORMAL, CNA_DMI_LOW_WARNING, CNA_DMI_LOW_ALARM };
typedef struct _cna_dmi_environment { /* each ...Status: CNA_DMI_... */
    CNA_BOOLEAN TempValid;
    CNA_UINT8 TempStatus, reserved1[2];
    float Temp, TempHighAlarm, TempLowAlarm, TempHighWarn, TempLowWarn; /* degrees Celsius */

    CNA_BOOLEAN VoltageValid;
    CNA_UINT8 VoltageStatus, reserved2[2];
    float Voltage, VoltageHighAlarm, VoltageLowAlarm, VoltageHighWarn, VoltageLowWarn; /* V */

    CNA_BOOLEAN TxBiasValid;
    CNA_UINT8 TxBiasStatus, reserved3[2];
    float TxBias, TxBiasHighAlarm, TxBiasLowAlarm, TxBiasHighWarn, TxBiasLowWarn; /* mA */

    CNA_BOOLEAN TxPowerValid;
    CNA_UINT8 TxPowerStatus, reserved4[2];
    float TxPower, TxPowerHighAlarm, TxPowerLowAlarm, TxPowerHighWarn, TxPowerLowWarn; /* mW */

    CNA_BOOLEAN RxPowerValid;
    CNA_UINT8 RxPowerStatus, reserved5[2];
    float RxPower, RxPowerHighAlarm, RxPowerLowAlarm, RxPowerHighWarn, RxPowerLowWarn; /* mW */
} CNA_DMI_ENVIRONMENT;
CNA_ASSERT_SIZE(CNA_DMI_ENVIRONMENT, 120);

CNA_STATUS cnaGetDMIDiagTestCaps(CNA_HANDLE port, CNA_DIAG_TEST_CAPS* caps);
/* The pages A0h and A2h of SFF-8472, 512 bytes. `size` is the buffer's, and becomes 512. */
CNA_STATUS cnaGetTransceiverDMIData(CNA_HANDLE port, CNA_SIZE* size, void* buffer);
/* Either record may be null. */
CNA_STATUS cnaGetParsedTransceiverDMIData(CNA_HANDLE port, CNA_DMI_MEDIA* media,
                                          CNA_DMI_ENVIRONMENT* sensors);

/* ---- The chip ---- */

enum { CVTOOLS_PARITY_NONE, CVTOOLS_PARITY_INSTRUCTION, CVTOOLS_PARITY_DATA, CVTOOLS_PARITY_ALL };
typedef struct _cna_port_parity {
    CNA_UINT32 ControlSetting; /* CVTOOLS_PARITY_... */
    CNA_UINT32 ErrorCount;
    CNA_UINT32 reserved[12];
} CNA_PORT_PARITY;
CNA_ASSERT_SIZE(CNA_PORT_PARITY, 56);

/* R7V only. */
CNA_STATUS cnaGetParityInfo(CNA_HANDLE port, CNA_PORT_PARITY* info);
CNA_STATUS cnaSetParityControl(CNA_HANDLE port, CNA_UINT32 setting);

typedef struct cna_fw_dump_property_caps_ {
    CNA_UINT8 get_dump_capture_mask, set_dump_capture_mask, get_dump_state, set_dump_state;
    CNA_UINT8 reserved1[4];
} CNA_MINIDUMP_PHASE2_CAPS;
CNA_STATUS cnaGetMiniDumpPhase2Caps(CNA_HANDLE port, CNA_MINIDUMP_PHASE2_CAPS* caps);

/* No driver of this host has these. */
CNA_STATUS cnaGetFwMiniDumpState(CNA_HANDLE port, CNA_UINT32* state);
CNA_STATUS cnaSetFwMiniDumpState(CNA_HANDLE port, CNA_UINT32 state);
CNA_STATUS cnaGetFwMiniDumpCaptureMask(CNA_HANDLE port, CNA_INT32* mask);
CNA_STATUS cnaSetFwMiniDumpCaptureMask(CNA_HANDLE port, CNA_INT32 mask);
CNA_STATUS cnaGetBoardTemperature(CNA_HANDLE port, CNA_UINT32* temperature, CNA_UINT32* reserved);

CNA_END
#endif
