#include "nicmgr/cache/port_properties.h"

#include "nicmgr/backend/port_cache.h"
#include "nicmgr/backend/settings.h"
#include "nicmgr/ground/access_mutex.h"
#include "nicmgr/ground/identifiers.h"
#include "nicmgr/ground/state.h"
#include "nicmgr/ground/trace.h"

namespace {
using namespace setting;

struct Reader {
    Port& port;
    std::vector<std::string_view>* unread;

    template <typename T>
    CNA_STATUS operator()(const Setting<T>& row, T& member) const {
        if (row.flags & kCleared && row.served(port).get) member = {};
        const auto ask = [&] { return noted(port, "Get", row.name, row.get(port, member)); };
        CNA_STATUS status = ask();
        if (status && !is_lacking(status)) status = ask();  // the driver may be busy for a moment
        if (status && !is_lacking(status) && unread) unread->push_back(row.name);
        return status;
    }
};

void read_common(const Reader& read, CNA_PORT_PROPERTIES& p) {
    p.PhysicalAddr = read.port.portPhysAddr;
    read(CurrentAddress, p.LocalAdminAddr);
    noted(read.port, "Get", "PortAlias", get_port_alias(read.port, p.Alias, sizeof p.Alias));
    std::string ifname;
    read(IfName, ifname);
    base::set_field(p.IfName, ifname);
    read(ConfigLocalAdminAddress, p.ConfigLocalAdminAddr);
    read(LinkProperties, p.Link);
    read(JumboFramesConfig, p.JumboFrames);
    read(LargeSendOffloadEnabled, p.LSOEnabled);
    read(ChecksumOffloadConfig, p.ToeConfig);
    read(RSSModeEnabled, p.RSSModeEnabled);
    read(FlowControl, p.FlowControl);
    read(PriorityFlowControl, p.PriorityFlowControl);
    read(WOLConfig, p.WolConfig);
}

CNA_STATUS read_sd(const Reader& read, CNA_PORT_PROPERTIES& p) {
    read(GiantSendOffloadEnabled, p.GSOEnabled);
    read(HeaderDataSplitEnabled, p.HeaderDataSplitEnabled);
    return read(PortVLANID, p.PhysicalPortVLANID);
}

CNA_STATUS read_fr(const Reader& read, CNA_PORT_PROPERTIES& p) {
    read(LargeReceiveOffloadEnabled, p.LROEnabled);
    read(RSSRingCount, p.RSSRingCount);
    read(InterruptModerationEnabled, p.InterruptModerationEnabled);
    read(VLANTaggingEnabled, p.VLANTaggingEnabled);
    read(RxCompletionQueueSize, p.RxCompletionQueueSize);
    read(ChimneyMode, p.ChimneyMode);
    read(HealthMonitoringEnabled, p.HealthMonitoringEnabled);
    read(MaxJumboBuffers, p.MaxJumboBuffers);
    read(ReceiveBufferCount, p.ReceiveBufferCount);
    read(TransmitBufferCount, p.TransmitBufferCount);
    read(PortOptimizationMode, p.PortOptimizationMode);
    read(PortVLANID, p.PhysicalPortVLANID);
    return read(PXEEnabled, p.PXEEnabled);
}
}  // namespace

CNA_STATUS read_port_properties(Port& port, CNA_PORT_PROPERTIES& properties, bool force_non_cache,
                                std::vector<std::string_view>* unread) {
    const bool is_demo = port.accessMode == AccessMode::Demo;
    if (Place place; is_demo)
        if (CNA_STATUS status = demoGetPortIndex(port, place)) return status;
    if (cnaIsCacheDataMode() && !force_non_cache) {
        if (const CachedPort record = FindCacheCNAPortByCNAPortHandle(port)) {
            properties = record->CnaPortProperties;
            return CNA_STATUS_OK;
        }
        LOG_WARNING("cnaGetPortPropertiesV2: FindCacheCNAPortByCNAPortHandle() failed");
    }
    properties.PortID = getPortID(port);
    if (is_demo) return CNA_STATUS_OK;

    const NparLock lock;  // nobody partitions the adapter meanwhile
    const Reader read{port, unread};
    read_common(read, properties);
    return port.accessMode == AccessMode::Sd ? read_sd(read, properties) : read_fr(read, properties);
}
