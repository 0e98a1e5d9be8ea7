// The registers of a network chip, with the ROM controller and the serial flash behind it. All processes that
// use the machine share them, and they live as long as one does, or until a reset; the flash is the card's
// file.
//
// Keys of the card: `romlock` and `pcielock` are "left" for a semaphore that somebody took and forgot, "held"
// for one whose holder takes it again at once (`romowner`: its id); `romstatus` is the flash's status
// register at the start (0xFF: busy for good), `romwp` ties its write-protect pin; `lanes` is the width of
// the link.
#pragma once
#include <array>

#include "sim/machine/nic/interface.h"

namespace sim {

struct NicRegisters {
    struct Semaphore {
        enum Told : u32 { kNothing, kLeft, kHeld } told;
        u32 taken;
        void follow(std::string_view key);
        u32 take() { return !std::exchange(taken, 1); }
        u32 give_back();
    };
    struct Plain {
        u32 address, value;
    };

    Turn turn;
    std::atomic<u32> running;  // not before the first request, nor after a reset
    struct {
        Semaphore rom, pcie;
        u32 address, address_bytes, data_in, data_out;
        u32 flash_status, pin_protects;
        Place written;
        std::array<Plain, 256> plain;  // by their addresses, with gaps
    } now;
};
void stop_registers(Session& session, const std::string& card);  // the next request starts them anew

class NicChip {
  public:
    explicit NicChip(const Interface& interface);
    void follow(const Interface& interface);  // takes over what the description says now
    bool runs() const { return registers_->running; }

    u32 read(u32 address);
    void write(u32 address, u32 value);
    Place take_written();  // the part of the flash that has changed since the last time

  private:
    void start(const Interface& interface);
    void run(u32 opcode);
    bool may_change(bool is_protected);
    void change(u32 address, u32 size, std::optional<u32> word);
    u32 word_at(u32 address) const;
    NicRegisters::Plain& row_of(u32 address) const;
    void set(u32 address, u32 value) { row_of(address) = {address, value}; }

    const std::shared_ptr<NicRegisters> registers_;
    decltype(NicRegisters::now)& now_ = registers_->now;
    Chip file_;                 // a mapping of its own: the machine's go whenever the description changes
    base::MutableBytes flash_;  // empty where only the driver reaches it
};

}  // namespace sim
