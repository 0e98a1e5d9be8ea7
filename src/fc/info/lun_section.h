// One LUN as lines of text or as an XML element.
#pragma once
#include "core/board/device.h"

enum class LunForm { Full, Brief };  // brief: without size and type

void DisplayLunInfo(const SDMLun& lun, LunForm form);
void DisplayLunList(const SDMLun& lun);  // in full, and a line below

void XML_EmitOnlyThisLunInfo(const SDMLun& lun);
void xml_lun_with_names(const SDMLun& lun, const std::string& persistent_names);

bool is_array_controller(const SDMLun& lun);
