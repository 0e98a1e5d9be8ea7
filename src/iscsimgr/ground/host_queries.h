// What the host tells without a request to the driver.
#pragma once
#include <optional>
#include <string>

#include "iscsimgr/ground/status.h"
#include "iscsimgr/library.h"

namespace iscsi {

Status OSD_GetSystemBootTime(FwBootTime& time);
// How long the host has been up, by a line of the uptime program; nothing when it does not say so.
std::optional<u64> seconds_up(std::string_view line);

std::optional<std::string> OSD_GetDriverVersionNoIoctl();

// "5.01.03" gives 50103.
u32 cvutil_GetDriverVersion(std::string_view text);
// The first four numbers of a version text; one that is missing counts as 0.
std::array<u32, 4> version_numbers(std::string_view text);

}  // namespace iscsi
