// The Ethernet function that shares a link with an FCoE function, as libnicmgr knows it.
#pragma once
#include <functional>

#include "core/board/device.h"
#include "nicmgr/types.h"

// The status of `ask`, or why the function could not be opened.
CNA_STATUS with_nic_function(const SDMDevice& port, const std::function<CNA_STATUS(CNA_HANDLE)>& ask);
