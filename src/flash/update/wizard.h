// Updates as a flash version control file prescribes them.
#pragma once
#include "flash/update/request.h"
#include "flash/update/version_control.h"

int updateFlashWizardSingleHBA(SDMDevice& port, const std::string& control_file, FlashMode mode,
                               const UpdateOptions& options);
int updateFlashWizardAllHBAs(const std::string& control_file, FlashMode mode, const UpdateOptions& options);
int update_all_unattended(const std::string& control_file, bool no_reset);  // talks to the log
