// What a portal answers to SendTargets: its targets, each with all portals that offer it, in `pieces` PDUs.
// With `temper` it is "silent", answers "short" of a header, "endless", or "garbage"; a "waiting" one marks
// its pieces with a transfer tag alone, as most real ones do; of a "padded" one, the adapter hands on the
// bytes that fill up the last word, too.
#pragma once
#include "sim/machine/iscsi/network.h"

namespace sim::iscsi {

struct OfferedTarget {
    const Record *target, *portal;
};
std::vector<OfferedTarget> offered_by(const Port& port, const Record& portal);
std::string targets_text(const Port& port, const Record& portal);

// Item 0x8D; between the two, the mailbox tells the response's length.
u32 send_text_request(Port& port, u32 offset, base::Bytes block);
u32 read_text_response(Port& port, u32 offset, base::MutableBytes pdu);

}  // namespace sim::iscsi
