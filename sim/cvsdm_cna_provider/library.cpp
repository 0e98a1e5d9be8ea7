// What concerns the library as a whole: status texts, and how data reaches a caller.
#include <cstring>

#include "base/text.h"
#include "sim/cvsdm_cna_provider/door.h"

namespace sdm {

const sim::Port* port_behind(sim::Session& session, u32 handle) {
    auto open = session->fc.ports.find(handle);
    if (open == session->fc.ports.end()) return nullptr;
    for (const sim::Port& port : session->ports)
        if (port.name() == open->second) return &port;
    return nullptr;
}

u32 fill(const sim::Session& session, void* buffer, std::size_t size, base::Bytes data) {
    if (!buffer || size == 0) return 0;
    std::size_t length = std::min({size, data.size(), session.let_through(size)});
    std::memset(buffer, 0, size);
    std::copy_n(data.begin(), length, static_cast<u8*>(buffer));
    return static_cast<u32>(length);
}

bool store_version(base::MutableBytes bytes, std::string_view text) {
    std::vector<std::string> parts = base::split(text, '.');
    for (std::size_t i = 0; i < std::min(parts.size(), bytes.size()); ++i)
        bytes[i] = static_cast<u8>(base::parse_number(parts[i]).value_or(0));
    return !text.empty();
}

}  // namespace sdm

const char* SDGetErrorString(u32 status) {
    static constexpr struct {
        u32 status;
        const char* text;
    } kTexts[] = {
        {0, "Success"},
        {0x20000040, "SCSI check condition"},
        {0x20000042, "SCSI busy"},
        {0x20000045, "SCSI reservation conflict"},
        {0x20000046, "SCSI command terminated"},
        {0x20000047, "SCSI queue full"},
        {0x20000064, "Invalid parameter"},
        {0x20000066, "Command not supported"},
        {0x20000067, "Device is busy"},
        {0x20000068, "Request pending"},
        {0x20000069, "Request suspended"},
        {0x2000006A, "Request retry pending"},
        {0x2000006B, "Data overrun"},
        {0x2000006C, "Data underrun"},
        {0x2000006D, "Device not found"},
        {0x2000006E, "Copy memory failed"},
        {0x2000006F, "Firmware mailbox failed"},
        {0x20000070, "Invalid command sub-code"},
        {0x20000071, "Incompatible version found between application and driver"},
        {0x20000072, "Specified response buffer is too small"},
        {0x20000073, "Invalid request, unsupported IOCTL"},
        {0x20000074, "Driver is out of memory to support this call"},
        {0x20000075, "Driver returns an unknown error"},
        {0x20000076, "Registry contains invalid information"},
        {0x20000078, "An error occurred during a file access operation"},
        {0x20000079, "Device is not ready for commands"},
        {0x2000007A, "Device is OFF-LINE"},
        {0x2000007B, "HBA is not ready for commands"},
        {0x2000007C, "HBA I/O queue is full"},
        {0x2000007D, "Driver returns an unknown detail error"},
    };
    for (const auto& row : kTexts)
        if (row.status == status) return row.text;
    return "Unknown error";
}
