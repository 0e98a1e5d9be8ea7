/*
 * Asks the driver layer about partitions and translates its answers. Each query hands npar_call()
 * a small operation, which runs under the lock between processes; its status then goes through the
 * table here. If the lock is not obtained, the operation does not run and the outputs stay
 * untouched.
 */
#include "nicmgr/backend/npar_call.h"

#include "nicmgr/chip/front.h"

// Several codes share a result: 2 and 12 both give "not supported". A code without a row, such as
// 14, becomes CNA_STATUS_SYSTEM_CALL, so success needs its own row for 0.
CNA_STATUS cnaNParCVStatusToCNAStatus(CV_STATUS status) {
    constexpr std::pair<CV_STATUS, CNA_STATUS> kRows[] = {
        {0, CNA_STATUS_OK},
        {1, CNA_STATUS_BAD_PARAMETER},
        {2, CNA_STATUS_NOT_SUPPORTED},
        {3, CNA_STATUS_TIMEOUT},
        {10, CNA_STATUS_OS_NOT_SUPPORTED},
        {11, CNA_STATUS_FOREIGN_PORT},
        {12, CNA_STATUS_NOT_SUPPORTED},
        {13, CNA_STATUS_NO_DRIVER},
        {15, CNA_STATUS_OUT_OF_RANGE},
        {16, CNA_STATUS_BAD_PARAMETER},
        {17, CNA_STATUS_BAD_PARAMETER},
        {18, CNA_STATUS_NO_MANAGEMENT_PORT},
        {26, CNA_STATUS_FLASH_READ},
        {27, CNA_STATUS_FLASH_WRITE},
        {60, CNA_STATUS_BUFFER_TOO_SMALL},
    };
    for (auto [below, here] : kRows)
        if (below == status) return here;
    return CNA_STATUS_SYSTEM_CALL;
}

// This query names no interface, hence the empty text in the log. port may be null.
CNA_STATUS get_management_functions(nic::InterfaceList& names, int* port) {
    return npar_call("cnaNparGetMgmtFunc", "cv_npar_get_mgmt_func", "", Use::Reads, [&] {
        // Both returns must have the same type for the lambda, hence the explicit CV_STATUS below.
        if (CV_STATUS status = nic::cv_npar_get_mgmt_func(names, port)) return status;
        LOG_DEBUG("cnaNparGetMgmtFunc: returned port=%d count=%zu", port ? *port : 0, names.size());
        for (const std::string& name : names) LOG_DEBUG("cnaNparGetMgmtFunc: found %s", name.c_str());
        return CV_STATUS{nic::CV_OK};
    });
}

CNA_STATUS get_npar_serial(const std::string& ifname, std::string& serial) {
    return npar_call("cnaNparGetSerialID", "cv_napr_get_serial_id", ifname, Use::Reads,
                     [&] { return nic::cv_napr_get_serial_id(ifname, serial); });
}

CNA_STATUS get_npar_feature_mask(const std::string& ifname, u32& mask) {
    return npar_call("cnaNparGetFeatureMask", "cv_npar_get_feature_mask", ifname, Use::Reads,
                     [&] { return nic::cv_npar_get_feature_mask(ifname, mask); });
}

// Status 60 from the driver layer reaches the caller as CNA_STATUS_BUFFER_TOO_SMALL.
CNA_STATUS get_npar_board_info(const std::string& ifname, base::MutableBytes info) {
    return npar_call("cnaNparGetBoardInfo", "cv_npar_get_board_info", ifname, Use::Reads,
                     [&] { return nic::cv_npar_get_board_info(ifname, info); });
}
