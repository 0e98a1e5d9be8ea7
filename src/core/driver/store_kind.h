// Which store a driver reads when it is loaded. An adapter's driver is asked once for a command: its record
// keeps the answer.
#pragma once
#include <optional>
#include <string>

#include "base/names.h"

// Since 6.06.00 drivers have a store of their own, before that their options line.
enum class StoreKind { kUnknown, kOlder, kNewer };

// The library's number of an adapter, by its port name: it stays when the library counts anew. Nothing for
// those behind the end of the library's table, which has room for 31.
std::optional<int> instance_of(const base::Wwn& adapter);

std::optional<std::string> driver_of(const base::Wwn& adapter);  // its module name

// `instance` is the library's number of the adapter. kUnknown as long as the driver does not tell: then
// nothing may be changed.
StoreKind store_kind(int instance);

// By the module name; nothing when no adapter has this driver.
std::optional<StoreKind> store_kind(const std::string& driver);
