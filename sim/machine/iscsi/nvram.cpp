/*
 * Answers the firmware commands that read and write a card's NVRAM. The image is one file per
 * card, so the ports of a card share it. Both commands load the whole image and pick the part that
 * the mailbox registers name; a write changes that copy and then stores the image whole.
 */
#include "sim/machine/iscsi/nvram.h"

#include "base/checksum.h"
#include "base/file.h"
#include "sim/machine/iscsi/identity.h"

namespace sim::iscsi {

namespace {
constexpr u32 kRefused = 6, kBoardRecord = 8, kChecksum = 2046;

std::string file_of(const Port& port) {
    return port.session->place("nvram/" + port.chip.card.name() + ".bin");
}

// The bytes that a command names.
std::optional<base::MutableBytes> named_part(const Port& port, const Command& command,
                                             base::MutableBytes image) {
    u64 offset = command.registers.mailboxIn[3];
    // The flag bit is taken off and 512 bytes are added per function: for function 1, the flag
    // with offset 8 becomes 520.
    if (offset & kNvramOfOwnFunction) offset += 512 * port.record.number("function") - kNvramOfOwnFunction;
    return base::part(port.is_7610() ? image.first(512) : image, offset, command.registers.mailboxIn[4]);
}
}  // namespace

std::vector<u8> card_nvram(const Port& port) {
    auto image = base::file::read(file_of(port));
    // Without a file the image is made from the chip's facts; reading does not store it.
    return image ? *image : new_card_nvram(port.chip.chip.facts);
}

void keep_card_nvram(const Port& port, base::Bytes image) { write_file(file_of(port), image); }

u32 read_nvram(Port& port, Command& command) {
    if (port.converged()) {
        if (command.registers.mailboxIn[3] != kBoardRecord) return kRefused;
        command.answer.resize(sizeof(BoardRecord));
        base::store_bytes(command.answer, 0, base::bytes_of_record(board_record(port)));
        return 0;
    }
    std::vector<u8> image = card_nvram(port);
    const auto part = named_part(port, command, image);
    if (!part) return kRefused;
    command.answer.assign(part->begin(), part->end());
    return 0;
}

u32 write_nvram(Port& port, Command& command) {
    if (port.converged()) return kRefused;
    std::vector<u8> image = card_nvram(port);
    const auto part = named_part(port, command, image);
    if (!part || part->size() > command.data.size()) return kRefused;
    const std::size_t arrived = port.session.let_through(part->size());
    base::store_bytes(*part, 0, command.data.first(arrived));
    // The new checksum makes the image's 16-bit words add up to zero: a sum of 0x1234 gives
    // 0xEDCC. A write that was cut short skips this step.
    if (arrived == part->size())
        base::store_le16(image, kChecksum, static_cast<u16>(-base::sum16(std::span(image).first(kChecksum))));
    keep_card_nvram(port, image);
    return 0;
}

}  // namespace sim::iscsi
