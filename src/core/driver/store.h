// What the FC driver finds when it is loaded: the targets and LUNs of each adapter that were made persistent.
//
// Current drivers read a text of their own, from a configuration file and a module; older ones their line in
// the system's module options. The newer store has its functions, the older one its own; they work alike.
// `instance` is the FC library's number of the adapter, and results are its status words.
#pragma once
#include <functional>
#include <string>
#include <vector>

#include "base/names.h"
#include "core/board/failover_tables.h"
#include "hbacli/failover.h"

// One adapter's tables; either may be left out. Those of an adapter that the store does not hold are emptied.
u32 FoGetDataFromPersistentStorage(int instance, FOLUNDATALIST* luns, FOPORTSUMMARYLISTBUFFER* targets,
                                   const FOHBADATA* adapter);
u32 cvapi_get_data_from_old_persist_store(int instance, FOLUNDATALIST* luns, FOPORTSUMMARYLISTBUFFER* targets,
                                          const FOHBADATA* adapter);

// The same for the engine's own use, from the store that the adapter's driver reads: nothing stored is a
// success, and leaves the tables as they are. When it cannot be read, standard error tells in which file.
u32 load_adapter(const base::Wwn& adapter, FOLUNDATALIST* luns, FOPORTSUMMARYLISTBUFFER* targets);

// The names of all adapters for which something is stored; `driver` asks only for those of one. When a store
// cannot be read, the others' names and a failure.
u32 read_stored_adapters(std::vector<base::Wwn>& names, const std::string& driver = "");

// Stores the tables that are given, in one write. Targets that one of them does not name are forgotten.
u32 FoSetDataToPersistentStorage(int instance, const FOHBADATA* adapter, const FOLUNDATALIST* luns,
                                 const FOPORTSUMMARYLISTBUFFER* targets);
u32 cvapi_set_data_to_old_persist_store(int instance, const FOHBADATA* adapter, const FOLUNDATALIST* luns,
                                        const FOPORTSUMMARYLISTBUFFER* targets);

// The load-balance items of a current driver's text. `change` answers 0 to have them stored.
using BalanceItems = std::vector<std::string>;
u32 cvfoapi_get_all_lbtype(const std::string& driver, BalanceItems& items);
u32 cvfoapi_set_all_lbtype(const std::string& driver, const std::function<u32(BalanceItems& items)>& change);

// Makes a text the driver's option text, in file and module; when one cannot take it, both keep the old one.
// The file before it remains as /etc/DRIVER.conf.bak.
u32 cvfoapi_set_data(const std::string& driver, const std::string& text);
