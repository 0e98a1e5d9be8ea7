// A call that the low-level library does not offer is traced apart from one that failed.
#pragma once
#include "iscsimgr/ground/trace.h"

namespace iscsi {

inline bool library_lacks(Status status, const char* caller) {
    if (status != ISCSI_LOW_LEVEL_NOT_SUPPORTED) return false;
    TRACE(kChecks, "Debug: %s,  not currently supported for open-iscsi driver or this OS.\n", caller);
    return true;
}

}  // namespace iscsi
