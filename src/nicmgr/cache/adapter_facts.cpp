#include "nicmgr/cache/adapter_facts.h"

#include "base/text.h"
#include "nicmgr/backend/port_cache.h"
#include "nicmgr/ground/addresses.h"
#include "nicmgr/ground/chips.h"
#include "nicmgr/ground/trace.h"

using base::field_text;
using base::set_field;

void take_node_facts(const DEVICENODEPROPERTY& node, CNA_ADAPTER_PROPERTIES& adapter) {
    adapter.NodeWWN = address_at<CNA_WWN>(node.WWN);
    set_field(adapter.Manufacturer, field_text(node.Manufacturer));
    set_field(adapter.Model, field_text(node.Model));
    set_field(adapter.SerialNumber, field_text(node.SerialNumber));
    set_field(adapter.OptionRomVersion, field_text(node.OptionRomVersion));
}

void take_fcoe_versions(const DEVICENODEPROPERTY& node, CNA_ADAPTER_PROPERTIES& adapter) {
    set_field(adapter.FCoEDriverVersion, field_text(node.DriverVersion));
    set_field(adapter.FCoEFWVersion, field_text(node.FirmwareVersion));
    char version[sizeof adapter.FCSDMAPIVersion] = {};
    if (u32 status = sdSDGetVersion(version, sizeof version))
        return LOG_INFO("sdSDGetVersion returned error %d:%s", WITH_FC_TEXT(status));
    set_field(adapter.FCSDMAPIVersion, base::trim_end(field_text(version)));
}

void take_chip_facts(const CHIPPROPERTY& chip, CNA_ADAPTER_PROPERTIES& adapter) {
    const PciIds ids = reported_ids(chip);
    adapter.VendorID = ids.vendor;
    adapter.DeviceID = ids.device;
    adapter.SubVendorID = ids.sub_vendor;
    adapter.SubSystemID = ids.subsystem;
    if (!isKallorDevice(chip.DeviceID) || (chip.ChipType != 1 && chip.ChipType != 2)) return;
    set_field(adapter.ChipVersion, chip.ChipType == 1 ? "A0" : "A1");
    base::store_le16(adapter.reserved1, 0, chip.ChipType);
}

void take_driver_facts(const char* ifname, CNA_ADAPTER_PROPERTIES& adapter) {
    CNA_IF_DRIVER driver;
    if (cnaGetIfDriver(ifname, &driver)) return LOG_DEBUG("cnaGetIfDriver( %s ), failed", ifname);
    set_field(adapter.DriverVersion, driver.Version);
    set_field(adapter.DriverDescription, driver.FileName);
    set_field(adapter.DriverName, driver.Name);
}

std::string reformat_version(const std::string& text, const char* pattern) {
    int major, minor, sub;
    return std::sscanf(text.c_str(), "%9d.%9d.%9d", &major, &minor, &sub) == 3
               ? base::format(pattern, major, minor, sub)
               : text;
}

std::optional<std::string> flash_version_text(const std::string& digits) {
    int major, minor, sub;
    if (std::sscanf(digits.c_str(), "%2d%2d%2d", &major, &minor, &sub) != 3) return std::nullopt;
    return base::format("%d.%d.%2.2d", major, minor, sub);
}
