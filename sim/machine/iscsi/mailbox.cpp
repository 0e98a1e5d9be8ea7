// Commands to the firmware. A further one is a row here and a function in the file of its subject.
#include "base/text.h"
#include "sim/machine/iscsi/diagnostics.h"
#include "sim/machine/iscsi/entries.h"
#include "sim/machine/iscsi/firmware.h"
#include "sim/machine/iscsi/identity.h"
#include "sim/machine/iscsi/nvram.h"
#include "sim/machine/iscsi/sessions.h"

namespace sim::iscsi {

namespace {
constexpr u32 kCommandError = 0x4005, kUnknownCommand = 1, kBadParameter = 6;

constexpr struct {
    u32 command;
    u32 (*run)(Port&, Command&);
} kCommands[] = {
    {INT_MB_GET_UPTIME, tell_uptime},
    {INT_MB_GET_DDB, read_entry},
    {INT_MB_GET_FW_STATE, tell_state},
    {INT_MB_READ_NVRAM, read_nvram},
    {INT_MB_WRITE_NVRAM, write_nvram},
    {INT_MB_SET_DDB, set_entry},
    {INT_MB_GET_DEFAULT_DDB, tell_default_entry},
    {INT_MB_LOGOUT, end_session},
    {INT_MB_FREE_DDB, end_session},
    {INT_MB_GET_STATISTICS, tell_counters},
    {INT_MB_LOOPBACK, run_loopback},
};

// The first input word picks the handler. One that reaches outside its data throws OutOfView,
// which the function's own catch turns into a bad parameter, so the caller gets a code in each of
// these cases.
u32 run(Port& port, Command& command) try {
    for (const auto& row : kCommands)
        if (row.command == command.registers.mailboxIn[0]) return row.run(port, command);
    return kUnknownCommand;
} catch (const base::OutOfView&) {
    return kBadParameter;
}
}  // namespace

// The block holds the registers first and the command's data behind them. The outcome goes into
// the reply kept for fetch_reply; the status returned here is OK even when the command fails.
u32 start_command(Port& port, u32, base::Bytes block) {
    Command command = {base::load_record<MailboxPassthruBlock>(block),
                       block.subspan(sizeof(MailboxPassthruBlock))};
    auto& [in, out] = command.registers;
    // Done before the command runs, so handlers write just the words they have something for and
    // leave word 0 to this function.
    std::ranges::fill(out, 0);
    out[0] = MailboxPassthruBlock::kComplete;

    // The NVRAM commands have their place in word 3 and their size in word 4; the logged request
    // takes both from there.
    const bool is_nvram = in[0] == INT_MB_READ_NVRAM || in[0] == INT_MB_WRITE_NVRAM;
    const std::string call = base::format("mbox:0x%02X", in[0]);
    const Request request = {call, port.record.name(), hex(in[is_nvram ? 3 : 1]),
                             is_nvram ? in[4] : command.data.size()};
    if (const u32 code = port.session.serve(request, [&] { return run(port, command); })) {
        out[0] = kCommandError;
        out[1] = code;
    }

    // Has to follow the run, as the output words are final only now. The registers go in front of
    // the answer's data, and the new reply replaces an earlier one of the same port.
    const base::Bytes registers = base::bytes_of_record(command.registers);
    command.answer.insert(command.answer.begin(), registers.begin(), registers.end());
    port.session->mailboxes[port.record.name()] = std::move(command.answer);
    return EXT_STATUS_OK;
}

u32 fetch_reply(Port& port, u32, base::MutableBytes block) {
    // Works on a copy, so the kept reply can be fetched again, with another length too.
    std::vector<u8> reply = port.session->mailboxes[port.record.name()];
    if (reply.empty()) return EXT_STATUS_MAILBOX;
    // A longer reply is cut to the block and a shorter one is filled up with zeros.
    reply.resize(block.size());
    base::store_bytes(block, 0, reply);
    return EXT_STATUS_OK;
}

}  // namespace sim::iscsi
