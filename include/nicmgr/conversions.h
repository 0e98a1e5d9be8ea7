/* Values as text and back; none of it needs a load. A text without a buffer of the caller's belongs to
 * the calling thread, until it makes the same call again. */
#ifndef NICMGR_CONVERSIONS_H
#define NICMGR_CONVERSIONS_H
#include "types.h"
CNA_BEGIN

const char* cnaGetStatusDescription(CNA_STATUS status);
CNA_STATUS cnaCVStatusToCNAStatus(CNA_UINT32 status); /* of the layer that talks to the network driver */
CNA_STATUS cnaConvertDKMOToStatus(int status);        /* of the engine's option ROM update */

const char* cnaIPAddrToStr(CNA_IPADDR address);
CNA_IPADDR* cnaPrefixLenToIPv4SubNetMask(CNA_UINT8 length, CNA_IPADDR* mask); /* `mask` may be null */
CNA_UINT8 cnaSubNetMaskToPrefixLen(CNA_IPADDR mask);
int cnaIPAddrEqual(const CNA_IPADDR* a, const CNA_IPADDR* b);

const char* cnaWWNToStr(CNA_WWN wwn);                                  /* 21:00:b4:c0:... */
char* cnaWWNToPropertyStr(CNA_WWN wwn, char* buffer, CNA_UINT32 size); /* 21-00-B4-C0-..., 24 bytes */
const char* cnaFCADDRToStr(CNA_FCADDR address);                        /* 010A00 */
const char* cnaMACAddrToStr(CNA_MACADDR address);                      /* b4:c0:4a:07:00:00 */
char* cnaMACAddrToPropertyStr(CNA_MACADDR address, char* buffer, CNA_UINT32 size); /* b4c04a070000 */
const char* cnaByteToStr(const CNA_UINT8* bytes, int length); /* the first 85, with colons */
const char* cnaTeamModeToStr(CNA_UINT32 mode);

/* 1 parsed, 0 not. */
int cnaStrToMACADDR(const char* text, CNA_MACADDR* address);
int cnaStrToBool(const char* text, CNA_BOOLEAN* value);

/* -1, 0 or 1. */
int cnaWWN_CMP(CNA_WWN a, CNA_WWN b);
int cnaMAC_CMP(CNA_MACADDR a, CNA_MACADDR b);

CNA_BOOLEAN cnaIsCorvaneOUI(const CNA_UINT8* address);

CNA_END
#endif
