/*
 * Keeps the state of a network chip in a file that each process maps, so that a value written by
 * one is read by another. A call to follow starts the chip if it is stopped and brings in what the
 * description says, and has to come before read and write, which then act under the turn kept in
 * the same mapping. The flash is worked in steps: writes leave address and data, the opcode acts
 * on them, and a read fetches the result. Changes go straight to the mapped flash file, and their
 * extent is gathered until take_written hands it over.
 */
#include "sim/machine/nic/chip.h"

#include <fcntl.h>
#include <sys/mman.h>
#include <unistd.h>

#include "base/flash_regions.h"
#include "base/text.h"
#include "sim/machine/host/clock.h"

namespace sim {

namespace {
constexpr u32 kOrvellCamRam = 0x0D007030, kCoreMegahertz = 500;
constexpr u32 kDeadFlash = 0xFF;  // it drives no line, and so is busy for good
// Any of kProtectBits stops programming and erasing; kKeptBits are all that a write of the status
// register takes from its data.
constexpr u32 kProtectBits = 0x1C, kKeptBits = kProtectBits | kStatusProtect;

Chip& chip_behind(const Interface& interface) { return chip_of(interface.session, interface.nic).chip; }

// The functions' addresses back to back, each with its last byte first.
std::vector<u8> cam_ram(const Interface& interface, u32 entries) {
    // Entries without a function stay zero. The address 00:11:22:33:44:55 is laid down as 55 44 33
    // 22 11 00, so its first register reads 0x22334455.
    std::vector<u8> memory(entries * sizeof(base::Mac));
    for (const CardFunction& function : functions_of_card(interface))
        if (function.function < entries)
            std::ranges::reverse_copy(function.mac.bytes, &memory[function.function * sizeof(base::Mac)]);
    return memory;
}

std::string registers_file(Session& session, const std::string& card) {
    return session->place("state/registers/" + card);
}

// Within a session, so that only one process makes them.
std::shared_ptr<NicRegisters> open_registers(const std::string& path) {
    const int file = ::open(path.c_str(), O_RDWR | O_CREAT | O_CLOEXEC, 0644);
    // An empty file is a new one, which can only be told before ftruncate gives it its size.
    const bool is_new = ::lseek(file, 0, SEEK_END) == 0;
    void* shared = MAP_FAILED;
    // The file grows by zero bytes, which mean a stopped chip, free semaphores and unused rows. If
    // open has failed, this fails too and the mapping stays MAP_FAILED.
    if (::ftruncate(file, sizeof(NicRegisters)) == 0)
        shared = ::mmap(nullptr, sizeof(NicRegisters), PROT_READ | PROT_WRITE, MAP_SHARED, file, 0);
    ::close(file);
    if (shared == MAP_FAILED) give_up("cannot map " + path);
    auto* const registers = static_cast<NicRegisters*>(shared);
    // Only once for a file: another process may already hold the turn of an older one.
    if (is_new) registers->turn.make();
    return {registers, [](NicRegisters* mapped) { ::munmap(mapped, sizeof *mapped); }};
}
}  // namespace

void stop_registers(Session& session, const std::string& card) {
    const std::string path = registers_file(session, card);
    // Without a file there is nothing to stop, and opening would create one. Only the flag falls
    // here; the old values go when the next follow calls start.
    if (::access(path.c_str(), F_OK) == 0) open_registers(path)->running = false;
}

void NicRegisters::Semaphore::follow(std::string_view key) {
    const Told tells = key.empty() ? kNothing : key == "held" ? kHeld : kLeft;
    // Only a change of the key touches the semaphore. With "left" it is taken at first, but once
    // given back it stays free, though follow comes by again with the same key.
    if (tells != told) taken = tells != kNothing;
    told = tells;
}

u32 NicRegisters::Semaphore::give_back() {
    // With "held" it is taken again at once, so that take never succeeds.
    taken = told == kHeld;
    return 0;
}

NicChip::NicChip(const Interface& interface)
    : registers_(open_registers(registers_file(interface.session, interface.card.name()))),
      file_(chip_behind(interface).file(), chip_behind(interface).facts) {
    // The last region's size is taken as that of the whole flash.
    if (interface.family() != kOrvell) flash_ = file_.bytes().first(regions_of(file_.facts).back().size);
}

void NicChip::start(const Interface& interface) {
    // This also frees the rows of all plain registers and drops a changed range that nobody has
    // fetched. It has to come before the first set.
    now_ = {};
    now_.flash_status = static_cast<u32>(interface.card.number("romstatus"));
    registers_->running = true;
    if (interface.family() != kR7v) return;
    // What the firmware read from the flash when it started.
    auto setting = [&](u32 region, u32 offset) {
        return base::load_le32(flash_, region_of(file_.facts, region)->offset + offset);
    };
    // An erased word counts as 0x80000000. The register gets the sum of both halves in its upper
    // half: 0x00010002 becomes 0x00030000.
    const u32 stored = setting(kRegionUserInfo, 2196), parity = stored == 0xFFFFFFFF ? 0x80000000 : stored;
    set(kBoardType, setting(kRegionBoardConfig, offsetof(cv_board_info_t, board_type)));
    set(kParityControl, (parity & 0xFFFF0000) + (parity << 16));
}

// The register's row, or the free one that it would take.
NicRegisters::Plain& NicChip::row_of(u32 address) const {
    // The search begins at address / 4 modulo 256 and goes on to the next row, around the end if
    // need be: 0x400 and 0x800 both begin at row 0, so the later one lands in row 1. Address 0
    // marks a free row. Single rows are never freed, so the first free one ends the search.
    auto& rows = now_.plain;
    for (u32 first = address / 4, row = first; row - first < rows.size(); ++row)
        if (auto& found = rows[row % rows.size()]; found.address == address || found.address == 0)
            return found;
    give_up("a network chip has no room for one more register");
}

void NicChip::follow(const Interface& interface) {
    const std::scoped_lock guard(registers_->turn);
    // Asked under the turn, so that two processes do not both start the chip.
    if (!runs()) start(interface);
    const bool orvell = interface.family() == kOrvell;
    const std::vector<u8> macs = cam_ram(interface, orvell ? 16 : 8);
    for (u32 at = 0; at < macs.size(); at += 4)
        set((orvell ? kOrvellCamRam : kCamRam) + at, base::load_le32(macs, at));
    if (orvell) return;

    const Record& card = interface.card;
    now_.rom.follow(card.text("romlock"));
    now_.pcie.follow(card.text("pcielock"));
    // Without the key, an owner that a request has written stays.
    if (card.has("romowner")) set(kRomLockOwner, static_cast<u32>(card.number("romowner")));
    now_.pin_protects = card.number("romwp") != 0;
    set(kPcieIds, interface.pci_config(kPciIds));
    set(kPcieRevision, interface.pci_config(kPciRevision));
    set(card.number("revision") <= 0x40 ? kOldPcieLinkStatus : kPcieLinkStatus,
        static_cast<u32>(card.number("lanes") << 20));
    if (interface.family() != kR7) return;

    set(kSubsystemIds, interface.pci_config(kPciSubsystemIds));
    // For 00:11:22:33:44:55 the high register gets 0x0011 and the low one 0x22334455.
    const base::Mac first = functions_of_card(interface).front().mac;  // stands in for a serial number
    set(kSerialHigh, base::load_be16(first.bytes, 0));
    set(kSerialLow, base::load_be32(first.bytes, 2));
    // The parts go to registers four bytes apart, and one that is no number counts as 0.
    u32 address = kFirmwareMajor;
    for (const std::string& part : base::split(interface.running_firmware(), '.'))
        set(std::exchange(address, address + 4), static_cast<u32>(base::parse_number(part).value_or(0)));
}

u32 NicChip::read(u32 address) {
    if (address == kRomStatus) return kRomBusy | kRomDone;  // the controller is faster than any request
    // Microseconds times megahertz are ticks: 3 us make 1500. Only the low 32 bits remain, so the
    // count wraps about every 8.6 seconds.
    if (address == kCoreClock) return static_cast<u32>(now_us(true) * kCoreMegahertz);
    const std::scoped_lock guard(registers_->turn);
    switch (address) {
        case kRomReadData:
            return now_.data_out;
        case kRomLock:
            // Reading is what takes the semaphore: 1 says that the caller has it now, 0 that it
            // was taken before.
            return now_.rom.take();
        case kRomUnlock:
            return now_.rom.give_back();
        case kPcieLock:
            return now_.pcie.take();
        case kPcieUnlock:
            return now_.pcie.give_back();
    }
    // The subtraction is unsigned, so an address below the window becomes huge and fails the test
    // too. With a base of 0x30000, offset 0x10 in the window reads flash address 0x30010.
    if (address - kRomWindow < kFlashSector && !flash_.empty())
        return word_at(row_of(kRomWindowBase).value + address - kRomWindow);
    // A register never set finds a free row and reads as 0, without using the row up.
    return row_of(address).value;
}

void NicChip::write(u32 address, u32 value) {
    const std::scoped_lock guard(registers_->turn);
    switch (address) {
        case kRomOpcode:
            // Runs at once on the address and data written before, which stay in place for the
            // next opcode.
            return run(value);
        case kRomAddress:
            now_.address = value;
            return;
        case kRomAddressBytes:
            now_.address_bytes = value;
            return;
        case kRomWriteData:
            now_.data_in = value;
            return;
        case kRomDummyBytes:
            return;
        default:
            set(address, value);
    }
}

Place NicChip::take_written() {
    const std::scoped_lock guard(registers_->turn);
    return std::exchange(now_.written, {});
}

// The flash never complains: what it does not accept, it ignores.
void NicChip::run(u32 opcode) {
    if (opcode == kReadFlashStatus) {
        now_.data_out = now_.flash_status;
        // Whoever has looked once has waited long enough.
        if (now_.flash_status != kDeadFlash) now_.flash_status &= ~kWriteInProgress;
        return;
    }
    // After an erase or a status write, all other opcodes are lost until the status has been read
    // once.
    if (now_.flash_status & kWriteInProgress) return;
    const bool addressed = now_.address_bytes == 3, is_protected = now_.flash_status & kProtectBits;
    switch (opcode) {
        case kReadWord:
            now_.data_out = addressed ? word_at(now_.address) : 0;
            break;
        case kEnableWrite:
            now_.flash_status |= kWriteEnabled;
            break;
        case kDisableWrite:
            now_.flash_status &= ~kWriteEnabled;
            break;
        case kWriteFlashStatus:
            // The pin and the status bit refuse the write only together.
            if (may_change(now_.pin_protects && (now_.flash_status & kStatusProtect)))
                now_.flash_status = (now_.data_in & kKeptBits) | kWriteInProgress;
            break;
        case kProgramWord:
            // The address is checked first, so that a command without one does not use up the
            // permission to write.
            if (addressed && may_change(is_protected)) change(now_.address, 4, now_.data_in);
            break;
        case kEraseSector:
            if (addressed && may_change(is_protected))
                change(now_.address & ~(kFlashSector - 1), kFlashSector, {});
            break;
        case kEraseAll:
            if (may_change(is_protected)) change(0, static_cast<u32>(flash_.size()), {});
            break;
    }
}

bool NicChip::may_change(bool is_protected) {
    const bool enabled = now_.flash_status & kWriteEnabled;
    // One permission serves one attempt, even a refused one.
    now_.flash_status &= ~kWriteEnabled;
    return enabled && !is_protected;
}

// Programs a word, whose bits only fall, or erases.
void NicChip::change(u32 address, u32 size, std::optional<u32> word) {
    // An address past the end wraps around, and one within a word falls back to its start.
    address = static_cast<u32>(address % flash_.size()) & ~3u;
    if (word) {
        // Programming 0x12345678 over 0xFFFF00FF leaves 0x12340078; only an erase raises bits
        // again.
        base::store_le32(flash_, address, word_at(address) & *word);
    } else {
        std::ranges::fill(flash_.subspan(address, size), 0xFF);
        now_.flash_status |= kWriteInProgress;
    }
    // The range grows to span old and new: words at 0x100 and 0x200 give 0x104 bytes from 0x100,
    // the untouched ones between included. Size 0 means that nothing is gathered yet.
    const Place before = now_.written.size ? now_.written : Place{address, size};
    const u64 from = std::min<u64>(before.offset, address);
    now_.written = {from,
                    static_cast<u32>(std::max<u64>(before.offset + before.size, address + size) - from)};
}

u32 NicChip::word_at(u32 address) const {
    u32 word = 0;
    // The byte at the lowest address becomes the lowest of the word. The mask wraps at the end of
    // the flash and relies on a size that is a power of two.
    for (u32 i = 0; i < 4; ++i) word |= u32{flash_[(address + i) & (flash_.size() - 1)]} << 8 * i;
    return word;
}

}  // namespace sim
