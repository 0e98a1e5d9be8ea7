/*
 * Runs a monitor from start to end. `run_monitor` opens the document and the log, `run_rounds`
 * repeats the monitor's callback with pauses between, and the status goes to the caller and, under
 * XML, into the document. The log object passes through both, so trouble with it can still become
 * the status after the last round. `pace_of` turns stored settings into the numbers that drive the
 * loop.
 */
#include "port/worker/monitor.h"

#include "base/host.h"
#include "core/runtime/command.h"
#include "core/runtime/console.h"
#include "core/runtime/log.h"
#include "report/xml.h"

namespace {

// With three rounds, NotAfterFirst waits after rounds 2 and 3, while NotAfterLast waits after 1
// and 2.
bool pauses_after(const Monitor& monitor, u64 round) {
    const u64 rounds = static_cast<u64>(monitor.pace.rounds);
    if (rounds == 0) return true;
    switch (monitor.pauses) {
        case Pauses::NotAfterFirst:
            return round > 1;
        case Pauses::NotAfterLast:
            return round < rounds;
        default:
            return rounds > 1;
    }
}

int run_rounds(const Monitor& monitor, CsvLog& log) {
    std::optional<XmlPort> element;
    if (monitor.port) element.emplace(monitor.port);
    if (monitor.begin) monitor.begin(log);

    const std::time_t start = base::host::wall_clock();
    int status = 0;
    u64 done = 0;
    // `done` is at least 1 when it is compared, so a `rounds` of 0 is not reached.
    do {
        status = monitor.round(log);
        ++done;
        if (std::optional<int> key = pressed_key(monitor.abort_key, !monitor.pace.rounds)) {
            VTCXLogMessage(kDebug, "ASCII Key No: %d\n", *key);
            if (*key == monitor.abort_key) break;
            if (monitor.on_key) monitor.on_key(*key);
        } else if (pauses_after(monitor, done)) {
            rest(std::chrono::seconds(monitor.pace.seconds));
        }
    } while (done != static_cast<u64>(monitor.pace.rounds) && !interrupted());
    VTCXLogMessage(kDebug, "%s: Finished %lu iterations in %.0f second(s)...", monitor.name, done,
                   std::difftime(base::host::wall_clock(), start));
    return status;
}

}  // namespace

Pace pace_of(const MonitorSettings& settings) {
    const int rounds = settings.get("AP"), seconds = settings.get("SR");
    // The -1 of an unknown key picks the fallbacks 10 and 5; a count of 300 becomes 256.
    Pace pace = {rounds < 0 ? 10 : std::min(rounds, 256), seconds < 0 ? 5 : seconds, ""};
    settings.get("LF", &pace.log_file);
    return pace;
}

int run_monitor(const Monitor& monitor) {
    const bool has_document = command.xml() && monitor.port;
    std::optional<XmlDocument> document;
    if (has_document) document.emplace();
    CsvLog log(monitor.pace.log_file);
    const bool not_opened = log.status() != 0;
    if (not_opened && !has_document) dkmoPrint(log.message());
    int status = run_rounds(monitor, log);
    log.close();
    if (status == 0) status = log.status();
    if (has_document) xml_status({status != 0, log.status() ? std::optional(log.message()) : std::nullopt});
    // The document writes its status and closing tag here; later, the blank line would land inside
    // it.
    document.reset();
    dkmoPrint("");
    if (log.status() && !not_opened && !has_document) dkmoPrint(log.message());
    return status;
}
