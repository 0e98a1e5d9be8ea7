/*
 * Collects what the driver and the host tell of a port: driver version, node names, place on the
 * card and network MAC address. The two property queries clear the caller's record, ask by the
 * port's route and copy the answer over. get_node_property also writes names back into the slot,
 * and then numbers the port in one of two ways, depending on whether it is converged. The MAC
 * address comes from NVRAM, at an offset chosen by model, route and port number.
 */
#include "iscsimgr/port/node.h"

#include "iscsimgr/ground/trace.h"
#include "iscsimgr/route/nvram.h"

namespace iscsi {

namespace {
// A text without a slash changes nothing.
void take_last_component(const std::string& path, std::string& in_slot, char (&in_record)[32]) {
    const std::size_t slash = path.rfind('/');
    if (slash == path.npos) return;
    // The slot is assigned from the 32-byte field and not from the path, so both hold the same
    // text. "/a/b/host3" gives "host3".
    base::set_field(in_record, path.substr(slash + 1));
    in_slot = in_record;
}

Status number_converged_port(Slot& port, HbaNodeProperty& node) {
    const Status status = learn_place_on_board(port);
    // A known place counts for more than the status: if physicalPortNum is set, a failure to learn
    // it again is not reported. While it is negative, the node's numbers stay 0.
    if (port.physicalPortNum < 0) return status;
    node.PhysicalPort = static_cast<u16>(port.physicalPortNum);
    node.PhysicalPortCount = static_cast<u16>(port.PhysPortCount);
    node.PciFunction = static_cast<u16>(port.pciFunctionNum);
    node.IscsiFunctionCount = static_cast<u16>(port.NumIscsiPciFuncs);
    return ISCSI_OK;
}

Status number_first_generation_port(const Slot& port, HbaNodeProperty& node) {
    bool first = false;
    if (Status status = is_first_port(port, first)) return status;
    node.PhysicalPort = first ? 0 : 1;
    node.PciFunction = first ? 1 : 3;
    node.PhysicalPortCount = node.IscsiFunctionCount = 2;
    // The model text decides the count: one that contains "7650" gives 1 port and 1 function
    // instead of 2 and 2.
    for (const char* single_port : {"7610", "7650", "7660"})
        if (port.OEMModelStr.find(single_port) != std::string::npos)
            node.PhysicalPortCount = node.IscsiFunctionCount = 1;
    return ISCSI_OK;
}
}  // namespace

Status get_driver_property(const Slot& port, HbaDriverProperty& driver) {
    DriverInfoRecord record{};
    driver = {};
    // Set before the query, so the route is known even when the driver does not answer.
    driver.isLowLevel = port.isTDRAPIMode;
    if (Status status =
            ask(port, both_ways(EXT_CC_QUERY, EXT_SC_QUERY_DRIVER, record), tdr::GetDriverInfo, &record))
        return status;
    base::set_field(driver.Version, base::field_text(record.version));
    base::store_bytes(room_of(driver), offsetof(HbaDriverProperty, driverWords128), record.attributes);
    return ISCSI_OK;
}

Status get_node_property(Slot& port, HbaNodeProperty& node) {
    DriverNodeRecord record{};
    node = {};
    if (Status status = ask(port, both_ways(EXT_CC_QUERY, EXT_SC_QUERY_HBA_ISCSI_NODE, record),
                            tdr::GetISCSIHBANode, &record))
        return FAIL(status, kErrors, "SDGetHbaDeviceNodePropertyiSCSI: query iscsi node failed, rc = %#x\n",
                    status);
    base::set_field(node.DevicePath, base::field_text(record.path));
    node.driverWord128 = record.port;
    copy_field(node.Address.address, record.address.bytes);
    node.Address.addressType = record.address.type;
    copy_field(node.iSCSIName, record.name);
    copy_field(node.Alias, record.alias);
    node.driverWord438 = record.word438;

    TRACE(kDetails, "\nSDGetHbaDeviceNodePropertyiSCSI(), OSDeviceName=%s, phys_path=%s \n",
          port.OSDeviceName.c_str(), port.phys_path.c_str());
    // The two names have different sources: PCI_ID comes from the path already in the slot,
    // DevicePath from the one the driver has just reported.
    take_last_component(port.phys_path, port.PCI_ID, node.PCI_ID);
    TRACE(kDetails, "SDGetHbaDeviceNodePropertyiSCSI(), globalDevice[Device].PCI_ID=%s, StrLen=%zu\n",
          port.PCI_ID.c_str(), port.PCI_ID.size());
    TRACE(kDetails, "SDGetHbaDeviceNodePropertyiSCSI(), DeviceName.DevicePath=%s  \n", node.DevicePath);
    take_last_component(node.DevicePath, port.DevicePath, node.HostName);
    TRACE(kDetails, "SDGetHbaDeviceNodePropertyiSCSI(), DevicePath=%s, StrLen=%zu\n", port.DevicePath.c_str(),
          port.DevicePath.size());

    return port.converged() ? number_converged_port(port, node) : number_first_generation_port(port, node);
}

Status get_network_mac(Slot& port, i32 number, u8* mac) {
    constexpr u32 kNetworkMac = 494;
    const bool has_one_mac = port.hbaModel == ISCSI_MODEL_7610;
    // Relative to its own function the driver finds the iSCSI address, which is the next one.
    const bool by_own_function = number < 0 && !port.isTDRAPIMode && !has_one_mac;
    if (number < 0) {
        // The outcome is not checked. A number other than 1, negative ones included, leads to the
        // first port's offset below.
        learn_port_number(port);
        number = port.physicalPortNum;
    }
    // By the driver's route, number 0 reads at 494 and number 1 at 494 + kNvramPortDistance; a
    // negative number reads at 494 with kNvramOfOwnFunction set, and needs no port number.
    const u32 offset = has_one_mac       ? nvram_places(port.hbaModel).first_mac
                       : by_own_function ? kNvramOfOwnFunction | kNetworkMac
                                         : kNetworkMac + (number == 1 ? kNvramPortDistance : 0);

    if (Status status = status_of(read_nvram(port, offset, {mac, 6}),
                                  {"SDGetNetworkMac: SetPassthru failed, rc = %#x\n",
                                   "SDGetNetworkMac: GetPassthru failed, rc = %#x\n"}))
        return status;
    // The address read was the iSCSI one, which is one higher: a last byte of 0x0F becomes 0x0E.
    if (by_own_function) --mac[5];
    return ISCSI_OK;
}

}  // namespace iscsi
