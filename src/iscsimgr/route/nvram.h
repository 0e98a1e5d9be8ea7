// The NVRAM of first-generation adapters: 2048 bytes for the whole card.
#pragma once
#include "iscsimgr/route/mailbox.h"

namespace iscsi {

// `data` is written only when all went well. The low-level library's status counts as that of the fetch.
MailboxReply read_nvram(const Slot& port, u32 offset, base::MutableBytes data);
// Through the driver only; the firmware renews the checksum.
MailboxReply write_nvram(const Slot& port, u32 offset, base::Bytes data);

// With the usual statuses and lines.
Status cvutil_GetHBA_NVRAM(const Slot& port, base::MutableBytes data, u32 offset);

// What a converged function tells of its board and of itself; all zero after a failure.
Status cvutil_GetR7Params1(const Slot& port, BoardRecord& board);

// Where things lie.
struct NvramPlaces {
    u32 window_size, boot_settings, vpd;
    u32 first_mac;  // of the card's first iSCSI function
    u32 size;       // as far as the driver gives it
};
constexpr NvramPlaces nvram_places(u32 model) {
    return model == ISCSI_MODEL_7610 ? NvramPlaces{104, 128, 378, 26, 512}
                                     : NvramPlaces{150, 944, 512, 1006, 2048};
}
constexpr u32 kNvramChipType = 0, kNvramBoardText = 8;
constexpr u32 kNvramPortDistance = 1024;  // from an item of the first port to the second port's

// Whether this is the card's first port, by its address.
Status is_first_port(const Slot& port, bool& first);

// The numbers of a converged function and its port. Without the board record the slot keeps what it knows, if
// need be that they are unknown: a guess would send settings to the other port.
Status learn_place_on_board(Slot& port);

// For who needs port.physicalPortNum: on a converged adapter, or through the low-level library, which takes
// no offsets relative to the function.
void learn_port_number(Slot& port);

}  // namespace iscsi
