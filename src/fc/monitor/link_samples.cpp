/*
 * Samples the link error counters of a port and its targets and turns each reading into a chain
 * entry with a verdict. A Sampler serves one sample; what lasts is the caller's LinkSampling,
 * whose baselines and flags decide whether counters appear as read or as a difference. A reading
 * passes through as_shown before it is offered to keep_baseline, and the one-time flags are
 * cleared once the port and its targets are done. The reset functions at the end build a list of
 * zeros or clear the statistics themselves.
 */
#include "fc/monitor/link_samples.h"

#include <bit>

#include "base/text.h"
#include "core/board/board.h"
#include "core/runtime/log.h"
#include "fc/monitor/statistics.h"
#include "port/targets/link_errors.h"
#include "port/targets/lookup.h"
#include "port/worker/csv_log.h"

namespace {

using Counters = LinkStatusEntry::Counters;
using enum LinkStatusEntry::LinkStatus;
enum EntryStatus : i32 { kUnsettled = -1, kNotPresent = 50 };

// Takes the counters over as raw bytes, so it depends on STATISTICS beginning with the same twelve
// words in the same order as Counters.
Counters counters_of(const STATISTICS& read) {
    return base::load_record<Counters>(base::bytes_of_record(read));
}

// A counter below its baseline wraps.
Counters operator-(const Counters& now, const Counters& before) {
    using Words = std::array<u32, 12>;
    // The cast compiles only while Counters has the size of twelve u32, so a new counter needs a
    // larger array here. The subtraction is unsigned: 2 now against a baseline of 5 gives
    // 4294967293.
    Words difference = std::bit_cast<Words>(now);
    std::ranges::transform(difference, std::bit_cast<Words>(before), difference.begin(), std::minus());
    return std::bit_cast<Counters>(difference);
}

// Works for a port and a target alike, as both offer port_id(), node() and port(). The rest of the
// entry, counters included, starts at 0.
template <typename Record>
LinkStatusEntry entry_of(const Record& record, const char* type, u32 loop_id) {
    LinkStatusEntry entry{};
    entry.iLoopID = loop_id;
    record.port_id().store(entry.acPortID);
    record.node().store(entry.acNodeWWN);
    record.port().store(entry.acPortWWN);
    base::set_field(entry.acDevType, type);
    return entry;
}

void judge(LinkStatusEntry& entry, i32 link_status, i32 status, const char* message,
           const std::string& detail = "") {
    entry.iLinkStatus = link_status;
    entry.iStatus = status;
    base::set_field(entry.acLinkStatusMessage, message);
    base::set_field(entry.acStatusDetail, detail);
}

class Sampler {
  public:
    Sampler(const SDMDevice& port, LinkSampling& sampling, bool fcoe)
        : port_(port), sampling_(sampling), fcoe_(fcoe) {}

    // The time is taken once, so the entries of a sample carry the same stamp. The port has to be
    // added first, because readers of the list take the first entry for the port.
    LinkStatusList sample() {
        const std::string time = sample_time();
        LinkStatusList list;
        auto add = [&](LinkStatusEntry entry) {
            base::set_field(entry.acTimeStamp, time);
            base::set_field(entry.acLogTime, time);
            list.append(entry);
        };
        add(port_entry());
        for (const auto& target : *port_.Targets) add(target_entry(*target));
        // These flags hold for one sample. They are cleared only now because every entry above has
        // to see them.
        sampling_.first = sampling_.refresh_current = sampling_.refresh_total = false;
        return list;
    }

  private:
    const char* name() const { return fcoe_ ? "GetFCoELinkStatus" : "GetLinkStatus"; }

    template <typename Record>
    void keep_baseline(const Record& record, const Counters& read) {
        if (!sampling_.first && !sampling_.refresh_total) return;
        VTCXLogMessage(kDebug, "AddLinkStatusToLinkStatusList: Adding %s",
                       base::to_text(record.port()).c_str());
        // try_emplace leaves an existing baseline alone, so taking new ones requires that the map
        // was emptied before.
        sampling_.baselines.try_emplace({record.port(), record.node(), record.port_id()}, read);
    }

    template <typename Record>
    Counters as_shown(const Record& record, const Counters& read) const {
        // A total refresh outranks the other flags. With a baseline of 10 CRC errors and 14 read
        // now, this line gives 14 for a total refresh or when no flag is set; otherwise the
        // difference, 4, is shown.
        if (sampling_.refresh_total || (!sampling_.refresh_current && !sampling_.reset)) return read;
        auto baseline = sampling_.baselines.find({record.port(), record.node(), record.port_id()});
        if (baseline != sampling_.baselines.end()) return read - baseline->second;
        // Without a baseline, a refresh of the current values shows the counters as read, while a
        // reset shows zeros.
        return sampling_.refresh_current ? read : Counters{};
    }

