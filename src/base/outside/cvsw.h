// The switch-management library `libcvsw_cna_provider`, which reaches a switch over its management network.
//
// Every call answers 0 for success.
#pragma once
#include "base/types.h"

enum CvswStatus : i32 {
    CVSW_OK = 0,
    CVSW_FAILED = 1,
    // Why there is no connection.
    CVSW_ADDRESS_UNUSABLE = 32,
    CVSW_LOGIN_REJECTED = 34,
    CVSW_NO_ANSWER = 37,
    CVSW_CONNECTION_LOST = 40,  // also while the switch restarts
};

enum CvswBeacon : u32 { CVSW_BEACON_UNKNOWN = 0, CVSW_BEACON_ON = 1, CVSW_BEACON_OFF = 2 };

extern "C" {

struct CvswAccount {
    char name[16], password[24];
    u32 rights, zero;
};
static_assert(sizeof(CvswAccount) == 48);

struct CvswAttributes {
    char model[256], active[256], pending[256], mac[256], serial[256];  // active, pending: firmware versions
    u8 wwn[8];
    u8 first_port[4];  // three are used
    u32 state, domain, principal, image_code, ports, asics, chassis, blades, status, last_reset;
};

struct CvswConfig {
    char symbolic_name[256];
    u8 domain, priority;
    u16 zero;
    u32 domain_locked, r_a_tov, r_t_tov, e_d_tov, f_s_tov, d_s_tov, broadcast, mfs, fdmi;
};

struct CvswNetwork {
    char address[256], mask[256], gateway[256];
    u32 discovery, arp_tov, security;
};

struct CvswLink {
    u8 wwn[8], domain, pad[3];
};
static_assert(sizeof(CvswLink) == 12);

i32 cvsw_IPConnect(const char* address, const char* user, const char* password, void** connection);
i32 cvsw_Disconnect(void* connection);

i32 cvsw_swUserAddNew(void* connection, const CvswAccount* account);
i32 cvsw_swUserChangePW(void* connection, const char* account, const char* old_password,
                        const char* new_password);

i32 cvsw_swSwitchGetAttributes(void* connection, CvswAttributes* attributes);
i32 cvsw_swSwitchGetConfig(void* connection, u32 zero, CvswConfig* config);
i32 cvsw_swSwitchSetConfig(void* connection, const CvswConfig* config);
i32 cvsw_swNetworkGetSettings(void* connection, u32 zero, u32 zero2, CvswNetwork* network);
i32 cvsw_fzsGetZoneMergeMode(void* connection, u32* mode);
i32 cvsw_swSwitchGetBeacon(void* connection, u32* state);
i32 cvsw_swSwitchSetBeacon(void* connection, u32 state);

i32 cvsw_swFirmwareLoadImage(void* connection, u32 parameter1, const char* parameter3, u32 parameter2);
i32 cvsw_swSwitchForceHotReset(void* connection);
i32 cvsw_swSwitchForcePostReset(void* connection);

i32 cvsw_rtGetLinkStateDB(void* connection, u32* count, CvswLink** links);  // for cvsw_libFreeMemory()
void cvsw_libFreeMemory(void* block);

}  // extern "C"
