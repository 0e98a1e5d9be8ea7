// The MAC addresses that the board configuration of a converged adapter gives to its functions.
#pragma once
#include "base/bytes.h"
#include "core/board/device.h"

struct BoardConfigLayout {
    u32 size;       // of the image
    u32 mac_table;  // 16 entries of 8 bytes: an address backwards, and two more
    base::Mac address(base::Bytes image, u32 entry) const;
    base::Mac enode_address(base::Bytes image, const SDMDevice& port) const;  // the log gets all of its side
};
constexpr BoardConfigLayout kR7VBoardConfig{4096, 2048}, kOrvellBoardConfig{20480, 1024};  // Breska's, too

// The port's address on the converged network. An empty region leaves `mac` alone, with status 0. Nothing for
// a port of another family.
int read_enode_address(const SDMDevice& port, base::Mac& mac);

// The same for a port of one family. They tell the user of a failure.
int GetR7VENodeMacAddrFromBrdCfg(const SDMDevice& port, base::Mac& mac);
int GetOrvellENodeMacAddrFromBrdCfg(const SDMDevice& port, base::Mac& mac);
