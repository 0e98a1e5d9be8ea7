// The registers of a network chip, with the ROM controller and the serial flash behind it. They live as long
// as the process, or until a reset; the flash is the card's file.
//
// Keys of the card: `romlock` and `pcielock` are "left" for a semaphore that somebody took and forgot, "held"
// for one whose holder takes it again at once (`romowner`: its id); `romstatus` is the flash's status
// register at the start, `romwp` ties its write-protect pin; `lanes` is the width of the link.
#pragma once
#include "sim/machine/nic/interface.h"

namespace sim {

class NicChip {
  public:
    explicit NicChip(const Interface& interface);
    void follow(const Interface& interface);  // takes over what the description says now

    u32 read(u32 address);
    void write(u32 address, u32 value);
    Place take_written();  // the part of the flash that has changed since the last time

  private:
    struct Semaphore {
        std::string told;
        bool taken = false;
        void follow(std::string_view key);
        u32 take() { return !std::exchange(taken, true); }
        u32 give_back();
    };
    void run(u32 opcode);
    bool may_change(bool is_protected);
    void change(u32 address, u32 size, std::optional<u32> word);
    u32 word_at(u32 address) const;

    std::mutex guard_;
    Chip file_;                 // a mapping of its own: the machine's go whenever the description changes
    base::MutableBytes flash_;  // empty where only the driver reaches it
    std::map<u32, u32> plain_;
    Semaphore rom_, pcie_;
    u32 address_ = 0, address_bytes_ = 0, data_in_ = 0, data_out_ = 0;
    u32 flash_status_;
    bool pin_protects_ = false;
    u32 written_from_ = ~0u, written_to_ = 0;
};

}  // namespace sim
