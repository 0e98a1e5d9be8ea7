#include "nicmgr/chip/serial_flash.h"

#include <set>

#include "base/forks.h"
#include "base/host.h"
#include "base/text.h"
#include "nicmgr/driver/queries.h"

namespace nic {

namespace {
// All waits for the controller are counted in requests; nothing sleeps.
constexpr u32 kLockPolls = 200'001, kControllerPolls = 2'000'000;
constexpr u32 kAddressBytes = 3, kWord = 4, kAnyBit = 0xFFFFFFFF;
constexpr u32 kEngines = 4, kEngineDistance = 0x100000;

// The boards whose flash stayed busy for a whole wait. From then on one look must do: each call, through each
// function, would keep everybody from all adapters for as long again.
struct {
    base::Guard<> guard;
    std::set<std::string> boards;
} stuck;

std::string board_of(Interface ifname) {
    const auto info = driver_info(Device::node(ifname));
    const auto at = info ? parse_pci_address(base::field_text(info->bus_info)) : std::nullopt;
    return at ? at->domain + ":" + at->bus + ":" + at->device : std::string(ifname);
}
}  // namespace

SerialFlash::SerialFlash(Interface ifname) : registers(ifname), board_(board_of(ifname)) {}

bool SerialFlash::get(u32 address, u32& value) {
    const auto read = registers.tkm_crb_read_val(address);
    if (read) value = *read;
    return read.has_value();
}

SerialFlash::Poll SerialFlash::poll(u32 address, u32 bits, u32 reads) {
    for (u32 value = 0; reads > 0; --reads) {
        if (!get(address, value)) return Poll::Failed;
        if (value & bits) return Poll::Seen;
    }
    return Poll::TimedOut;
}

bool SerialFlash::rom_lock() {
    Poll grant = poll(kRomLock, kAnyBit, kLockPolls);
    if (grant == Poll::TimedOut) {
        give_back(kRomUnlock);
        grant = poll(kRomLock, kAnyBit, kLockPolls);
    }
    if (grant != Poll::Seen) return false;
    if (set(kRomLockOwner, RomLockOwnerId) && has_settled()) return true;
    give_back(kRomUnlock);
    return false;
}

bool SerialFlash::has_settled() {
    std::unique_lock guard(stuck.guard);
    const bool was_stuck = stuck.boards.contains(board_);
    guard.unlock();
    const Poll idle = wait_until_idle(was_stuck ? 1 : kControllerPolls);
    guard.lock();
    if (idle == Poll::TimedOut) stuck.boards.insert(board_);
    if (idle == Poll::Seen) stuck.boards.erase(board_);
    return idle == Poll::Seen;
}

bool SerialFlash::is_held_by_another() {
    const Poll grant = poll(kRomLock, kAnyBit, kLockPolls);
    if (grant == Poll::Seen) give_back(kRomUnlock);
    return grant == Poll::TimedOut && registers.tkm_crb_read_val(kRomLockOwner) != RomLockOwnerId;
}

// A semaphore that stays taken stalls the driver: that is worth a second request, on a node opened anew.
void SerialFlash::give_back(u32 semaphore) {
    if (!registers.tkm_crb_read_val(semaphore)) registers.tkm_crb_read_val(semaphore);
}

// A fast instruction is over before the first look, so never seeing it busy is no failure.
bool SerialFlash::wait_rom_busy() { return poll(kRomStatus, kRomBusy, kControllerPolls + 1) != Poll::Failed; }
bool SerialFlash::wait_rom_done() { return poll(kRomStatus, kRomDone, kControllerPolls) == Poll::Seen; }
bool SerialFlash::run(FlashOpcode opcode) {
    return set(kRomOpcode, opcode) && wait_rom_busy() && wait_rom_done();
}

bool SerialFlash::do_rom_rdsr(u32& status) { return run(kReadFlashStatus) && get(kRomReadData, status); }

SerialFlash::Poll SerialFlash::wait_until_idle(u32 looks) {
    if (!set(kRomAddressBytes, 0)) return Poll::Failed;
    for (u32 status = 0; looks > 0; --looks) {
        if (!do_rom_rdsr(status)) return Poll::Failed;
        if (!(status & kWriteInProgress)) return Poll::Seen;
    }
    return Poll::TimedOut;
}
bool SerialFlash::rom_wip_poll() { return wait_until_idle(kControllerPolls) == Poll::Seen; }

bool SerialFlash::rom_wren() {
    u32 status = 0;
    return wait_rom_busy() && set(kRomAddressBytes, 0) && run(kEnableWrite) && do_rom_rdsr(status) &&
           (status & kWriteEnabled);
}

bool SerialFlash::rom_wrdi() { return set(kRomOpcode, kDisableWrite) && wait_rom_done(); }

bool SerialFlash::rom_wrsr(u32 status) {
    return rom_wren() && set(kRomWriteData, status) && set(kRomOpcode, kWriteFlashStatus) &&
           wait_rom_done() && rom_wip_poll();
}

bool SerialFlash::do_rom_fast_read(u32 address, u32& word) {
    return set(kRomAddress, address) && set(kRomAddressBytes, kAddressBytes) && set(kRomDummyBytes, 0) &&
           run(kReadWord) && set(kRomAddressBytes, 0) && set(kRomDummyBytes, 0) && get(kRomReadData, word);
}

bool SerialFlash::do_rom_direct_read(u32 address, u32& word) {
    return set(kRomWindowBase, address & ~(kFlashSector - 1)) &&
           get(kRomWindow + address % kFlashSector, word);
}

bool SerialFlash::do_rom_fast_write(u32 address, u32 word) {
    return rom_wren() && set(kRomWriteData, word) && set(kRomAddress, address) &&
           set(kRomAddressBytes, kAddressBytes) && run(kProgramWord) && rom_wip_poll();
}

bool SerialFlash::do_rom_se(u32 address) {
    return rom_wren() && set(kRomAddress, address) && set(kRomAddressBytes, kAddressBytes) &&
           set(kRomOpcode, kEraseSector) && wait_rom_done() && rom_wip_poll();
}

bool SerialFlash::do_rom_be() {
    return rom_wren() && set(kRomAddress, 0) && set(kRomOpcode, kEraseAll) && wait_rom_done() &&
           rom_wip_poll();
}

bool SerialFlash::rom_se(u32 address) {
    const Lock lock(*this);
    return lock && do_rom_se(address);
}

CV_STATUS SerialFlash::read_flash_to_mem(u32 address, base::MutableBytes data) {
    return for_each_word(data.size(), [&](u32 at) -> CV_STATUS {
        const std::size_t length = std::min<std::size_t>(kWord, data.size() - at);
        u32 word = 0;
        if (!do_rom_fast_read(address + at, word))
            return length == kWord ? CV_WORD_READ_FAILED : CV_LAST_WORD_READ_FAILED;
        std::memcpy(&data[at], &word, length);
        return CV_OK;
    });
}

CV_STATUS SerialFlash::cv_r7_get_tkm_flash_block(u32 address, base::MutableBytes data) {
    const CV_STATUS status = read_flash_to_mem(address, data);
    return status == CV_OK ? CV_OK : status == CV_ROM_LOCK_FAILED ? CV_R7_LOCK_FAILED : CV_R7_READ_FAILED;
}

CV_STATUS SerialFlash::write_flash_from_mem(u32 address, base::Bytes data) {
    return for_each_word(data.size(), [&](u32 at) -> CV_STATUS {
        u32 word = kErasedWord;
        std::memcpy(&word, &data[at], std::min<std::size_t>(kWord, data.size() - at));
        return word == kErasedWord || do_rom_fast_write(address + at, word) ? CV_OK : CV_WORD_WRITE_FAILED;
    });
}

CV_STATUS SerialFlash::check_flash_lock() {
    const Lock lock(*this);
    if (!lock) return CV_ROM_LOCK_FAILED;
    u32 status = 0;
    if (!do_rom_rdsr(status)) return CV_FLASH_READ_FAILED;
    if (!(status & kStatusProtect)) return CV_OK;
    rom_wrsr(status & ~kStatusProtect);  // the status read again tells whether these two worked
    rom_wrdi();
    if (!do_rom_rdsr(status)) return CV_FLASH_READ_FAILED;
    return status & kStatusProtect ? CV_FLASH_PROTECTED : CV_OK;
}

// A protected flash takes write enable and then ignores erase and program without a sign: only its status
// register tells.
bool SerialFlash::flash_unlock() {
    const Lock lock(*this);
    u32 status = 0;
    return lock && rom_wrsr(0) && rom_wren() && do_rom_rdsr(status) && !(status & kBlockProtect);
}

bool SerialFlash::flash_lock() {
    const Lock lock(*this);
    u32 status = 0;
    if (!lock || !do_rom_rdsr(status)) return false;
    const bool written = rom_wrsr(status | kBlockProtect);
    return rom_wrdi() && written;
}

bool SerialFlash::cv_pcie_sem_lock() {
    for (u32 sleeps = 0; sleeps < 10'000; ++sleeps) {
        if (Poll grant = poll(kPcieLock, kAnyBit, 1); grant != Poll::TimedOut) return grant == Poll::Seen;
        base::host::wait(std::chrono::milliseconds(1));
    }
    return false;
}

void SerialFlash::cv_pcie_sem_unlock() { give_back(kPcieUnlock); }

bool SerialFlash::halt_pegs() {
    for (u32 engine = 0; engine < kEngines; ++engine)
        if (!set(kEngineHalt + engine * kEngineDistance, 1)) return false;
    return true;
}

bool SerialFlash::resume_pegs() {
    for (u32 engine = 0, value = 0; engine < kEngines; ++engine) {
        const u32 control = kEngineControl + engine * kEngineDistance;
        if (!get(control, value) || !set(control, value)) return false;
    }
    return true;
}

}  // namespace nic
