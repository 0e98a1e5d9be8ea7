// What the FC failover driver finds when it is loaded: the targets and LUNs of each adapter that were made
// persistent. Current drivers read a text of their own (configuration file and module), older ones their line
// in the system's module options.
//
// Results are status words of the FC library. `instance` is the library's number of the adapter.
#pragma once
#include "core/failover_tables.h"

// One adapter's tables; either may be left out. An adapter that is not stored leaves them as they are.
u32 FoGetDataFromPersistentStorage(int instance, FOLUNDATALIST* luns, FOPORTSUMMARYLISTBUFFER* targets,
                                   const FOHBADATA* adapter);
// Stores the target table when it is given, else the LUN table.
u32 FoSetDataToPersistentStorage(int instance, const FOHBADATA* adapter, const FOLUNDATALIST* luns,
                                 const FOPORTSUMMARYLISTBUFFER* targets);

// The same for older drivers; here an adapter that is not stored gives empty tables.
u32 cvapi_get_data_from_old_persist_store(int instance, FOLUNDATALIST* luns, FOPORTSUMMARYLISTBUFFER* targets,
                                          const FOHBADATA* adapter);
u32 cvapi_set_data_to_old_persist_store(int instance, const FOHBADATA* adapter, const FOLUNDATALIST* luns,
                                        const FOPORTSUMMARYLISTBUFFER* targets);
