// Partitions, embedded switches and mirroring of a card. The settings outlive the process; which functions
// there are follows from the description.
#include "sim/machine/nic/interface.h"

namespace sim {

namespace {
constexpr u32 kFunctions = CNA_NPAR_FUNCTIONS, kPorts = CNA_NPAR_ESWITCHES;

// Kept on disk as raw bytes. Interface::load drops a file of another size, so a change of size
// brings back the stock settings, while a reordering of the same size would be misread. The first
// three arrays go by PCI function number, `mirroring` by port.
struct Settings {
    cna_bw_t bandwidth[kFunctions];
    cvcnic_esw_prop_t properties[kFunctions];
    cvcnic_esw_policy_t policies[kFunctions];
    cvcnic_npar_pm_t mirroring[kPorts];
    u32 cleared;  // map of the functions whose counters were set back
};

// Used until a card has a stored file: each function may use 0 to 100 of the bandwidth, may change
// its MAC address and may be promiscuous. All else is zero.
Settings stock_settings() {
    Settings settings = {};
    for (u32 i = 0; i < kFunctions; ++i) {
        settings.bandwidth[i] = {0, 100};
        settings.policies[i].mac_addr_change = 1;
        settings.policies[i].promisc_mode = 1;
    }
    return settings;
}

// The state of one request. Handlers change this copy of the settings, and with_record stores it
// only if they succeed.
struct Card {
    const Interface& asked;
    std::vector<CardFunction> functions;
    Settings settings;
    bool writing;