    // Copies the link errors only, so controller, device and traffic counters stay 0. An FCoE port
    // also leaves signal loss and invalid transmission words at 0.
    Counters link_counters(const STATISTICS& read) const {
        Counters link{};
        link.LinkFailureCount = read.LinkFailureCount;
        link.LossOfSyncCount = read.LossOfSyncCount;
        link.PrimitiveSeqProtocolErrorCount = read.PrimitiveSeqProtocolErrorCount;
        link.InvalidCRCCount = read.InvalidCRCCount;
        if (fcoe_) return link;
        link.LossOfSignalCount = read.LossOfSignalCount;
        link.InvalidTransmissionWordCount = read.InvalidTransmissionWordCount;
        return link;
    }

    LinkStatusEntry port_entry() {
        constexpr u32 kOwnLoopId = 128;
        LinkStatusEntry entry = entry_of(port_, "Port", kOwnLoopId);
        STATISTICS statistics{};
        Counters read{};
        // A failed read leaves the counters at 0 and marks the entry kPortNotRead, by which
        // is_read() tells these zeros from real ones.
        if (u32 status = SDGetStatistics(port_.DeviceHandle, 0, &statistics)) {
            VTCXLogMessage(kDebug, "%s: SDGetStatistics failed with error %d (%s)!", name(), status,
                           SDGetErrorString(status));
            judge(entry, kPortNotRead, 0, "Error: Failed to retrieve adapter statistics!");
        } else {
            judge(entry, 0, 0, "Unknown");
            read = link_counters(statistics);
            // A chip that was reset counts from 0 by itself.
            entry.counters = chip_of(port_).reports.resets_link_counters ? read : as_shown(port_, read);
            // The log gets the counters as read, even when the entry shows a difference.
            VTCXLogMessage(kDebug, "%s: %s%s", name(), base::to_text(port_.port()).c_str(),
                           error_line(read).c_str());
        }
        keep_baseline(port_, read);
        return entry;
    }

    LinkStatusEntry target_entry(const SDMTarget& target) {
        LinkStatusEntry entry = entry_of(target, is_present(target) ? "Disk" : "Device", target.TargetLoopID);
        STATISTICS statistics{};
        Counters read{};
        // Absence is settled first, so no query is sent to a target that is not there.
        if (!is_present(target)) {
            judge(entry, kAbsent, kNotPresent, kTargetAbsent, target_absent(target));
        } else if (u32 status = read_link_errors(port_, target, statistics)) {
            judge(entry, kNotRead, kUnsettled, link_query_failure(status), link_query_detail(status, ""));
        } else {
            read = counters_of(statistics);
            const Counters& shown = entry.counters = as_shown(target, read);
            // The verdict rests on the counters as shown, not as read: a target with 10 old CRC
            // errors and a baseline of 10 is a success again. Sequence protocol errors and invalid
            // transmission words do not make an entry an error.
            if (shown.LinkFailureCount || shown.LossOfSyncCount || shown.LossOfSignalCount ||
                shown.InvalidCRCCount)
                judge(entry, kHasErrors, kUnsettled, "Error ", error_line(shown));
            else
                judge(entry, 0, 0, "Success");
        }
        // This also runs for a target that is absent or was not read. If baselines are being
        // taken, it gets one of zeros, and its later differences equal the full counts.
        keep_baseline(target, read);
        return entry;
    }

    static std::string error_line(const Counters& c) {
        return base::format(
            "\tLnkFailure: %u SyncLoss: %u SignalLoss: %u InvalidCRC: %u InvalidTransWordCnt: %u "
            "PriSeqProErrCnt: %u\n",
            c.LinkFailureCount, c.LossOfSyncCount, c.LossOfSignalCount, c.InvalidCRCCount,
            c.InvalidTransmissionWordCount, c.PrimitiveSeqProtocolErrorCount);
    }

    const SDMDevice& port_;
    // Belongs to the caller and must be the same object from one sample to the next, or the
    // baselines are lost.
    LinkSampling& sampling_;
    const bool fcoe_;
};

}  // namespace

LinkStatusList GetLinkStatus(const SDMDevice& port, LinkSampling& sampling) {
    return Sampler(port, sampling, false).sample();
}
LinkStatusList GetFCoELinkStatus(const SDMDevice& port, LinkSampling& sampling) {
    return Sampler(port, sampling, true).sample();
}

LinkStatusList ResetCurrentLinkStatus(const SDMDevice& port) {
    LinkStatusList list;
    judge(list.append(entry_of(port, "Port", port.DevicePortProperty.PortType)), 0, 0, "Unknown");
    for (const auto& target : *port.Targets) {
        // Read only to learn whether the target answers; the values are dropped and the entry
        // keeps its zeros.
        STATISTICS unused{};
        if (is_present(*target) && read_link_errors(port, *target, unused) == SDM_OK)
            judge(list.append(entry_of(*target, "Disk", target->TargetLoopID)), 0, kUnsettled, "");
    }
    return list;
}

// The port's stored statistics are forgotten first, whether or not the chip's own reset then
// succeeds. A chip without that reset makes no library call and gives SDM_OK.
u32 ResetLinkStatus(SDMDevice& port) {
    forget_statistics(port);
    const u32 status =
        chip_of(port).reports.resets_link_counters ? SDResetStatistics(port.DeviceHandle, 0) : SDM_OK;
    if (status)
        VTCXLogMessage(kDebug, "Reset link status failed - %x (%s)", status, SDGetErrorString(status));
    return status;
}
