// One target as a block of text or as an XML element. The full form tells where and what it is; the short one
// tells its link speed instead.
#pragma once
#include "core/board/device.h"

enum class TargetForm { LinkSpeed, Full };

// The line below a target's and a LUN's block.
constexpr char kTargetRule[] = "------------------------------------------------------------";

// 0; kNoDevices for a target that is offline; the status of a link speed that could not be read.
int PrintSingleTargetInformation(const SDMDevice& port, const SDMTarget& target, TargetForm form);
void XML_EmitPrintSingleTargetInfo(const SDMDevice& port, const SDMTarget& target, TargetForm form);

// Above other pages about a target: the port's header and who the target is. Nothing under XML.
void PrintTargetHeader(SDMDevice* port, const SDMTarget* target);

std::string target_text(const SDMTarget& target);  // vendor and product in one text, for tables

// Long listings in the menus wait after their sixth item and then after every fifth, but not after the last.
void pause_listing(std::size_t shown, std::size_t all);
