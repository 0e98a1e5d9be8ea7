// What the driver tells of one interface, which a host names.
#include "base/bytes.h"
#include "base/maker.h"
#include "base/text.h"
#include "nicmgr/driver/queries.h"
#include "nicmgr/ground/memory.h"
#include "nicmgr/ground/state.h"
#include "nicmgr/ground/trace.h"
#include "nicmgr/hostinfo/interfaces.h"

namespace {
template <typename Work>
CNA_STATUS on_node(const char* name, Work work) {
    if (const auto device = nic::Device::node(name)) return work(device);
    LOG_WARNING("Error %u %s calling cna_linux_open_sock(%s)", WITH_ERRNO, name);
    return CNA_STATUS_SYSTEM_CALL;
}

std::optional<ethtool_drvinfo> driver_info_logged(const nic::Device& device) {
    const auto info = nic::driver_info(device);
    if (!info)
        LOG_WARNING("ioctl SIOCTHTOOL command ETHTOOL_GDRVINFO failed for iface %s with %d",
                    device.name().c_str(), errno);
    return info;
}

template <typename Take>
CNA_STATUS from_driver_info(const char* call, const char* name, Take take) {
    LOG_DEBUG("%s( %s )", call, name);
    return on_node(name, [&](const nic::Device& device) {
        const auto info = driver_info_logged(device);
        if (info) take(*info);
        LOG_DEBUG("%s( %s ) complete", call, name);
        return info ? CNA_STATUS_OK : CNA_STATUS_NOT_FOUND;
    });
}

// `take` gets a function that reads a key of the interface's port.
template <typename Take>
CNA_STATUS from_demo_file(const char* name, Take take) {
    const PropertyFile file = cnaDemoOpen();
    Place place;
    if (CNA_STATUS status = find_demo_interface(file, name, place)) return status;
    take([&](const char* key, auto& value) { cnaDemoGet(file, place.key(key), value); });
    return CNA_STATUS_OK;
}

// "0000:05:00.1", with or without its domain.
bool cnaParseBusInfoStr(const std::string& text, CNA_IF_RESOURCES& resources) {
    auto address = nic::parse_pci_address(text);
    if (!address) address = nic::parse_pci_address("0:" + text);
    if (!address || text.size() < 7) {
        LOG_DEBUG("unable to parse bus_info=%s", text.c_str());
        return false;
    }
    auto number = [](const std::string& digits) {
        return static_cast<u32>(base::parse_number(digits, 16).value_or(0));
    };
    resources.BusNo = number(address->bus);
    resources.DeviceNo = number(address->device);
    resources.FunctionNo = number(address->function);
    LOG_DEBUG("bus_info=%s, resolves to %u, %u, %u", text.c_str(), resources.BusNo, resources.DeviceNo,
              resources.FunctionNo);
    return true;
}

CNA_STATUS read_resources(const nic::Device& device, CNA_IF_RESOURCES& resources) {
    if (ifreq record{}; device.request(SIOCGIFMAP, record)) {
        resources.MemoryAddrBase = record.ifr_map.mem_start;
        resources.MemoryAddrEnd = record.ifr_map.mem_end;
        resources.IRQ = record.ifr_map.irq;
    } else {
        LOG_ERROR("Error %d calling ioctl(SIOCGIFMAP) for %s", errno, device.name().c_str());
    }
    if (const auto info = driver_info_logged(device)) {
        const std::string bus = base::field_text(info->bus_info);
        if (!cnaParseBusInfoStr(bus, resources)) LOG_WARNING("cnaParseBusInfoStr( %s ) failed", bus.c_str());
    }
    LOG_DEBUG("cnaGetIfResources( %s ) exit", device.name().c_str());
    return CNA_STATUS_OK;
}
}  // namespace

CNA_STATUS cnaGetIfResources(const char* ifName, CNA_IF_RESOURCES* resources) {
    return when_loaded(ifName && cleared(resources), [&] {
        LOG_DEBUG("cnaGetIfResources( %s ) start", ifName);
        if (!gDemoEnabled)
            return on_node(ifName,
                           [&](const nic::Device& device) { return read_resources(device, *resources); });
        return from_demo_file(ifName, [&](auto read) {
            read("MemoryAddrBase", resources->MemoryAddrBase);
            read("MemoryAddrEnd", resources->MemoryAddrEnd);
            read("IRQ", resources->IRQ);
            read("BusNo", resources->BusNo);
            read("DeviceNo", resources->DeviceNo);
            read("FunctionNo", resources->FunctionNo);
        });
    });
}

CNA_STATUS cnaGetIfFWVersion(const char* ifName, char* version, CNA_UINT32 size) {
    return when_loaded(ifName && size > 7 && cleared(version), [&] {
        return from_driver_info("cnaGetIfFWVersion", ifName, [&](const ethtool_drvinfo& info) {
            safeStrCpy(version, base::field_text(info.fw_version), size);
        });
    });
}

CNA_STATUS cnaGetIfSupportsWOL(const char* ifName, CNA_UINT32* supported) {
    return when_loaded(ifName && cleared(supported), [&] {
        return on_node(ifName, [&](const nic::Device& device) {
            ethtool_wolinfo wol{};
            wol.cmd = ETHTOOL_GWOL;
            if (!device.ethtool(wol)) {
                LOG_WARNING("ioctl SIOCTHTOOL command ETHTOOL_GWOL failed for iface %s with %d", ifName,
                            errno);
                return CNA_STATUS_SYSTEM_CALL;
            }
            LOG_DEBUG("cnaGetIfSupportsWOL(%s) ewolinfo.supported=0x%x, ewolinfo.wolopts=0x%x", ifName,
                      wol.supported, wol.wolopts);
            *supported = wol.supported;
            return CNA_STATUS_OK;
        });
    });
}

CNA_STATUS cnaGetIfDriver(const char* ifName, CNA_IF_DRIVER* driver) {
    return when_loaded(ifName && cleared(driver), [&] {
        if (gDemoEnabled)
            return from_demo_file(ifName, [&](auto read) {
                read("DriverProvider", driver->Provider);
                read("DriverName", driver->Name);
                read("DriverName", driver->Version);  // a port has no key for it
                read("Date", driver->Date);
                driver->Status = 1;
            });
        return from_driver_info("cnaGetIfDriver", ifName, [&](const ethtool_drvinfo& info) {
            const std::string name = base::field_text(info.driver);
            base::set_field(driver->Name, name);
            base::set_field(driver->Version, base::field_text(info.version));
            if (name == "cvge") base::set_field(driver->Provider, MAKER_NAME);
            if (!name.empty()) base::set_field(driver->FileName, name + ".ko");
            driver->Status = 1;
        });
    });
}
