#include "fc/fabric/topology/local_list.h"

#include "base/names.h"
#include "core/runtime/log.h"

std::list<InterConnectLocalEntry> g_interConnectElementList;

bool is_same(const u8 (&name)[8], const u8* other) { return other && std::equal(name, name + 8, other); }

InterConnectLocalEntry* FindEntryFromInterConnectElementLocalList(const u8* element_name) {
    for (InterConnectLocalEntry& entry : g_interConnectElementList) {
        if (!is_same(entry.element_name, element_name)) continue;
        VTCXLogMessage(
            kDebug,
            "FindEntryFromInterConnectElementLocalList: Found %02X-%02X-%02X-%02X-%02X-%02X-%02X-%02X\n"
            "\t\tdevice: %02X-%02X-%02X-%02X-%02X-%02X-%02X-%02X\n",
            NAME_BYTES(entry.element_name), NAME_BYTES(element_name));
        return &entry;
    }
    return nullptr;
}
