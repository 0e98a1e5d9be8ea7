// A topology of the host program's own (hbacli/fabric.h). The engine only releases it.
#include <cstdlib>
#include <utility>

#include "core/runtime/log.h"
#include "hbacli/fabric.h"

InterConnectElementRecord** g_ptrTopologyList = nullptr;

namespace {
template <typename Record, typename Visit>
void release(Record* record, Visit visit) {
    while (record) {
        visit(*record);
        std::free(std::exchange(record, record->next));
    }
}
}  // namespace

void CleanupTopologyList(InterConnectElementRecord** cell) {
    if (!cell) return;
    release(*cell, [](const InterConnectElementRecord& element) {
        release(element.management_addresses, [](const InterConnectMgmtAddressRecord& address) {
            VTCXLogMessage(kDebug, "CleanupTopologyList: pma name %.*s", address.length, address.text);
        });
        release(element.ports, [](const InterConnectPortRecord& port) {
            release(port.attached_ports, [](const InterConnectAttachedPortRecord& attached) {
                VTCXLogMessage(kDebug,
                               "CleanupTopologyList: apd name %02X-%02X-%02X-%02X-%02X-%02X-%02X-%02X",
                               NAME_BYTES(attached.port_name));
            });
        });
        VTCXLogMessage(kDebug, "CleanupTopologyList: ie name %02X-%02X-%02X-%02X-%02X-%02X-%02X-%02X",
                       NAME_BYTES(element.name));
    });
    std::free(cell);
}

void CleanupTopology() {
    VTCXLogMessage(kDebug, "CleanupTopology: Begins...");
    if (g_ptrTopologyList) VTCXLogMessage(kDebug, "CleanupTopology: Deallocating memory...");
    CleanupTopologyList(std::exchange(g_ptrTopologyList, nullptr));
}
