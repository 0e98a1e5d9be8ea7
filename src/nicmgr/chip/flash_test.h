// The flash timing test: patterns are written to the scratch region and read back, then its content is
// restored.
#pragma once
#include "nicmgr/driver/status.h"

namespace nic {

// The status tells whether the test ran, `result` what it found. `text` tells the time of passes that all
// agreed.
CV_STATUS cv_r7v_eeprom_test(Interface ifname, u32& result, std::string& text);
CV_STATUS cv_orvell_eeprom_test(Interface ifname, u32& result, std::string& text);

}  // namespace nic
