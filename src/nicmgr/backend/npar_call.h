// The frame of the calls about partitions (NPAR), which name their adapter by an interface.
#pragma once
#include "base/bytes.h"
#include "nicmgr/driver/interfaces.h"
#include "nicmgr/ground/access_mutex.h"
#include "nicmgr/ground/trace.h"

CNA_STATUS cnaNParCVStatusToCNAStatus(CV_STATUS status);  // not the table of the other calls

// One operation of the driver layer, under the mutex between processes; a failure is logged and translated.
template <typename Operation>
CNA_STATUS npar_call(const char* caller, const char* name, const std::string& ifname, Use use,
                     Operation operation) {
    return profiled(caller, [&] {
        const NparLock lock(use);
        if (!lock) return CNA_STATUS_MUTEX;
        const CV_STATUS status = operation();
        if (status) LOG_ERROR("%s: %s(%s) failed with CV_STATUS: %u", caller, name, ifname.c_str(), status);
        return cnaNParCVStatusToCNAStatus(status);
    });
}

// What the library itself asks.
CNA_STATUS get_management_functions(nic::InterfaceList& names, int* port = nullptr);
CNA_STATUS get_npar_serial(const std::string& ifname, std::string& serial);
CNA_STATUS get_npar_feature_mask(const std::string& ifname, u32& mask);
CNA_STATUS get_npar_board_info(const std::string& ifname, base::MutableBytes info);
