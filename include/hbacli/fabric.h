// Requests to the fabric.
#ifndef HBACLI_FABRIC_H
#define HBACLI_FABRIC_H

#include <stdint.h>

#ifdef __cplusplus
extern "C" {
#endif
#pragma GCC visibility push(default)

/* The version of the HBA API whose pass-through carries them: 2, or 1. With any other none is sent. */
extern uint32_t gHbaApiVersion;

/* Elements of the fabric that the host program knows already; the listing of connected switches leaves them
 * out. Names are 8 bytes. */
typedef struct InterConnectLocalEntry {
    uint8_t first_name[8], element_name[8];
    char serial_number[64];
    uint8_t domain_id, tag;
} InterConnectLocalEntry;

int InsertInterConnectElementToLocalList(const uint8_t* first_name, const uint8_t* element_name,
                                         uint8_t tag); /* 0 */
InterConnectLocalEntry* FindEntryFromInterConnectElementLocalList(const uint8_t* element_name);
/* The place that the entry had, from 0; -1 when there is none. */
int DeleteEntryFromInterConnectElementLocalList(const uint8_t* first_name, const uint8_t* element_name,
                                                int ignored);
void FreeInterConnectElementLocalList(void);

/* A topology of the host program's own: elements of the fabric with their addresses and ports, and what is
 * attached to these. Names are 8 bytes; texts that fill their field have no NUL. */
typedef struct InterConnectMgmtAddressRecord {
    uint8_t length; /* of the text */
    char text[255];
    struct InterConnectMgmtAddressRecord* next;
} InterConnectMgmtAddressRecord;

typedef struct InterConnectAttachedPortRecord {
    uint8_t port_name[8], node_name[8];
    uint8_t device_type, device_type_qualifier, device_type_modifier; /* SCSI's; 99 for no target */
    char vendor[8], product[16], revision[4], serial_number[64];
    uint32_t beacon_state; /* 1 on, 0 off, 100 unsupported */
    struct InterConnectAttachedPortRecord* next;
} InterConnectAttachedPortRecord;

typedef struct InterConnectPortRecord {
    uint8_t node_name[8], port_name[8];
    uint8_t module_type, transmitter_type, port_type, port_state;
    uint32_t physical_port_number;
    InterConnectAttachedPortRecord* attached_ports;
    struct InterConnectPortRecord* next;
} InterConnectPortRecord;

typedef struct InterConnectElementRecord {
    uint8_t name[8];
    uint8_t type; /* 1 switch, 2 hub, 3 bridge, 99 adapter */
    uint8_t domain_id, management_id;
    uint32_t port_count;
    char serial_number[64];
    uint32_t beacon_state;
    InterConnectMgmtAddressRecord* management_addresses;
    InterConnectPortRecord* ports;
    struct InterConnectElementRecord* next;
} InterConnectElementRecord;

/* Null, or a cell with the first element. Cell and records come from malloc(): the next scan of the fabric by
 * a command or a page gives them all to free(), and so does CleanupTopology(). */
extern InterConnectElementRecord** g_ptrTopologyList;
void CleanupTopology(void);
void CleanupTopologyList(InterConnectElementRecord** cell); /* of any such list */

#pragma GCC visibility pop
#ifdef __cplusplus
}
#endif
#endif
