/*
 * Gives a port its state files, named after its record, and copies answers into a request's
 * buffer.
 */
#include "sim/machine/iscsi/port.h"

#include <unistd.h>

#include "base/file.h"
#include "sim/machine/iscsi/firmware.h"

namespace sim::iscsi {

namespace {
std::string state_file(const Port& port, const std::string& name) {
    return port.session->directory + "/state/" + port.record.name() + "." + name + ".bin";
}
}  // namespace

Port::Port(Session& in, Record& of) : session(in), record(of), chip(chip_of(in, of)) {
    // Only the file's existence counts, not its content; while it is there, a new Port object
    // leaves the firmware alone.
    if (::access(state_file(*this, "running").c_str(), F_OK) != 0) start_firmware(*this);
}

std::optional<std::vector<u8>> Port::load(const std::string& name) const {
    return base::file::read(state_file(*this, name));
}

void Port::keep(const std::string& name, base::Bytes data) const {
    write_file(state_file(*this, name), data);
}

u32 Exchange::give(base::Bytes answer) {
    // An answer that does not fit is refused whole: neither `out` nor `returned` changes.
    if (answer.size() > out.size()) return EXT_STATUS_BUFFER_TOO_SMALL;
    base::store_bytes(out, 0, answer);
    returned = static_cast<u32>(answer.size());
    return EXT_STATUS_OK;
}

}  // namespace sim::iscsi
