#include "nicmgr/ground/handles.h"

#include <map>
#include <variant>

#include "nicmgr/ground/addresses.h"
#include "nicmgr/ground/state.h"
#include "nicmgr/ground/trace.h"

namespace {
using Payload = std::variant<cna_adapter_data, cna_port_data, std::shared_ptr<PortTest>>;

struct Table {
    std::map<CNA_HANDLE, Payload> open;
    CNA_HANDLE last_issued = 0;

    template <typename Kind>
    Kind* find(CNA_HANDLE handle) {
        auto found = open.find(handle);
        return found == open.end() ? nullptr : std::get_if<Kind>(&found->second);
    }
} table;

template <typename Work>
CNA_STATUS with_table(Work work) {
    ProcessLock lock;
    if (lock) return work();
    LOG_ERROR("error locking gProcessLock");
    return CNA_STATUS_MUTEX;
}

CNA_STATUS create(CNA_HANDLE& handle, Payload payload) {
    return with_table([&] {
        CNA_HANDLE next = table.open.empty() ? 1 : table.last_issued + 1;
        while (next == 0 || table.open.contains(next)) ++next;
        table.open.emplace(next, std::move(payload));
        handle = table.last_issued = next;
        return CNA_STATUS_OK;
    });
}

template <typename Kind>
CNA_STATUS parse(CNA_HANDLE handle, Kind& copy) {
    return with_table([&] {
        const Kind* payload = table.find<Kind>(handle);
        if (!payload) return CNA_STATUS_INVALID_HANDLE;
        copy = *payload;
        return CNA_STATUS_OK;
    });
}
}  // namespace

CNA_STATUS cnaCreateAdapterHandle(CNA_HANDLE& handle, const cna_adapter_data& adapter) {
    return create(handle, adapter);
}
CNA_STATUS cnaCreatePortHandle(CNA_HANDLE& handle, const cna_port_data& port) { return create(handle, port); }
CNA_STATUS cnaCreateTestHandle(CNA_HANDLE& handle, std::shared_ptr<PortTest> test) {
    return create(handle, std::move(test));
}

CNA_STATUS cnaParseAdapterHandle(CNA_HANDLE handle, Adapter& adapter) {
    adapter.handle = handle;
    return parse<cna_adapter_data>(handle, adapter);
}

CNA_STATUS cnaParsePortHandle(CNA_HANDLE handle, Port& port) {
    port.handle = handle;
    return parse<cna_port_data>(handle, port);
}

CNA_STATUS cnaParseTestHandle(CNA_HANDLE handle, std::shared_ptr<PortTest>& test) {
    return parse(handle, test);
}

void remember(const Adapter& adapter) {
    ProcessLock lock;
    auto* kept = table.find<cna_adapter_data>(adapter.handle);
    if (kept && kept->serialNo == adapter.serialNo) *kept = adapter;
}

void remember(const Port& port) {
    ProcessLock lock;
    auto* kept = table.find<cna_port_data>(port.handle);
    if (kept && (kept->portPhysAddr == port.portPhysAddr || !is_set(kept->portPhysAddr))) *kept = port;
}

CNA_STATUS cnaDeleteHandle(CNA_HANDLE handle) {
    return with_table([&] { return table.open.erase(handle) ? CNA_STATUS_OK : CNA_STATUS_INVALID_HANDLE; });
}

void cnaInitHandles() {
    ProcessLock lock;
    table.open.clear();
}
