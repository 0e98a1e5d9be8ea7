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

#pragma GCC visibility pop
#ifdef __cplusplus
}
#endif
#endif
