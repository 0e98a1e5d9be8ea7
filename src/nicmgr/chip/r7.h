// The back end of R7, the oldest chips: no layout table, and all that is known of a board in one block.
#pragma once
#include "nicmgr/chip/board_data.h"

namespace nic {

// Places in the board data block, which begins with a digest for each sector.
namespace board_block {
constexpr u32 kBootLoaderSize = 0x404, kFirmwareVersion = 0x408, kFirmwareSize = 0x40C, kBuildNumber = 0x410;
constexpr u32 kMacs = 0x418, kMacsSize = 1024;
constexpr u32 kSubsystemIds = 0x818, kSerial = 0x81C, kSerialSize = 32, kBootVersion = 0x83C,
              kPxeEnables = 0x840;
constexpr u32 kVnicWords = 0x854, kVnicWordsSize = 8;
constexpr u32 kSize = 2196;
}  // namespace board_block

CV_STATUS cv_r7_get_serial_id(Interface ifname, std::string& serial);
CV_STATUS cv_r7_adapter_model(Interface ifname, std::string& model);
CV_STATUS cv_r7_get_fw_flash_version(Interface ifname, std::string& text);
CV_STATUS cv_r7_get_bios_version(Interface ifname, std::string& text);
CV_STATUS cv_r7_cr_test(Interface ifname, u32& result);

// From the chip's registers, past the driver's own knowledge.
CV_STATUS cv_r7_get_active_fw_version(Interface ifname, std::string& text);
CV_STATUS cv_r7_get_chip_model(Interface ifname, u32& device_id);
CV_STATUS cv_r7_get_chip_revision_bin(Interface ifname, u32& revision);
CV_STATUS cv_r7_get_ssys_id(Interface ifname, u32& ids);

}  // namespace nic
