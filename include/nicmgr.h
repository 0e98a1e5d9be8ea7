/* libnicmgr: converged adapters and NIC ports. docs/nicmgr.md shows a whole program.
 *
 * A host calls cnaSetCacheDataMode(1), cnaLoadLibrary() and cnaRefreshCacheData(), works with handles of
 * adapters and ports, and ends with cnaDeleteCacheData() and cnaFreeLibrary(). Unless a call says otherwise,
 * it answers CNA_STATUS_NOT_LOADED before the load, then CNA_STATUS_BAD_PARAMETER for a null pointer, then
 * CNA_STATUS_INVALID_HANDLE. Blocks that a call hands out are given back with cnaFreeMem(). Any thread may
 * call. */
#ifndef NICMGR_H
#define NICMGR_H

#include "nicmgr/adapters.h"
#include "nicmgr/bridging.h"
#include "nicmgr/conversions.h"
#include "nicmgr/diagnostics.h"
#include "nicmgr/flash.h"
#include "nicmgr/interfaces.h"
#include "nicmgr/library.h"
#include "nicmgr/npar.h"
#include "nicmgr/npar_records.h"
#include "nicmgr/ports.h"
#include "nicmgr/settings.h"
#include "nicmgr/statistics.h"
#include "nicmgr/teams.h"
#include "nicmgr/virtualization.h"

#endif
