#include "sim/machine/host/stock_files.h"

#include <arpa/inet.h>

#include <filesystem>
#include <set>

#include "base/maker.h"
#include "base/text.h"
#include "sim/machine/machine.h"

namespace sim {

namespace {
using base::format;

struct Root {
    std::string directory;

    void add(const std::string& path, std::string_view text) const {
        const std::filesystem::path place = directory + path;
        if (std::filesystem::exists(place)) return;
        std::filesystem::create_directories(place.parent_path());
        write_file(place, base::bytes_of(text));
    }
    void add_directory(const std::string& path) const {
        std::filesystem::create_directories(directory + path);
    }
};

void add_host_files(const Root& root, const Record& host) {
    std::string system(host.text("sysname")), release(host.text("release")),
        distribution(host.text("distribution"));
    root.add("/proc/sys/kernel/ostype", system + "\n");
    root.add("/proc/sys/kernel/osrelease", release + "\n");
    root.add(base::contains_word(distribution, "suse") ? "/etc/SuSE-release" : "/etc/redhat-release",
             distribution + "\n");
    for (const char* empty : {"/etc/resolv.conf", "/etc/modprobe.conf", "/etc/agent.properties"})
        root.add(empty, "");
    for (const char* directory :
         {"/var/log", "/var/lock", "/var/adm", "/tmp", "/dev", "/opt/Corvane_Corporation/FW_Dumps"})
        root.add_directory(directory);
}

// Interfaces as the kernel lists them: counters, addresses and routes.
void add_network_files(const Root& root, Description& description) {
    const bool suse = base::contains_word(description.only("host").text("distribution"), "suse");
    const std::string configurations =
        suse ? "/etc/sysconfig/network/ifcfg-" : "/etc/sysconfig/network-scripts/ifcfg-";
    std::string counters =
        "Inter-|   Receive                                                |  Transmit\n"
        " face |bytes    packets errs drop fifo frame compressed multicast|"
        "bytes    packets errs drop fifo colls carrier compressed\n";
    std::string routes =
        "Iface\tDestination\tGateway \tFlags\tRefCnt\tUse\tMetric\tMask\t\tMTU\tWindow\tIRTT\n";
    std::string ipv6;
    u32 index = 1;
    for (const Record* nic : description.all("nic")) {
        const std::string name(nic->text("ifname")), ip(nic->text("ip")), mask(nic->text("mask"));
        ++index;
        counters += format(
            "%6s:       0       0    0    0    0     0          0         0        0       0    0    "
            "0    0     0       0          0\n",
            name.c_str());
        in_addr address{}, net{};
        if (inet_pton(AF_INET, ip.c_str(), &address) == 1 && inet_pton(AF_INET, mask.c_str(), &net) == 1)
            routes += format("%s\t%08X\t00000000\t0001\t0\t0\t0\t%08X\t0\t0\t0\n", name.c_str(),
                             address.s_addr & net.s_addr, net.s_addr);
        auto mac = nic->named<base::Mac>("mac").bytes;
        if (nic->text("link") == "up")  // the address that each interface gives itself
            ipv6 += format("fe80000000000000%02x%02x%02xfffe%02x%02x%02x %02x 40 20 80 %8s\n", mac[0] ^ 2,
                           mac[1], mac[2], mac[3], mac[4], mac[5], index, name.c_str());
        root.add(configurations + name,
                 format("DEVICE=%s\nBOOTPROTO=none\nIPADDR=%s\nNETMASK=%s\nONBOOT=yes\n", name.c_str(),
                        ip.c_str(), mask.c_str()));
        root.add("/sys/class/net/" + name + "/device/vendor",
                 format("0x%04x\n", nic->number("device") == 0x0100 ? NicChipVendorId : MakerPciVendorId));
    }
    // The tools that write network flash from a console beside the VMkernel.
    for (const char* tool : {"frflash", "cvflash"}) root.add("/usr/lib/vmware/bin/" + std::string(tool), "");
    root.add("/proc/net/dev", counters);
    root.add("/proc/net/route", routes);
    root.add("/proc/net/if_inet6", ipv6);
}

void add_pci_list(const Root& root, Description& description) {
    std::string list;
    for (const char* kind : {"fcport", "nic", "iscsi"})
        for (const Record* function : description.all(kind)) {
            const Record* card = description.find("card", function->text("card"));
            if (!card) continue;
            u64 device = function->number("device");
            list += format("%02x%02x\t%04x%04x\t0\n", static_cast<u32>(card->number("bus")),
                           static_cast<u32>(card->number("slot") * 8 + function->number("function")),
                           device == 0x0100 ? NicChipVendorId : MakerPciVendorId, static_cast<u32>(device));
        }
    root.add("/proc/bus/pci/devices", list);
}

// The module in which the FC driver keeps its options: a chain of named values inside an object file.
std::string configuration_module(const std::string& driver) {
    constexpr std::size_t kRoomForOptions = 300'000;
    std::string table;
    auto entry = [&](std::string_view name, std::string_view value, std::size_t next) {
        std::vector<u8> bytes(std::max<std::size_t>(next, 25));
        base::store_text(bytes, 0, name);
        base::store_le32(bytes, 16, static_cast<u32>(next));
        base::store_text(bytes, 24, value);
        table.append(bytes.begin(), bytes.end());
    };
    entry("\x07<CoNfIg\x07NaMe>\x07", "\x07<cOnFiG\x07vAlUe>\x07", 64);
    entry("\x07<cOnFiG\x07iD>\x07", driver + "_conf", 64);
    entry("OPTIONS", "", 24 + kRoomForOptions + 4);
    entry(
        "\x07<EnD\x07"
        "cOnFiG>\x07",
        "", 0);
    return std::string(512, '\0') + table + std::string(512, '\0');
}

void add_driver_files(const Root& root, Description& description) {
    const std::string drivers =
        "/lib/modules/" + std::string(description.only("host").text("release")) + "/kernel/drivers/scsi/";
    std::set<std::string> modules;
    for (const Record* port : description.all("fcport")) modules.emplace(port->text("module"));
    for (const std::string& module : modules)
        if (!module.empty())
            root.add(drivers + (module == "cva6xxx" ? "cva6xxx/cva6xxx_conf.ko" : module + "_conf.o"),
                     configuration_module(module));

    bool has_iscsi = false;
    for (const Record* port : description.all("iscsi")) {
        has_iscsi = true;
        const std::string node(port->text("node"));
        root.add(
            format("/sys/class/scsi_host/host%s/device/fw_dump", std::string(port->text("hostno")).c_str()),
            "");
        root.add("/sys/class/" + node + "/" + node + "/dev", "250:0\n");
    }
    if (!has_iscsi) return;
    root.add("/lib/udev/cva7xxx.sh", "#!/bin/sh\n");
    root.add(drivers + "cva7xxx/cva7xxx.ko", std::string(4, '\0') + "5.04.01-d03" + std::string(4, '\0'));
}

// A VMkernel lists its driver nodes in one directory.
void add_vmkernel_nodes(const Root& root, Description& description) {
    if (description.only("host").text("sysname") != "VMkernel") return;
    for (const Record* nic : description.all("nic"))
        root.add("/vmfs/devices/char/vmkdriver/" + std::string(nic->text("ifname")), "");
    for (const Record* port : description.all("iscsi"))
        root.add("/vmfs/devices/char/vmkdriver/" + std::string(port->text("node")), "");
}
}  // namespace

void make_stock_files(const std::string& directory, Description& description) {
    const Root root = {directory};
    add_host_files(root, description.only("host"));
    add_network_files(root, description);
    add_pci_list(root, description);
    add_driver_files(root, description);
    add_vmkernel_nodes(root, description);
}

}  // namespace sim
