// Reading an adapter's vital product data.
#pragma once
#include "iscsimgr/ground/slots.h"
#include "iscsimgr/properties.h"
#include "iscsimgr/records/vpd.h"

namespace iscsi {

Status get_legacy_vpd(const Slot& port, VpdInfoLegacy& record);  // first generation

// Converged adapters. All but the first take data that cannot be read as empty.
Status get_raw_vpd(Slot& port, RawVpd& vpd);
Status get_vpd_list(Slot& port, _cvfu_vpd_info& list);
std::string get_flash_serial_number(Slot& port);
std::string get_package_version(Slot& port);

}  // namespace iscsi
