// The load-balance items of the driver's option text, as the list that hbacli/failover.h hands around.
#pragma once
#include "core/driver/store.h"

// 0, or 0x20000078 for a damaged item and for more than the list holds.
u32 cvfoapi_get_lbtype(const BalanceItems& items, FOTGTLBDATALIST& list);

// Gives the listed targets their types; type 0 takes an item away. After a failure the items are as they
// were.
u32 cvfoapi_set_lbtype(BalanceItems& items, const FOTGTLBDATALIST& list);
