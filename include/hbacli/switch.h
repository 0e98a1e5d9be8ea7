// A switch, over its management network. Each call logs in, does its work and logs out.
#ifndef HBACLI_SWITCH_H
#define HBACLI_SWITCH_H
#include <stdint.h>
#ifdef __cplusplus
extern "C" {
#endif
#pragma GCC visibility push(default)

typedef struct SwitchLoginInfo {
    char address[256], user[16], password[24];
    // For LoadFirmwareImage() alone. The parameters go to the switch-management library as they are.
    uint32_t image_parameter1, image_parameter2;
    uint32_t load_flags;  // bit 0: reset the switch afterwards
} SwitchLoginInfo;

enum SwitchCallStatus {
    kSwitchOk = 0,
    kSwitchSocketError = 1,  // no connection, for another reason than those from 6 to 14
    kSwitchNoAttributes = 2,
    kSwitchLoadFailed = 3,
    kSwitchNeedsManualReset = 5,
    kSwitchAddressUnusable = 6,
    kSwitchNameInvalid = 7,
    kSwitchLoginRejected = 8,
    kSwitchNoDevice = 9,
    kSwitchConnectionDataInvalid = 10,
    kSwitchTimeout = 11,
    kSwitchAnswerGarbled = 12,
    kSwitchNotOpened = 13,
    kSwitchConnectionLost = 14,
    kSwitchUserNotAdded = 15,
    kSwitchPasswordNotChanged = 16,
    kSwitchAdapterNameUnknown = 17,
    kSwitchAdapterNotOpened = 18,
    kSwitchPortUnknown = 19,
    kSwitchRequestRefused = 21,
    kSwitchRequestFailed = 22,
    kSwitchConfigNotRead = 23,
    kSwitchConfigNotWritten = 24,
    kSwitchNotAttached = 25,
    kSwitchLinksNotRead = 26,
    kSwitchDomainInUse = 27
};

// What a switch does not tell stays 0.
typedef struct SwitchAttributeRecord {
    char model[256];
    uint8_t wwn[8];
    uint32_t operational_state;
    uint8_t domain_id;
    char ip_address[256];
    uint8_t first_port_address[3];
    char firmware_version[256], mac_address[256], serial_number[256];
    uint32_t principal_switch, firmware_image_code;
    char pending_image_version[256];
    uint32_t port_count, asic_count, chassis_count, blade_count, operational_status, last_reset;
    char symbolic_name[256];
    uint32_t domain_id_locked, r_a_tov, r_t_tov, e_d_tov, f_s_tov, d_s_tov;
    uint8_t principal_priority;
    uint32_t broadcast_support, mfs_hard_enable, fdmi_enable;
    char network_mask[256], gateway_address[256];
    uint32_t network_discovery, arp_tov, security_mode, fcsw2_compliant;
} SwitchAttributeRecord;

// These answer a SwitchCallStatus.
int SwitchGetAttributes(SwitchLoginInfo login, SwitchAttributeRecord* attributes);
int SwitchAddNewUser(SwitchLoginInfo login, const void* account48);  // the library's own record
int SwitchChangePassword(SwitchLoginInfo login, const char* account, const char* old_password,
                         const char* new_password);
int SwitchSetSymbolicName(SwitchLoginInfo login, const char* name);
int SwitchVerifyDomainID(SwitchLoginInfo login, uint8_t domain);  // that no other switch has it
int SwitchSetDomainID(SwitchLoginInfo login, uint8_t domain);
// With a reset it waits up to two minutes for the switch.
int LoadFirmwareImage(SwitchLoginInfo login, const char* image_parameter3);

// These answer the library's own codes, and take its states: 1 on, 2 off, 0 unknown.
int SwitchGetBeacon(const SwitchLoginInfo* login, uint32_t* state);
int SwitchSetBeacon(const SwitchLoginInfo* login, uint32_t state);
// From these states to the engine's (1 on, 0 off, 100 unknown), and back.
uint32_t MapBeaconState(uint32_t state);
uint32_t MapSwitchBeaconState(uint32_t state);

// Prints all attributes, or nothing. 0.
int DisplaySwitchAttributes(const char* address, const char* account, const char* password);

#pragma GCC visibility pop
#ifdef __cplusplus
}
#endif
#endif
