/* The library itself: load, cache, memory, trace log, and the mutex between processes. */
#ifndef NICMGR_LIBRARY_H
#define NICMGR_LIBRARY_H
#include "types.h"
CNA_BEGIN

/* Both always answer 0. Handles and the cache outlast cnaFreeLibrary(). */
CNA_STATUS cnaLoadLibrary(void);
CNA_STATUS cnaFreeLibrary(void);

/* What follows needs no load, unless it says so. */
CNA_STATUS cnaGetVersion(char* version, CNA_UINT32 size);

void* cnaMalloc(CNA_UINT32 size); /* null for a size of 0 */
void* cnaZMalloc(CNA_UINT32 size);
CNA_STATUS cnaFreeMem(void* block);

enum {
    CNA_API_FEATURE_BM1_SUPPRESS_ORVELL = 0x1, /* the cache leaves out the NIC functions of Orvell adapters */
    CNA_API_FEATURE_BM1_LOAD_FC_LIBRARY = 0x2  /* the default; without it no Kallor adapter is found */
};
typedef struct {
    CNA_UINT32 bitmask1;
} CNA_API_FEATURES, CNA_CVTOOLS_API_FEATURES;
CNA_STATUS cnaGetAPIFeatures(CNA_API_FEATURES* features);
CNA_STATUS cnaSetAPIFeatures(CNA_API_FEATURES features);
/* The word of the layer that talks to the network driver. */
CNA_STATUS cnaCVToolsGetAPIFeatures(CNA_CVTOOLS_API_FEATURES* mask);
CNA_STATUS cnaCVToolsSetAPIFeatures(CNA_CVTOOLS_API_FEATURES mask);

/* In cache mode adapters, ports and most settings are answered as the last refresh found them. Without it
 * only Kallor adapters can be reached. */
CNA_STATUS cnaSetCacheDataMode(CNA_UINT32 enable); /* its low byte counts */
CNA_BOOLEAN cnaIsCacheDataMode(void);
/* Loads the library when need be. The first refresh of a process ends all handles. A result other than 0 says
 * that some function was passed over (a plain FC adapter is enough); the cache stands all the same. */
CNA_STATUS cnaRefreshCacheData(void);
CNA_STATUS cnaRefreshCacheIfIpInfo(void); /* the IP data alone */
CNA_STATUS cnaDeleteCacheData(void);

/* The trace log: a file or "stderr", and the least level that is written (0 debug, 1 information, 2 warning,
 * 3 error; at first 5). These four answer CNA_STATUS_MUTEX while the library is not loaded. */
CNA_STATUS cnaSetEventLogFile(const char* pathname);
CNA_STATUS cnaGetEventLogFileName(char* pathname, CNA_UINT32 size);
CNA_STATUS cnaSetEventLogFilter(CNA_UINT32 level);
CNA_STATUS cnaGetEventLogFilter(CNA_UINT32* level);

/* A mutex that the processes of all users share by its name, and that its holder may take again. The
 * library's own, held around flash writes and refreshes, is "NPARMutexKey": it is root's.
 *
 * The result is the id, or 0 after a failure; but a host's first semaphore set has the id 0 too, and it is
 * the lock that tells. It waits `timeout` / 10 times 100 ms. */
CNA_UINT32 cnaCreateNicMgrAccessMutex(const char* name, CNA_UINT32 length);
CNA_STATUS cnaLockNicMgrAccessMutex(CNA_UINT32 id, CNA_UINT32 timeout);
CNA_STATUS cnaUnlockNicMgrAccessMutex(CNA_UINT32 id);
CNA_STATUS cnaDestroyNicMgrAccessMutex(CNA_UINT32 id); /* for all processes */

/* Always CNA_STATUS_NOT_SUPPORTED. */
CNA_STATUS cnaSaveConfigToFile(const char* path);
CNA_STATUS cnaRestoreConfigFromFile(const char* path, void* errorHandler);

CNA_END
#endif