    bool asked_by_management() const { return asked.number("mgmtcap") == NparManagementCapability; }
};

u32 pci_functions(Card& card, cvcnic_pci_cfg_t& record) {
    record = {};
    // Clearing the record also wiped the operation word, so it is set again.
    record.op_type = kNparRead;
    record.npar_cap = 1;
    // Numbers go into all rows, also those without a function, which otherwise stay zero.
    for (u32 i = 0; i < kFunctions; ++i) record.func_cfg[i].func_id = i;
    for (const CardFunction& function : card.functions) {
        // The index is in range because with_record has removed functions from kFunctions upwards.
        cvcnic_pci_func_cfg_t& row = record.func_cfg[function.function];
        row.func_type = function.type;
        row.port_num = function.port;
        row.min_bw = card.settings.bandwidth[function.function].min_bw;
        row.max_bw = card.settings.bandwidth[function.function].max_bw;
        function.mac.store(row.def_mac_addr);
    }
    return 0;
}

u32 partitions(Card& card, cvcnic_npar_cfg_t& record) {
    constexpr u32 kOtherMode = 2, kQueues = 4;
    for (const CardFunction& function : card.functions) {
        if (!maps_function(record.npar_map, function.function)) continue;
        cvcnic_npar_func_cfg_t& row = record.np_cfg[function.function];
        cna_bw_t& bandwidth = card.settings.bandwidth[function.function];
        if (card.writing) {
            // 30 to 20 is refused, and so is a maximum of 101; 100 to 100 passes. Rows before a
            // bad one are already changed in the copy, but the refusal keeps with_record from
            // storing any of them.
            if (row.min_bw > row.max_bw || row.max_bw > 100) return kBadValue;
            bandwidth = {row.min_bw, row.max_bw};
            continue;
        }
        // Only rows that the caller's map names are cleared and filled; the others keep what the
        // caller had there.
        row = {};
        row.func_id = function.function;
        row.port_num = function.port;
        // Storage functions get kOtherMode whatever their `mgmtcap`; for a nic a nonzero `mgmtcap`
        // means management.
        row.op_mode = function.type != kNicFunction        ? kOtherMode
                      : function.record->number("mgmtcap") ? u32{kManagementMode}
                                                           : u32{kPrivilegedMode};
        row.min_bw = bandwidth.min_bw;
        row.max_bw = bandwidth.max_bw;
        row.max_tx_queues = row.max_rx_queues = kQueues;
    }
    return 0;
}

// Any function may write its own row.
u32 eswitch(Card& card, cvcnic_esw_cfg_t& record) {
    constexpr u32 kFilters = 64, kVlans = 16;
    if (record.port_num > kBothEswitches) return kBadValue;
    // A sub-command of 0 asks for both parts.
    const u32 parts = record.sub_cmd != 0 ? record.sub_cmd : kEswitchProperties | kEswitchPolicies;
    // One lambda serves both directions: a write copies the caller's row into the settings, a read
    // copies the settings into the caller's row.
    auto exchange = [&](auto& kept, auto& callers) { card.writing ? kept = callers : callers = kept; };
    for (const CardFunction& function : card.functions) {
        const u32 i = function.function;
        if (function.type != kNicFunction || !maps_function(record.port_map, i)) continue;
        if (record.port_num != kBothEswitches && record.port_num != function.port) continue;
        // Rows of other functions are passed over without a refusal. Comparing addresses works
        // because functions_of_card points to the same records of the description as `asked.nic`.
        if (!card.asked_by_management() && function.record != &card.asked.nic) continue;
        if (parts & kEswitchProperties) exchange(card.settings.properties[i], record.port_prop[i]);
        if (parts & kEswitchPolicies) exchange(card.settings.policies[i], record.port_policy[i]);
    }
    std::ranges::fill(record.max_ucast_filter, kFilters);
    std::ranges::fill(record.max_act_vlan, kVlans);
    return 0;
}

u32 mirroring(Card& card, cvcnic_npar_pm_t& record) {
    if (record.port_num >= kPorts) return kBadValue;
    cvcnic_npar_pm_t& kept = card.settings.mirroring[record.port_num];
    // On a read these two fields are output, so whatever the caller left in them is not checked.
    if (card.writing && (record.src_npar >= kFunctions || record.dest_npar >= kFunctions)) return kBadValue;
    if (card.writing) kept = record;
    // Only these three fields are told, so the caller's operation and port stay as sent. After a
    // write they give back what was just kept.
    record.action = kept.action;
    record.src_npar = kept.src_npar;
    record.dest_npar = kept.dest_npar;
    return 0;
}

u32 version(Card&, cvcnic_npar_ifvers_t& record) {
    record.version = 1;
    return 0;
}

u32 management(Card& card, cvcnic_npar_mcap_t& record) {
    record.mgmt_cap = card.asked.number("mgmtcap");
    return 0;
}

// `id` is a port in eswitch_counters and a function number in function_counters.
cvcnic_esw_mib_t no_counters(u32 id) {
    cvcnic_esw_mib_t block = {};
    block.fp_id = static_cast<u16>(id);
    block.stat_vers = 1;
    block.struct_size = sizeof block;
    return block;
}

// The switch has seen what the function's driver has counted.
void add_counters(Card& card, const CardFunction& function, bool clear, cvcnic_esw_mib_t& block) {
    constexpr std::pair<std::string_view, u64 cvcnic_esw_mib_t::*> kCounters[] = {
        {"rx_pkts", &cvcnic_esw_mib_t::rx_ucast_frames},
        {"rx_bytes", &cvcnic_esw_mib_t::rx_byte_count},
        {"xmit_finished", &cvcnic_esw_mib_t::tx_ucast_frames},
        {"tx_bytes", &cvcnic_esw_mib_t::tx_byte_count},
        {"rx_dropped", &cvcnic_esw_mib_t::rx_drop},
        {"tx_dropped", &cvcnic_esw_mib_t::tx_drop}};
    // The counts in the description do not go back to zero, so a function that was cleared is left
    // out from then on.
    if (function.type != kNicFunction || maps_function(card.settings.cleared, function.function)) return;
    for (const auto& [name, value] :
         Interface{card.asked.session, *function.record, card.asked.card}.counters())
        for (auto [counted, field] : kCounters)
            if (name == counted) block.*field += value;
    // Marked after the adding, so the request that clears still tells the old counts.
    if (clear) card.settings.cleared |= function_bit(function.function);
}

u32 eswitch_counters(Card& card, cvcnic_esw_glb_stats_t& record) {
    for (u32 port = 0; port < kPorts; ++port) {
        // `esw_map` is compared as a port number, not as a bit map. The block of a port that was
        // not asked for stays as it was.
        if (record.esw_map != kBothEswitches && record.esw_map != port) continue;
        record.esw_stats[port] = no_counters(port);
        for (const CardFunction& function : card.functions)
            if (function.port == port)
                add_counters(card, function, record.clear_flag, record.esw_stats[port]);
    }
    return 0;
}

u32 function_counters(Card& card, cvcnic_esw_pstats_t& record) {
    for (const CardFunction& function : card.functions) {
        if (!maps_function(record.func_map, function.function)) continue;
        record.port_stats[function.function] = no_counters(function.function);
        add_counters(card, function, record.clear_flag, record.port_stats[function.function]);
    }
    return 0;
}

template <typename Record>
u32 with_record(u32 (*run)(Card&, Record&), const Interface& interface, const cvcnic_ioctl_data_t& data) {
    // The record type follows from the handler, and the size must match it exactly before the
    // pointer is cast.
    if (!data.ptr || data.size != sizeof(Record)) return kBadValue;
    const u32 operation = *static_cast<const u32*>(data.ptr);
    if (operation != kNparRead && operation != kNparWrite) return kBadValue;

    const std::string name = interface.card.name() + ".partitions";
    // The name is the card's, so all its functions share one file. `before` stays unchanged for
    // the comparison at the end.
    const Settings before = interface.load<Settings>(name).value_or(stock_settings());
    Card card = {interface, functions_of_card(interface), before, operation == kNparWrite};
    // Must come before the handler runs, since handlers use the function number as an index
    // without a check.
    std::erase_if(card.functions,
                  [](const CardFunction& function) { return function.function >= kFunctions; });
    // Any function may ask for its own capability or write to the switch, where eswitch limits it
    // to its own row. The rest, reads of the switch included, needs management.
    const bool for_all = data.cmd == kNparManagement || (data.cmd == kNparEswitch && card.writing);
    if (!for_all && !card.asked_by_management()) return kNotManagement;

    if (u32 refusal = run(card, *static_cast<Record*>(data.ptr))) return refusal;
    // A read with the clear flag also changes the settings, so `cleared` is compared as well as
    // the operation.
    if (card.writing || card.settings.cleared != before.cleared) interface.store(name, card.settings);
    return 0;
}
}  // namespace

u32 run_partition_command(const Interface& interface, cvcnic_ioctl_data_t& data) {
    // R7 answers as if the partition commands did not exist.
    if (interface.family() == kR7) return kUnknownCommand;
    switch (data.cmd) {
        case kNparPciFunctions:
            return with_record(pci_functions, interface, data);
        case kNparPartitions:
            return with_record(partitions, interface, data);
        case kNparEswitch:
            return with_record(eswitch, interface, data);
        case kNparMirroring:
            return with_record(mirroring, interface, data);
        case kNparVersion:
            return with_record(version, interface, data);
        case kNparManagement:
            return with_record(management, interface, data);
        case kNparEswitchCounters:
            return with_record(eswitch_counters, interface, data);
        case kNparFunctionCounters:
            return with_record(function_counters, interface, data);
        default:
            return kUnknownCommand;
    }
}

}  // namespace sim
