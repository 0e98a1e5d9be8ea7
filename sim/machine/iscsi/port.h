// An iSCSI port of the machine. The driver's nodes (driver.cpp) and libtdrapi.so are two doors to it.
//
// What a port answers stands in three tables, one row for each thing that can be asked:
//     requests.cpp   the driver's requests, by code and sub-code        faults: call = ioctl:0x03/9
//     items.cpp      items of flash and memory, by type                         call = item:0x8E
//     mailbox.cpp    commands to the firmware                                   call = mbox:0x64
// The low-level library's entry points are mostly one such request each (sim/tdrapi), and fail by their own
// names. A fault's `status` is the driver's status, or for a command the firmware's return code; its `region`
// is an item's type on a request, and an offset on an item; `short` cuts an answer, or what is written.
#pragma once
#include "base/outside/iscsi_driver.h"
#include "sim/machine/card/cards.h"

namespace sim::iscsi {

class Port {
  public:
    Port(Session& session, Record& record);  // the first call starts its firmware

    bool converged() const { return record.number("device") > 0x7FFF; }
    bool is_7610() const { return record.number("device") == 0x7610; }
    bool has_link() const { return record.text("link") == "up"; }
    u8 number() const { return static_cast<u8>(record.number("port")); }  // on its card

    // What outlives the process: state/<record>.<name>.bin.
    std::optional<std::vector<u8>> load(const std::string& name) const;
    void keep(const std::string& name, base::Bytes data) const;

    Session& session;
    Record& record;
    const PortChip chip;
};

// One request. `in` and `out` may be the same bytes.
struct Exchange {
    base::Bytes in = {};
    base::MutableBytes out = {};
    u16 instance = 0;
    u32 option = 0;

    u32 returned = 0;  // bytes of `out`
    u32 detail = 0;    // DetailStatus

    u32 give(base::Bytes answer);  // the driver's status: it must fit
    template <typename Record>
    u32 give_record(const Record& answer) {
        return give(base::bytes_of_record(answer));
    }
};

// The driver's status. A request that reaches outside its own buffers has an invalid parameter.
u32 serve_request(Port& port, u32 code, u16 sub_code, Exchange& exchange);

u32 read_item(Port& port, u32 word, u32 options, base::MutableBytes data);
u32 write_item(Port& port, u32 word, u32 options, base::Bytes data);
// The bytes of the flash that belong to an item; nothing for one that does not lie there.
std::optional<Place> item_place(const Port& port, u8 type);

// A command to the firmware. Its function answers 0, or the return code of a refusal.
struct Command {
    MailboxPassthruBlock registers;
    base::Bytes data;
    std::vector<u8> answer = {};
};
u32 start_command(Port& port, u32 offset, base::Bytes block);
u32 fetch_reply(Port& port, u32 offset, base::MutableBytes block);

}  // namespace sim::iscsi
