#include "hbacli/fabric.h"

#include "base/guard.h"
#include "core/runtime/log.h"
#include "fc/fabric/topology/local_list.h"

int InsertInterConnectElementToLocalList(const u8* first_name, const u8* element_name, u8 tag) {
    if (!first_name || !element_name) return 0;
    InterConnectLocalEntry* entry =
        base::guarded(nullptr, [] { return &g_interConnectElementList.emplace_back(); });
    if (!entry) {
        VTCXLogMessage(kDebug, "Unable to allocate memory!");
        return 0;
    }
    std::copy_n(first_name, 8, entry->first_name);
    std::copy_n(element_name, 8, entry->element_name);
    entry->tag = tag;
    VTCXLogMessage(kDebug, "InsertInterConnectElementToList: %02X-%02X-%02X-%02X-%02X-%02X-%02X-%02X ",
                   NAME_BYTES(element_name));
    return 0;
}

int DeleteEntryFromInterConnectElementLocalList(const u8* first_name, const u8* element_name, int) {
    int place = 0;
    for (auto entry = g_interConnectElementList.begin(); entry != g_interConnectElementList.end();
         ++entry, ++place) {
        if (!is_same(entry->first_name, first_name) || !is_same(entry->element_name, element_name)) continue;
        VTCXLogMessage(kDebug,
                       "DeleteEntryFromInterConnectElementLocalList: Found "
                       "%02x-%02x-%02x-%02x-%02x-%02x-%02x-%02x  (SN=%.64s - Domain=0x%x)\n",
                       NAME_BYTES(element_name), entry->serial_number, entry->domain_id);
        g_interConnectElementList.erase(entry);
        return place;
    }
    return -1;
}

void FreeInterConnectElementLocalList() {
    for (const InterConnectLocalEntry& entry : g_interConnectElementList)
        VTCXLogMessage(
            kDebug,
            "FreeInterConnectElementLocalList: Deallocating %02X-%02X-%02X-%02X-%02X-%02X-%02X-%02X...",
            NAME_BYTES(entry.element_name));
    g_interConnectElementList.clear();
}
