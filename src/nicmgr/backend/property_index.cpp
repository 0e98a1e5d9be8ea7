#include "nicmgr/backend/property_index.h"

#include "nicmgr/ground/addresses.h"
#include "nicmgr/ground/state.h"
#include "nicmgr/ground/trace.h"

namespace {
// The ports that have a serial number, also where the counts are missing.
struct Entered {
    struct Row {
        Place place;
        std::string serial;
    };
    std::vector<Row> rows;
    u32 stated_adapters = 0;

    explicit Entered(const PropertyFile& file) {
        // The shared file keeps every adapter that the host ever had: one that is not seen would lose its
        // place.
        const u32 most = gDemoEnabled ? kMostListed : 1024;
        u32 adapters = kMostListed, ports;
        if (!cnaDemoGet(file, kAdapterCountKey, stated_adapters)) adapters = std::min(stated_adapters, most);
        for (u32 adapter = 0; adapter < adapters; ++adapter) {
            if (cnaDemoGet(file, adapter_key(adapter, "port.count"), ports)) ports = 2;
            for (u32 port = 0; port < std::min(ports, kMostListed); ++port)
                if (std::string serial; !read_serial(file, {adapter, port}, serial))
                    rows.push_back({{adapter, port}, serial});
        }
    }

    u32 adapters() const { return rows.empty() ? 0 : rows.back().place.adapter + 1; }
    void state_adapters(PropertyFile& file, u32 count) const {
        if (count != stated_adapters) file.set(kAdapterCountKey, std::to_string(count));
    }
};

bool has_address(const PropertyFile& file, Place place, const CNA_MACADDR& address) {
    CNA_MACADDR stored;
    return !cnaDemoGet(file, place.key("mac.address"), stored) && stored == address;
}

// A function of the network driver has the place of its number. Where partitions once shared that of their
// port, it may still tell the address of another one.
bool may_lie_at(Place place, const Port& port) {
    return port.accessMode != AccessMode::Fr || place.port == port.demoPortIndex;
}

u32 find_or_enter(PropertyFile& file, const Adapter& adapter) {
    const Entered entered(file);
    for (const auto& row : entered.rows)
        if (row.serial == adapter.serialNo) return row.place.adapter;
    const Place place{entered.adapters(), 0};
    entered.state_adapters(file, place.adapter + 1);
    file.set(adapter_key(place.adapter, "port.count"), "1");
    file.set(place.key("serial"), adapter.serialNo);
    return place.adapter;
}

Place find_or_enter(PropertyFile& file, const Port& port) {
    const Entered entered(file);
    std::optional<Place> sibling, itself;
    for (const auto& row : entered.rows) {
        if (!file.find(row.place.key("mac.address")))
            LOG_DEBUG("Bad properties file, macaddr is missing for port");
        if (row.serial != port.serialNo) continue;
        sibling = row.place;
        if (has_address(file, row.place, port.portPhysAddr) && may_lie_at(row.place, port))
            itself = row.place;
    }
    entered.state_adapters(file, entered.adapters() + !sibling);
    if (itself) return *itself;

    const Place place{sibling ? sibling->adapter : entered.adapters(),
                      port.accessMode == AccessMode::Sd ? port.devicePortNo : port.demoPortIndex};
    file.set(adapter_key(place.adapter, "port.count"),
             std::to_string(std::max(place.port, sibling ? sibling->port : 0) + 1));
    file.set(place.key("serial"), port.serialNo);
    file.set(place.key("mac.address"), property_text(port.portPhysAddr));
    return place;
}

// A serial number comes from the adapter's flash, and must not bring keys of its own.
template <typename Thing, typename Where>
CNA_STATUS enter(const Thing& thing, Where& where) {
    if (thing.serialNo.empty() || !base::is_preference_value(thing.serialNo)) return CNA_STATUS_NO_PROPERTY;
    return change_properties([&](PropertyFile& file) {
        where = find_or_enter(file, thing);
        return CNA_STATUS_OK;
    });
}
}  // namespace

CNA_STATUS getAdapterDemoIndex(Adapter& adapter, u32& index) {
    const PropertyFile file = cnaDemoOpen();
    if (!file) return CNA_STATUS_FILE_ACCESS;
    index = adapter.demoIndex;
    if (std::string serial; !read_serial(file, {index, 0}, serial) && serial == adapter.serialNo)
        return CNA_STATUS_OK;
    if (CNA_STATUS status = enter(adapter, index)) return status;
    adapter.demoIndex = index;
    remember(adapter);
    return CNA_STATUS_OK;
}

CNA_STATUS demoGetPortIndex(Port& port, Place& place) {
    const PropertyFile file = cnaDemoOpen();
    if (!file) return CNA_STATUS_FILE_ACCESS;
    place = {port.demoAdapterIndex, port.demoPortIndex};
    // Partitions of several adapters may have none.
    const bool has_own_address = is_set(port.portPhysAddr) || port.accessMode != AccessMode::Fr;
    if (has_own_address && has_address(file, place, port.portPhysAddr)) return CNA_STATUS_OK;
    if (CNA_STATUS status = enter(port, place)) return status;
    port.demoAdapterIndex = place.adapter;
    port.demoPortIndex = place.port;
    remember(port);
    return CNA_STATUS_OK;
}

CNA_STATUS get_port_alias(Port& port, char* alias, u32 size) {
    Place place;
    if (CNA_STATUS status = demoGetPortIndex(port, place)) return status;
    const auto read = port.accessMode == AccessMode::Demo ? cnaDemoGetString : read_alias;
    return read(cnaDemoOpen(), place.key("port.alias"), alias, size);
}

CNA_STATUS set_port_alias(Port& port, const std::string& alias) {
    Place place;
    if (CNA_STATUS status = demoGetPortIndex(port, place)) return status;
    return change_properties([&](PropertyFile& file) {
        file.set(place.key("port.alias"), alias);
        return CNA_STATUS_OK;
    });
}
