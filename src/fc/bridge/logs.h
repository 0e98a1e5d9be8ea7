// The engine's logs: rings of texts. The preferences say which kinds a user may see.
#pragma once
#include <string>
#include <vector>

#include "core/board/device.h"

struct EnabledLogEntry {
    const char* name;
    int id;
};
std::vector<EnabledLogEntry> BuildEnableLogsList();

struct VestraLogTableEntry {
    u16 id, entries, entry_size;
    std::string name;
};
using VestraLogTable = std::vector<VestraLogTableEntry>;

// These tell the user what goes wrong.
int GetVestraLogEntryLayout(const SDMDevice& port, VestraLogTable& logs);
int PrintVestraLogDataPerLogID(const SDMDevice& port, const VestraLogTable& logs, int id,
                               bool with_port = true);

int ListVestraLogEntryLayOut(SDMDevice& port);  // text, under -x too
// `with_port`: as XML inside an element of the adapter, which the full report has opened itself.
int DisplayVestraLogDataPerLogID(SDMDevice& port, int id, bool with_port = true);

VestraLogTable BuildLogTableEntryList(base::Bytes block);

// Entries of one size, one behind the other; the oldest is at `head`.
struct LogRing {
    base::Bytes area;
    u64 entries, entry_size, head;

    std::size_t readable() const;  // the entries that lie wholly in the area
    std::string entry(u64 number) const;
    bool print() const;  // from the oldest on; false when all are empty
};
