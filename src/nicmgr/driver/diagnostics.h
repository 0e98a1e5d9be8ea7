// What the driver does to a chip on request: reset, minidump, self-tests, beacon.
#pragma once
#include "base/outside/cvcnic.h"
#include "nicmgr/driver/status.h"

namespace nic {

// They return when the chip is back, after 25 seconds.
CV_STATUS cv_r7v_nic_chip_reset(Interface ifname);
CV_STATUS cv_orvell_nic_chip_reset(Interface ifname);

// Saves the firmware's minidump; with `capture` a new one, which takes 40 seconds.
CV_STATUS cv_internal_get_fw_mini_dump(Interface ifname, const std::string& path, u64& size, bool capture);
CV_STATUS cv_r7_get_fw_mini_dump(Interface ifname, const std::string& path, u64& size, bool capture);

// Orvell and Breska. The status tells whether a test ran, `result` what it found.
CV_STATUS cv_orvell_lb_test(Interface ifname, u32& result, LoopbackMode mode);
CV_STATUS cv_orvell_diag_test(Interface ifname, u32& result, NicTest code);
CV_STATUS cv_orvell_led_test(Interface ifname, u32& result);
CV_STATUS cv_orvell_get_beacon(Interface ifname, u32& state);
CV_STATUS cv_orvell_toggle_beacon(Interface ifname, bool on);

}  // namespace nic
