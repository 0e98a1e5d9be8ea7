/*
 * Plays a portal's side of SendTargets discovery. send_text_request checks the session's entry and
 * the PDU, builds one piece of the target list and leaves two things in the session's mailboxes:
 * the PDU under the port's name with " text" added, and the reply registers under the bare name.
 * read_text_response then hands the PDU on, so a send must come before it, and the next send
 * replaces what was left.
 */
#include "sim/machine/iscsi/portals.h"

#include "base/text.h"
#include "sim/machine/iscsi/entries.h"

namespace sim::iscsi {

namespace {
constexpr u32 kHeader = 48, kTaskTag = 16, kTransferTag = 20, kNoTag = 0xFFFFFFFF;

std::vector<u8>& response_of(const Port& port) {
    return port.session->mailboxes[port.record.name() + " text"];
}

// A new request asks the one question that a portal knows; a continuation has no data.
bool is_proper_request(base::Bytes pdu) {
    // The length word is 16 for the 15 characters of SendTargets=All and their closing zero byte.
    // It is compared whole, so a header with additional segments, whose length lies in its top
    // byte, is refused too.
    const bool first = base::load_be32(pdu, kTransferTag) == kNoTag;
    return pdu[0] == 0x44 && pdu[1] == 0x80 && base::load_be32(pdu, 4) == (first ? 16 : 0) &&
           (!first || base::text_at(pdu, kHeader, 16) == "SendTargets=All");
}

// The transfer tag numbers the piece that is wanted.
std::vector<u8> response_to(const Port& port, const Record& portal, base::Bytes request) {
    constexpr u8 kTextResponse = 0x24, kFinal = 0x80, kContinue = 0x40;
    const std::string text = targets_text(port, portal);
    const u32 tag = base::load_be32(request, kTransferTag);
    // The modulo brings any tag into range: with 3 pieces, tag 2 asks for the last and tag 3 for
    // the first again, which is how an "endless" portal goes round.
    const u64 pieces = std::max<u64>(portal.number("pieces"), 1), piece = tag == kNoTag ? 0 : tag % pieces;
    // Multiplying before dividing leaves no gap: 100 bytes in 3 pieces are cut at 33 and 66.
    const u64 begin = text.size() * piece / pieces, end = text.size() * (piece + 1) / pieces;
    const bool more = piece + 1 < pieces || portal.text("temper") == "endless";

    std::vector<u8> pdu(kHeader + end - begin);
    pdu[0] = kTextResponse;
    pdu[1] = !more ? kFinal : portal.text("temper") == "waiting" ? 0 : kContinue;
    base::store_be32(pdu, 4, static_cast<u32>(end - begin));
    base::store_be32(pdu, kTaskTag, base::load_be32(request, kTaskTag));
    base::store_be32(pdu, kTransferTag, more ? static_cast<u32>(piece + 1) : kNoTag);
    base::store_text(pdu, kHeader, text.substr(begin, end - begin));
    if (portal.text("temper") == "short") pdu.resize(kHeader / 2);
    // Only the PDU grows: 48 + 33 bytes become 84, while the length in the header stays 33.
    if (portal.text("temper") == "padded") pdu.resize((pdu.size() + 3) / 4 * 4);
    return pdu;
}
}  // namespace

std::vector<OfferedTarget> offered_by(const Port& port, const Record& portal) {
    std::vector<OfferedTarget> offers;
    for (const Record* target : port.session->description.all("itarget"))
        if (portal.lists("targets", target->name()))
            for (const Record* way : portals_of(port, *target)) offers.push_back({target, way});
    return offers;
}

std::string targets_text(const Port& port, const Record& portal) {
    if (portal.text("temper") == "garbage") return "Greetings";
    std::string text;
    const Record* named = nullptr;
    for (const auto [target, way] : offered_by(port, portal)) {
        // Offers come grouped by target, so a name is written once, ahead of all its addresses.
        if (target != named) text += "TargetName=" + std::string(target->text("name")) + '\0';
        named = target;
        const std::string address(way->text("address"));
        text +=
            base::format(address_in(address).type ? "TargetAddress=[%s]:%lu,%lu" : "TargetAddress=%s:%lu,%lu",
                         address.c_str(), way->number("port"), way->number("tag")) +
            '\0';
    }
    return text;
}

u32 send_text_request(Port& port, u32, base::Bytes bytes) {
    TextExchangeBlock block{};
    base::store_bytes({reinterpret_cast<u8*>(&block), sizeof block}, 0, bytes);
    if (block.probe == block.kProbe) return EXT_STATUS_OK;
    const RamDdbRecord entry = ram_entry(port, block.iocb.entry);
    const Record* portal = entry.state == kEntryDiscovering ? portal_admitting(port, entry.entry) : nullptr;
    if (!portal) return EXT_STATUS_DEV_NOT_FOUND;
    if (block.iocb.type != 0x52 || !is_proper_request(block.pdu)) return EXT_STATUS_INVALID_PARAM;

    response_of(port) = response_to(port, *portal, block.pdu);
    MailboxPassthruBlock reply{};
    // A silent portal's response is stored all the same; only the status tells the caller that
    // nothing has completed.
    reply.mailboxOut[0] = portal->text("temper") == "silent" ? reply.kAccepted : reply.kComplete;
    reply.mailboxOut[1] = 1;
    reply.mailboxOut[4] = static_cast<u32>(response_of(port).size());
    const base::Bytes registers = base::bytes_of_record(reply);
    port.session->mailboxes[port.record.name()].assign(registers.begin(), registers.end());
    return EXT_STATUS_OK;
}

u32 read_text_response(Port& port, u32, base::MutableBytes pdu) {
    return Exchange{.out = pdu}.give(response_of(port));
}

}  // namespace sim::iscsi
