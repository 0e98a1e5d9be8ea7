#include "port/fabric/adapter.h"

#include "base/outside/hbaapi.h"
#include "core/runtime/log.h"

HbaApiAdapter::HbaApiAdapter(u32 index) { open(index); }

HbaApiAdapter::HbaApiAdapter(const base::Wwn& port_name) {
    if (std::optional<u32> index = SDGetHBAAPIIndexUsingSDMIndex(port_name)) open(*index);
}

HbaApiAdapter::~HbaApiAdapter() {
    if (handle_) HBA_CloseAdapter(handle_);
}

void HbaApiAdapter::open(u32 index) {
    char name[256] = {};  // the call is told no size
    if (HBA_GetAdapterName(index, name) != HBA_STATUS_OK) return;
    name_ = base::field_text(name);
    handle_ = HBA_OpenAdapter(name_.data());
}

std::optional<u32> SDGetHBAAPIIndexUsingSDMIndex(const base::Wwn& port_name) {
    CoreLogMessage(kDebug,
                   "SDGetHBAAPIIndexUsingSDMIndex: WWPN passed in: %02x-%02x-%02x-%02x-%02x-%02x-%02x-%02x\n",
                   NAME_BYTES(port_name.bytes));
    for (u32 index = 0, count = HBA_GetNumberOfAdapters(); index < count; ++index) {
        HbaApiAdapter adapter(index);
        if (adapter.name().empty()) {
            CoreLogMessage(kDebug, "Unable to get the adapter name from the specified adapter number:  %d.",
                           index);
            continue;
        }
        if (!adapter) {
            CoreLogMessage(kError, "Unable to open the specified adapter:  %s, number:  %d.",
                           adapter.name().c_str(), index);
            continue;
        }
        HBA_PORTATTRIBUTES attributes{};
        if (HBA_GetAdapterPortAttributes(adapter.handle(), 0, &attributes) != HBA_STATUS_OK) continue;
        base::Wwn found(attributes.PortWWN.wwn);
        CoreLogMessage(kDebug, "SDGetHBAAPIIndexUsingSDMIndex: Comparing: %s with %s",
                       base::to_text(found).c_str(), base::to_text(port_name).c_str());
        if (found == port_name) return index;
    }
    CoreLogMessage(kError, "SDGetHBAAPIIndexUsingSDMIndex: Could not find a match using the wwpn passed.");
    return std::nullopt;
}
