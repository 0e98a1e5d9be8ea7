// Requests to the fabric's generic services. Request and answer are common transport units: a preamble of 16
// bytes and a payload, numbers big-endian. The HBA API library carries them through an adapter's port.
#pragma once
#include <optional>
#include <vector>

#include "base/names.h"
#include "base/outside/hbaapi.h"

namespace ct {

constexpr std::size_t kPayload = 16;  // where it begins

struct Service {
    u8 type, subtype;
};
constexpr Service kNameServer = {0xFC, 0x02}, kConfigurationServer = {0xFA, 0x01},
                  kSwitchConfiguration = {0xFA, 0xE2};

struct Request {
    // The preamble and a payload of zeros. Sizes count the preamble.
    Request(Service service, u16 command, std::size_t size, std::size_t answer_size);

    std::vector<u8> bytes;
    std::size_t answer_size;
};

struct Answer {
    std::vector<u8> bytes;  // as many as were asked for; zeros where the fabric said nothing

    u16 code() const { return base::load_be16(bytes, 8); }
    u8 reason() const { return base::load_u8(bytes, 13); }
    u8 explanation() const { return base::load_u8(bytes, 14); }
    bool accepted() const { return code() == 0x8002; }

    // The entries that follow a count of 32 bits: no more than there are bytes, whatever the count says.
    std::vector<base::Bytes> entries(std::size_t count_at, std::size_t entry_size) const;
};

struct Exchange {
    u32 status = HBA_STATUS_OK;  // of the library; when it is 0, the answer is the fabric's
    bool port_known = true;      // false: nothing was sent, because the port's attributes could not be read
    Answer answer;
};

// By the version of the HBA API that is chosen in gHbaApiVersion.
Exchange carry(u32 handle, Request request);
// By version 2, for callers who needed the port's attributes for their request anyway.
Exchange carry(u32 handle, const HBA_PORTATTRIBUTES& port, Request request);

// The answer, when it is an accept; else the core log says why, in the words of the operation.
struct LogWords {
    const char* operation;
    const char* port_unknown = nullptr;  // in the operation's place, when that is the reason
    const char* line_end = "";
};
std::optional<Answer> accepted(Exchange exchange, const LogWords& words);

}  // namespace ct

void PrintBuffer(base::Bytes buffer);      // into the core log
inline void PrintWWN(const base::Wwn&) {}  // names were never written out
