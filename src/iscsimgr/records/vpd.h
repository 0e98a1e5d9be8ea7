// Product data as a converged adapter's flash holds them. Keywords are searched for, not walked to, so that
// damaged data still give what they can.
#pragma once
#include "base/bytes.h"
#include "flash_update.h"
#include "iscsimgr/ground/status.h"

namespace iscsi {

using RawVpd = std::array<u8, 1024>;

// The value, up to its first NUL, of the last place where the keyword stands before a length of at most 31.
std::optional<std::string> GetVpdFieldFromBuf(base::Bytes vpd, std::string_view keyword);

// The list is filled also when the status says that the end tag is missing.
Status list_vpd(const RawVpd& vpd, _cvfu_vpd_info& list);

std::string flash_package_version(const RawVpd& vpd);  // "02.14.06"; "00.00.00" without one

// The field that would hold a version like "021407": "FFV02.14.07"; nothing for data without such a field.
// It changes neither them nor the flash.
std::optional<std::string> cvutil_UpdateVPDEmbeddedFlashPackageVersion(base::Bytes vpd, std::string digits);

const char* describe_keyword(std::string_view keyword);

Status VerifyVpdChecksum(base::Bytes vpd);

}  // namespace iscsi
