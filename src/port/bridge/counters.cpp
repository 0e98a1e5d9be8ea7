// Scripts match the labels and elements, the odd ones too.
#include "port/bridge/counters.h"

#include "base/text.h"

namespace {

class Counters {
  public:
    Counters& heading(const char* label, const char* group) {
        table.push_back({FieldTableEntry::kHeading, std::string("\n") + label, group});
        return *this;
    }
    Counters& add(std::string label, std::string element) {
        table.push_back({FieldTableEntry::kCounter, std::move(label), std::move(element), next_, kSize});
        next_ += kSize;
        return *this;
    }
    FieldTable table;

  private:
    static constexpr u16 kSize = 8;
    u16 next_ = 0;
};

std::string as_element(std::string_view words) {
    std::string name;
    for (std::string_view word : base::tokens(words, " ,\n"))
        name += (name.empty() ? "" : "_") + std::string(word);
    return name;
}

// --- Logical interfaces ---

void add_traffic(Counters& counters, const char* before) {
    counters.add(before + std::string("Number of Packets (Egress)"), "NumberOfPackets_Egress")
        .add("Number of Packets (Ingress)", "NumberOfPackets_Ingress")
        .add("Number of Bytes (Egress)", "NumberOfBytes_Egress")
        .add("Number of Bytes (Ingress)", "NumberOfBytes_Ingress");
}

void add_errors(Counters& counters, const char* before, const char* ingress) {
    counters.add(before + std::string("Number of Errors (Egress)"), "NumberOfErrors_Egress")
        .add(ingress, "NumberOfErrors_Ingress")
        .add("Number of Dropped Packets (Egress)", "NumberOfDroppedPackets_Egress")
        .add("Number of Dropped Packets (Ingress)", "NumberOfDroppedPackets_Ingress");
}

FieldTable interface_table(const char* title, const char* group) {
    Counters counters;
    add_traffic(counters.heading(title, group), "\n");
    add_errors(counters, "\n", "Number of Errors (Ingress)");
    return counters.table;
}

FieldTable cpu_table() {
    Counters counters;
    add_traffic(counters.heading("Number of Packets", "NumberOfPackets"), "");
    add_errors(counters.heading("Number of Errors", "NumberOfErrors"), "", "Number of Errors (Ingress");
    return counters.table;
}

// --- Ports ---

constexpr std::pair<const char*, const char*> kEthernetCounters[] = {
    {"Number of Transmitted Packets < 64 bytes", "NumberofTransmittedPacketsLessThan64bytes"},
    {"Number of Transmitted Packets = 64 bytes", "NumberofTransmittedPacketsEqual64bytes"},
    {"Number of Transmitted Packets <= 127 bytes", "NumberofTransmittedPacketsLessThanOrEqual127bytes"},
    {"Number of Transmitted Packets <= 255 bytes", "NumberofTransmittedPacketsLessThanOrEqual256bytes"},
    {"Number of Transmitted Packets <= 511 bytes", "NumberofTransmittedPacketsLessThanOrEqual512bytes"},
    {"Number of Transmitted Packets <= 1023 bytes", "NumberofTransmittedPacketsLessThanOrEqual1024bytes"},
    {"Number of Transmitted Packets <= 1518 bytes", "NumberofTransmittedPacketsLessThanOrEqual1518bytes"},
    {"Number of Transmitted Packets <= 2047 bytes", "NumberofTransmittedPacketsLessThanOrEqual2047bytes"},
    {"Number of Transmitted Packets <= 4095 bytes", "NumberofTransmittedPacketsLessThanOrEqual4095bytes"},
    {"Number of Transmitted Packets <= 8191 bytes", "NumberofTransmittedPacketsLessThanOrEqual8191bytes"},
    {"Number of Transmitted Packets <= 9215 bytes", "NumberofTransmittedPacketsLessThanOrEqual9215bytes"},
    {"Number of Transmitted Packets >= 9216 bytes", "NumberofTransmittedPacketsLessThanOrEqual9216bytes"},
    {"Total Number of Transmitted Packets (including those with error)",
     "TotalNumberofTransmittedPackets_IncludingThoseWithError"},
    {"Number of Transmitted Bytes for Good Packets", "NumberofTransmittedBytesforGoodPackets"},
    {"Number of Transmitted Good Packets", "NumberofTransmittedGoodPackets"},
    {"Number of Transmitted Unicast Packets", "NumberofTransmittedUnicastPackets"},
    {"Number of Transmitted Multicast Packets", "NumberofTransmittedMulticastPackets"},
    {"Number of Transmitted Broadcast Packets", "NumberofTransmittedBroadcastPackets"},
    {"Number of Transmitted Packets with VLAN tag", "NumberofTransmittedPacketswithVLANtag"},
    {"Number of Transmitted 802.3x Pause Control Packets", "NumberofTransmitted_802_3x_PauseControlPackets"},
    {"Number of Transmitted Per-Priority Pause Packets", "NumberofTransmittedPer-PriorityPausePackets"},
    {"Number of Transmitted Packets with Error", "NumberofTransmittedPacketswithError"},
    {"Number of Received Packets < 64 bytes", "NumberofReceivedPacketsLessThan64bytes"},
    {"Number of Received Packets = 64 bytes", "NumberofReceivedPacketsEqual64bytes"},
    {"Number of Received Packets <= 127 bytes", "NumberofReceivedPacketsLessThanOrEqual127bytes"},
    {"Number of Received Packets <= 255 bytes", "NumberofReceivedPacketsLessThanOrEqual255bytes"},
    {"Number of Received Packets <= 511 bytes", "NumberofReceivedPacketsLessThanOrEqual511bytes"},
    {"Number of Received Packets <= 1023 bytes", "NumberofReceivedPacketsLessThanOrEqual1023bytes"},
    {"Number of Received Packets <= 1518 bytes", "NumberofReceivedPacketsLessThanOrEqual1518bytes"},
    {"Number of Received Packets <= 2047 bytes", "NumberofReceivedPacketsLessThanOrEqual2047bytes"},
    {"Number of Received Packets <= 4095 bytes", "NumberofReceivedPacketsLessThanOrEqual4095bytes"},
    {"Number of Received Packets <= 8191 bytes", "NumberofReceivedPacketsLessThanOrEqual8191bytes"},
    {"Number of Received Packets <= 9215 bytes", "NumberofReceivedPacketsLessThanOrEqual9215bytes"},
    {"Number of Received Packets >= 9216 bytes", "NumberofReceivedPacketsLessThanOrEqual9216bytes"},
    {"Total Number of Received Packets (including those with error)",
     "TotalNumberofReceivedPackets_IncludingThoseWithError"},
    {"Number of Received Bytes for Good Packets", "NumberofReceivedBytesforGoodPackets"},
    {"Number of Received Good Packets", "NumberofReceivedGoodPackets"},
    {"Number of Received Unicast Packets", "NumberofReceivedUnicastPackets"},
    {"Number of Received Multicast Packets", "NumberofReceivedMulticastPackets"},
    {"Number of Received Broadcast Packets", "NumberofReceivedBroadcastPackets"},
    {"Number of Received Packets with VLAN tag", "NumberofReceivedPacketsWithVLANtag"},
    {"Number of Received Oversized Packets with Good CRC", "NumberofReceivedOversizedPacketsWithGoodCRC"},
    {"Number of Received Oversized Packets", "NumberofReceivedOversizedPackets"},
    {"Number of Received Packets Discarded by the MAC", "NumberofReceivedPacketsDiscardedbytheMAC"},
    {"Number of Received Undersized Packets with Good CRC", "NumberofReceivedUndersizedPacketsWithGoodCRC"},
    {"Number of Received Undersized Packets with Bad CRC", "NumberofReceivedUndersizedPacketsWithBadCRC"},
    {"Number of Received Packets with CRC Error", "NumberofReceivedPacketsWithCRCError"},
    {"Number of Received Packets with Length Error", "NumberofReceivedPacketsWithLengthError"},
    {"Number of Received Oversized Packets with Bad CRC", "NumberofReceivedOversizedPacketsWithBadCRC"},
    {"Number of Received 802.3x Pause Control Packets", "NumberofReceived_802_3x_PauseControlPackets"},
    {"Number of Received Per-Priority Pause Packets", "NumberofReceivedPer-PriorityPausePackets"},
};

FieldTable ethernet_table(const char* title, const char* group) {
    Counters counters;
    counters.heading(title, group);
    for (auto [label, element] : kEthernetCounters) counters.add(label, element);
    return counters.table;
}

FieldTable fc_table() {
    Counters counters;
    counters.heading("FC Port Statistics", "FCPortStatistics");
    for (const char* what : {"Frames Received", "Frames Transmitted", "Words Received", "Words Transmitted",
                             "Bad Frames Received", "Bad Frames Transmitted"})
        for (const char* kind : {"Class 2", "Class 3", "Class F", "Other"}) {
            const std::string label = base::format("Number of %s, %s", what, kind);
            const bool stands_apart =
                label.ends_with('2') || label == "Number of Bad Frames Received, Class 3";
            counters.add((stands_apart ? "\n" : "") + label, as_element(label));
        }
    return counters.table;
}

// --- The chip's units ---

struct Unit {
    const char* name;
    const char* counters;          // between commas
    const char* prefix = nullptr;  // of the elements, where it is not the name
};

constexpr char kQueue[] =
    "Correctable Error,Drop ACL,Drop Overrun,Drop Runt,Pop Error,Push Error,Truncate Overrun,Uncorrectable "
    "Error";
constexpr char kEthernet[] = "Drop Overrun,Drop Runt,Truncate Overrun";
constexpr char kEthernetHalf[] = "Correctable Error,Drop ACL,Pop Error,Push Error,Uncorrectable Error";
constexpr char kMemoryErrors[] = "Correctable Errors,Uncorrectable Errors";
constexpr char kMemoryError[] = "Correctable Error,Uncorrectable Error";
constexpr char kIngress[] =
    "Correctable Errors,N0 Drop Overrun,N0 Truncate Overrun,N1 Drop Overrun,N1 Truncate Overrun,Pop "
    "Error,Push Error,"
    "Uncorrectable Error";
constexpr char kCpuIngress[] =
    "Correctable Errors,N0 Drop Overrun,N0 Truncate Overrun,N1 Drop Overrun,N1 Truncate Overrun,Pop "
    "Error,Push Error,"
    "Uncorrectable Error Count";
constexpr char kEgressDrops[] =
    "Learn req Drop,Pkt Drop Cmd,Pkt Drop LIF CFG Invalid,Pkt Drop LIF Map No hit,Pkt Drop Src Bind";
constexpr char kEgressLookups[] =
    "Fwd Lookup No Hit,Pkt Drop FC Multicast,Pkt Drop Invalid FC LIF,Pkt Drop Null PIF";
constexpr char kPauses[] = "RX Per-Priority Pause,RX 802.3x Pause,TX Per-Priority Pause,TX 802.3x Pause";

constexpr Unit kUnits[] = {
    {"CPU TX 0", kQueue},
    {"CPU TX 1", kQueue},
    {"Eth 0", kEthernet, "Eth0"},
    {"Eth 0A", kEthernetHalf, "Eth0A"},
    {"Eth 0B", kEthernetHalf, "Eth0B"},
    {"Eth 1", kEthernet, "Eth1"},
    {"Eth 1A", kEthernetHalf, "Eth1A"},
    {"Eth 1B", kEthernetHalf, "Eth1B"},
    {"FC 0", kQueue},
    {"FC 1", kQueue},
    {"F1", kMemoryErrors},
    {"Egress Queue Packet Buffer", kMemoryErrors, "EgressQueuePacketBuffer"},
    {"Ingress Queue CPU RX0", kCpuIngress},
    {"Ingress Queue CPU RX1", kCpuIngress},
    {"Ingress Queue CPU TX",
     "Correctable Errors,Drop Overrun,Drop Runt,Pop Error,Push Error,Truncate Overrun,Uncorrectable Error"},
    {"Ingress Queue Eth 0A", kIngress},
    {"Ingress Queue Eth 0B", kIngress},
    {"Ingress Queue Eth 1A", kIngress},
    {"Ingress Queue Eth 1B", kIngress},
    {"Ingress Queue FC 0", kIngress},
    {"Ingress Queue FC 1", kIngress},
    {"Ingress Queue F1", kMemoryError},
    {"Ingress Queue N0", kQueue},
    {"Ingress Queue N1", kQueue},
    {"Ingress Queue Packet Buffer", kMemoryError},
    {"Ingress Queue RC", kMemoryError},
    {"Misc MMem", kMemoryError},
    {"Net Egress 0", kEgressDrops},
    {"Net Egress 1", kEgressDrops},
    {"Net Egress 0", kEgressLookups},
    {"Net Egress 1", kEgressLookups},
    {"Host 10 GBE Port 0", kPauses},
    {"Host 10 GBE Port 1", kPauses},
    {"DCE Port 0", kPauses},
    {"DCE Port 1", kPauses},
};

FieldTable asic_table() {
    Counters counters;
    counters.heading("ASIC Port Statistics", "ASICPortStatistics");
    for (const Unit& unit : kUnits)
        for (const std::string& counter : base::split(unit.counters, ','))
            counters.add(unit.name + (", " + counter),
                         as_element((unit.prefix ? unit.prefix : unit.name) + (" " + counter)));
    return counters.table;
}

}  // namespace

const FieldTable& ASICPortStatTable() {
    static const FieldTable table = asic_table();
    return table;
}

const FieldTable& CPU_LIF_StatTable() {
    static const FieldTable table = cpu_table();
    return table;
}

const FieldTable& EthernetLIFStatTable() {
    static const FieldTable table =
        interface_table("Ethernet LIF Port Statistics", "EthernetLIFPortStatistics");
    return table;
}

const FieldTable& FCLIFStatTable() {
    static const FieldTable table = interface_table("FC LIF Statistics", "FCLIFStatistics");
    return table;
}

const FieldTable& EthernetPortStatTable() {
    static const FieldTable table = ethernet_table("Ethernet Port Statistics", "EthernePortStatistics");
    return table;
}

const FieldTable& NSL_PORT_StatTable() {
    static const FieldTable table = ethernet_table("NSL Port Statistics", "NSLPortStatistics");
    return table;
}

const FieldTable& FCPortStatTable() {
    static const FieldTable table = fc_table();
    return table;
}
