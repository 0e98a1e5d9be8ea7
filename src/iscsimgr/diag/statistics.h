// A port's counters: one block from the adapter, copied into the record of its model.
#pragma once
#include "base/bytes.h"
#include "iscsimgr/ground/slots.h"
#include "iscsimgr/ground/status.h"
#include "iscsimgr/statistics.h"

namespace iscsi {

enum class Statistics { Basic, Extended, Of7630, Converged };
Status get_statistics(const Slot& port, Statistics kind, base::MutableBytes record, const char* caller);
Status reset_statistics(const Slot& port);

Status get_driver_statistics(const Slot& port, IscsiGenStats& stats);
Status reset_driver_statistics(const Slot& port);

}  // namespace iscsi
