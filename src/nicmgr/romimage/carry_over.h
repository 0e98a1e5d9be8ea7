// What belongs to one R7 board, and goes from its flash into a new image.
#pragma once
#include "nicmgr/chip/serial_flash.h"

namespace nic {

constexpr u32 kBoardTypeWord = 0x4008;

// The setting of one OEM board, in its table of start-up register values. Best effort.
void preserve_ncsi_status(SerialFlash& flash, base::MutableBytes image);

// `block` is the board data block as the flash holds it.
void carry_identity(base::Bytes block, u32 board_type, base::MutableBytes image);
bool carry_own_area(SerialFlash& flash, base::MutableBytes image);
bool carry_vnic_area(SerialFlash& flash, base::Bytes block, base::MutableBytes image);

// Address, date of manufacture and checksum, from the identity in the image.
void complete_vpd(base::MutableBytes image);

}  // namespace nic
