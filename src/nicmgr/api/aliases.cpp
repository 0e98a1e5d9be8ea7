// The aliases of adapters and of their addresses, in agent.properties.
#include "nicmgr/api/adapter_call.h"
#include "nicmgr/backend/property_index.h"
#include "nicmgr/backend/settings.h"
#include "nicmgr/ground/access_mutex.h"
#include "nicmgr/ground/addresses.h"

namespace {
struct Address {
    u32 type;
    CNA_MACADDR address;
};

// Of a demo adapter, whose ports have no FCoE addresses.
bool cnaValidateMacAddr(const Adapter& adapter, const CNA_MACADDR& address) {
    CNA_ADAPTER_PROPERTIES properties;
    cnaGetAdapterProperties(adapter.handle, &properties);
    for (u32 index = 0; index < std::min(properties.EthernetPortCount, kMostListed); ++index) {
        Port port;
        if (open_port_of_adapter(adapter.handle, index, port)) continue;
        for (const auto* row : {&setting::CurrentAddress, &setting::PhysicalMACAddress})
            if (CNA_MACADDR its; !row->get(port, its) && its == address) return true;
    }
    return false;
}

// Without an address, the adapter's own.
CNA_STATUS alias_key(Adapter& adapter, std::optional<Address> of, std::string& key) {
    u32 index;
    if (CNA_STATUS status = getAdapterDemoIndex(adapter, index)) return status;
    if (of && gDemoEnabled && !cnaValidateMacAddr(adapter, of->address)) return CNA_STATUS_NOT_FOUND;
    const char* kind = gDemoEnabled                                         ? "mac"
                       : of && of->type == CNA_ADDRESS_LOCALLY_ADMINISTERED ? "mac.laa"
                                                                            : "mac.phy";
    key = adapter_key(index, of ? kind + (".address." + property_text(of->address)) + ".alias" : "hba.alias");
    return CNA_STATUS_OK;
}

CNA_STATUS get_alias(const char* call, CNA_HANDLE handle, std::optional<Address> of, char* alias, u32 size) {
    return when_loaded(alias, [&] {
        const NparLock lock;
        return on_adapter(call, handle, true, [&](Adapter& adapter) {
            std::string key;
            if (CNA_STATUS status = alias_key(adapter, of, key)) return status;
            return (gDemoEnabled ? cnaDemoGetString : read_alias)(cnaDemoOpen(), key, alias, size);
        });
    });
}

CNA_STATUS set_alias(const char* call, CNA_HANDLE handle, std::optional<Address> of, const char* alias) {
    if (gLibLoaded && alias && !is_alias(alias)) return CNA_STATUS_OUT_OF_RANGE;
    return on_adapter(call, handle, alias, [&](Adapter& adapter) {
        std::string key;
        if (CNA_STATUS status = alias_key(adapter, of, key)) return status;
        return change_properties([&](PropertyFile& file) {
            if (of || !gDemoEnabled || file.find(key))
                file.set(key, alias);  // a demo adapter gets no new key
            return CNA_STATUS_OK;
        });
    });
}
}  // namespace

CNA_STATUS cnaGetAdapterAlias(CNA_HANDLE adapter, char* alias, CNA_UINT32 size) {
    return get_alias(__func__, adapter, std::nullopt, alias, size);
}
CNA_STATUS cnaSetAdapterAlias(CNA_HANDLE adapter, const char* alias) {
    return set_alias(__func__, adapter, std::nullopt, alias);
}

CNA_STATUS cnaGetAliasByMACAddr(CNA_HANDLE adapter, CNA_UINT32 addressType, CNA_MACADDR address, char* alias,
                                CNA_UINT32 size) {
    return get_alias(__func__, adapter, Address{addressType, address}, alias, size);
}

CNA_STATUS cnaSetAliasByMACAddr(CNA_HANDLE adapter, CNA_UINT32 addressType, CNA_MACADDR address,
                                const char* alias) {
    return set_alias(__func__, adapter, Address{addressType, address}, alias);
}
