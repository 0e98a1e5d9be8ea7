// The errors that a target has counted on its link, and the words with which monitors and tests say that they
// could not be had.
#pragma once
#include "core/board/device.h"

u32 read_link_errors(const SDMDevice& port, const SDMTarget& target,
                     STATISTICS& counters);  // the library's status

const char* link_query_failure(u32 status);
std::string link_query_detail(u32 status, const char* when);  // "pre-test ", "post-test " or nothing

constexpr char kTargetAbsent[] = "Unknown/Device not present";
std::string target_absent(const SDMTarget& target);

std::string lower_name(const SDMTarget& target);  // its port name, as these texts write it
