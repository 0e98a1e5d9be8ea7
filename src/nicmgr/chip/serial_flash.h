// The serial flash of R7 and R7V chips, driven word by word through the chip's ROM controller. The driver and
// the chip's own processors use the same controller: whoever works with it holds the ROM semaphore.
#pragma once
#include "base/bytes.h"
#include "nicmgr/driver/registers.h"

namespace nic {

constexpr u32 RomLockOwnerId = 0x434F5256;  // tells the others who holds the semaphore
constexpr u32 kErasedWord = 0xFFFFFFFF;
constexpr u64 kAddressableFlash = 1 << 24;  // an instruction has three address bytes

class SerialFlash {
  public:
    explicit SerialFlash(Interface ifname);

    // The ROM semaphore around a scope. Whoever works gives it back long before the wait of the others ends;
    // a holder that died never does, and is dismissed. What it had begun may still go on: a busy flash
    // ignores every instruction, so its end comes first. Once that was waited for in vain, it is only looked
    // for.
    class Lock {
      public:
        explicit Lock(SerialFlash& flash) : flash_(flash), held_(flash.rom_lock()) {}
        ~Lock() {
            if (held_) flash_.give_back(kRomUnlock);
        }
        explicit operator bool() const { return held_; }

      private:
        SerialFlash& flash_;
        const bool held_;
    };

    // Single instructions, for whoever holds the lock. False: a request failed, the controller did not
    // finish, or the flash took no write enable. Nothing is sent after a failed request, so an instruction
    // never runs with the address or data of an earlier one.
    bool do_rom_fast_read(u32 address, u32& word);
    bool do_rom_direct_read(u32 address, u32& word);
    bool do_rom_fast_write(u32 address, u32 word);
    bool do_rom_se(u32 address);  // erases a sector
    bool do_rom_be();             // erases all

    // Whether somebody else than this library keeps the semaphore for all of the wait.
    bool is_held_by_another();

    // These take the lock.
    bool rom_se(u32 address);
    CV_STATUS read_flash_to_mem(u32 address, base::MutableBytes data);
    CV_STATUS cv_r7_get_tkm_flash_block(u32 address, base::MutableBytes data);
    CV_STATUS write_flash_from_mem(u32 address, base::Bytes data);  // into erased flash

    // `work` gets the offset of each word of a block, under the lock, which is given back every 4 KB.
    template <typename Work>
    CV_STATUS for_each_word(std::size_t size, Work work) {
        for (std::size_t at = 0; at < size;) {
            const Lock lock(*this);
            if (!lock) return CV_ROM_LOCK_FAILED;
            for (const std::size_t end = std::min(size, at + kHeldFor); at < end; at += sizeof(u32))
                if (CV_STATUS status = work(static_cast<u32>(at))) return status;
        }
        return CV_OK;
    }

    // Write protection.
    CV_STATUS check_flash_lock();  // makes the status register writable
    bool flash_unlock();
    bool flash_lock();

    bool cv_pcie_sem_lock();
    void cv_pcie_sem_unlock();
    bool halt_pegs();  // the chip's protocol engines
    bool resume_pegs();

    Registers registers;

  private:
    static constexpr std::size_t kHeldFor = 4096;
    enum class Poll { Seen, TimedOut, Failed };
    Poll poll(u32 address, u32 bits, u32 reads);
    bool set(u32 address, u32 value) { return registers.tkm_crb_writelit(address, value) == CV_OK; }
    bool get(u32 address, u32& value);

    bool rom_lock();
    bool has_settled();
    void give_back(u32 semaphore);
    bool wait_rom_busy();
    bool wait_rom_done();
    bool run(FlashOpcode opcode);
    bool do_rom_rdsr(u32& status);
    Poll wait_until_idle(u32 looks);
    bool rom_wip_poll();
    bool rom_wren();
    bool rom_wrdi();
    bool rom_wrsr(u32 status);

    const std::string board_;  // its place: a board's functions share the flash
};

}  // namespace nic
