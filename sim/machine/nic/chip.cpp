#include "sim/machine/nic/chip.h"

#include "base/flash_regions.h"
#include "base/text.h"
#include "sim/machine/host/clock.h"

namespace sim {

namespace {
constexpr u32 kOrvellCamRam = 0x0D007030, kCoreMegahertz = 500;
constexpr u32 kProtectBits = 0x1C, kKeptBits = kProtectBits | kStatusProtect;

Chip& chip_behind(const Interface& interface) { return chip_of(interface.session, interface.nic).chip; }

// The functions' addresses back to back, each with its last byte first.
std::vector<u8> cam_ram(const Interface& interface, u32 entries) {
    std::vector<u8> memory(entries * sizeof(base::Mac));
    for (const CardFunction& function : functions_of_card(interface))
        if (function.function < entries)
            std::ranges::reverse_copy(function.mac.bytes, &memory[function.function * sizeof(base::Mac)]);
    return memory;
}
}  // namespace

void NicChip::Semaphore::follow(std::string_view key) {
    if (key != told) taken = !key.empty();
    told = key;
}

u32 NicChip::Semaphore::give_back() {
    taken = told == "held";
    return 0;
}

NicChip::NicChip(const Interface& interface)
    : file_(chip_behind(interface).file(), chip_behind(interface).facts),
      flash_status_(static_cast<u32>(interface.card.number("romstatus"))) {
    if (interface.family() == kOrvell) return;
    flash_ = file_.bytes().first(regions_of(file_.facts).back().size);
    if (interface.family() != kR7v) return;
    // What the firmware read from the flash when it started.
    auto setting = [&](u32 region, u32 offset) {
        return base::load_le32(flash_, region_of(file_.facts, region)->offset + offset);
    };
    const u32 parity = setting(kRegionUserInfo, 2196);
    plain_[kBoardType] = setting(kRegionBoardConfig, offsetof(cv_board_info_t, board_type));
    plain_[kParityControl] = (parity & 0xFFFF0000) + (parity << 16);
}

void NicChip::follow(const Interface& interface) {
    const std::scoped_lock guard(guard_);
    const bool orvell = interface.family() == kOrvell;
    const std::vector<u8> macs = cam_ram(interface, orvell ? 16 : 8);
    for (u32 at = 0; at < macs.size(); at += 4)
        plain_[(orvell ? kOrvellCamRam : kCamRam) + at] = base::load_le32(macs, at);
    if (orvell) return;

    const Record& card = interface.card;
    rom_.follow(card.text("romlock"));
    pcie_.follow(card.text("pcielock"));
    if (card.has("romowner")) plain_[kRomLockOwner] = static_cast<u32>(card.number("romowner"));
    pin_protects_ = card.number("romwp") != 0;
    plain_[kPcieIds] = interface.pci_config(kPciIds);
    plain_[kPcieRevision] = interface.pci_config(kPciRevision);
    plain_[card.number("revision") <= 0x40 ? kOldPcieLinkStatus : kPcieLinkStatus] =
        static_cast<u32>(card.number("lanes") << 20);
    if (interface.family() != kR7) return;

    plain_[kSubsystemIds] = interface.pci_config(kPciSubsystemIds);
    const base::Mac first = functions_of_card(interface).front().mac;  // stands in for a serial number
    plain_[kSerialHigh] = base::load_be16(first.bytes, 0);
    plain_[kSerialLow] = base::load_be32(first.bytes, 2);
    u32 address = kFirmwareMajor;
    for (const std::string& part : base::split(interface.running_firmware(), '.'))
        plain_[std::exchange(address, address + 4)] = static_cast<u32>(base::parse_number(part).value_or(0));
}

u32 NicChip::read(u32 address) {
    if (address == kRomStatus) return kRomBusy | kRomDone;  // the controller is faster than any request
    if (address == kCoreClock) return static_cast<u32>(now_us(true) * kCoreMegahertz);
    const std::scoped_lock guard(guard_);
    switch (address) {
        case kRomReadData:
            return data_out_;
        case kRomLock:
            return rom_.take();
        case kRomUnlock:
            return rom_.give_back();
        case kPcieLock:
            return pcie_.take();
        case kPcieUnlock:
            return pcie_.give_back();
    }
    if (address - kRomWindow < kFlashSector && !flash_.empty())
        return word_at(plain_[kRomWindowBase] + address - kRomWindow);
    const auto found = plain_.find(address);
    return found == plain_.end() ? 0 : found->second;
}

void NicChip::write(u32 address, u32 value) {
    const std::scoped_lock guard(guard_);
    switch (address) {
        case kRomOpcode:
            return run(value);
        case kRomAddress:
            address_ = value;
            return;
        case kRomAddressBytes:
            address_bytes_ = value;
            return;
        case kRomWriteData:
            data_in_ = value;
            return;
        case kRomDummyBytes:
            return;
        default:
            plain_[address] = value;
    }
}

Place NicChip::take_written() {
    const std::scoped_lock guard(guard_);
    const u32 from = std::exchange(written_from_, ~0u), to = std::exchange(written_to_, 0);
    return from < to ? Place{from, to - from} : Place();
}

// The flash never complains: what it does not accept, it ignores.
void NicChip::run(u32 opcode) {
    if (opcode == kReadFlashStatus) {
        data_out_ = flash_status_;
        flash_status_ &= ~kWriteInProgress;  // whoever has looked once has waited long enough
        return;
    }
    if (flash_status_ & kWriteInProgress) return;
    const bool addressed = address_bytes_ == 3, is_protected = flash_status_ & kProtectBits;
    switch (opcode) {
        case kReadWord:
            data_out_ = addressed ? word_at(address_) : 0;
            break;
        case kEnableWrite:
            flash_status_ |= kWriteEnabled;
            break;
        case kDisableWrite:
            flash_status_ &= ~kWriteEnabled;
            break;
        case kWriteFlashStatus:
            if (may_change(pin_protects_ && (flash_status_ & kStatusProtect)))
                flash_status_ = (data_in_ & kKeptBits) | kWriteInProgress;
            break;
        case kProgramWord:
            if (addressed && may_change(is_protected)) change(address_, 4, data_in_);
            break;
        case kEraseSector:
            if (addressed && may_change(is_protected))
                change(address_ & ~(kFlashSector - 1), kFlashSector, {});
            break;
        case kEraseAll:
            if (may_change(is_protected)) change(0, static_cast<u32>(flash_.size()), {});
            break;
    }
}

bool NicChip::may_change(bool is_protected) {
    const bool enabled = flash_status_ & kWriteEnabled;
    flash_status_ &= ~kWriteEnabled;
    return enabled && !is_protected;
}

// Programs a word, whose bits only fall, or erases.
void NicChip::change(u32 address, u32 size, std::optional<u32> word) {
    address = static_cast<u32>(address % flash_.size()) & ~3u;
    if (word) {
        base::store_le32(flash_, address, word_at(address) & *word);
    } else {
        std::ranges::fill(flash_.subspan(address, size), 0xFF);
        flash_status_ |= kWriteInProgress;
    }
    written_from_ = std::min(written_from_, address);
    written_to_ = std::max(written_to_, address + size);
}

u32 NicChip::word_at(u32 address) const {
    u32 word = 0;
    for (u32 i = 0; i < 4; ++i) word |= u32{flash_[(address + i) & (flash_.size() - 1)]} << 8 * i;
    return word;
}

}  // namespace sim
