#include "iscsimgr/ground/host_queries.h"

#include <fnmatch.h>

#include <charconv>

#include "base/file.h"
#include "base/host.h"
#include "base/text.h"
#include "iscsimgr/ground/trace.h"

namespace iscsi {

namespace {
// Takes the next number off the text, and what ends it unless that is a colon.
u32 take_number(std::string_view& text) {
    text.remove_prefix(std::min(text.find_first_of("0123456789"), text.size()));
    u32 number = 0;
    text.remove_prefix(std::from_chars(text.data(), text.data() + text.size(), number).ptr - text.data());
    if (!text.empty() && text[0] != ':')
        text.remove_prefix(std::min(text.find_first_not_of(' ', 1), text.size()));
    return number;
}

std::optional<std::string> first_printable_run(std::string_view file, const char* pattern) {
    auto printable = [](char c) { return c >= ' ' && c <= '~'; };
    for (auto at = file.begin(); at != file.end();) {
        const auto end = std::find_if_not(at, file.end(), printable);
        if (const std::string run(at, end); fnmatch(pattern, run.c_str(), 0) == 0) return run;
        at = std::find_if(end, file.end(), printable);
    }
    return std::nullopt;
}
}  // namespace

std::optional<u64> seconds_up(std::string_view line) {
    const std::size_t up = line.find("up");
    if (up == line.npos) return std::nullopt;
    line.remove_prefix(up);

    u64 seconds = 0, number = take_number(line);
    while (line.starts_with('d')) {
        seconds += number * 86400;
        number = take_number(line);
    }
    if (line.starts_with(':')) return seconds + number * 3600 + take_number(line) * u64{60};
    return line.starts_with('m') ? seconds + number * 60 : seconds;
}

Status OSD_GetSystemBootTime(FwBootTime& time) {
    constexpr int kNotStarted = 127;
    base::host::RunResult uptime = base::host::run({"uptime"});
    if (uptime.exit_code == kNotStarted) uptime = base::host::run({"/usr/bin/uptime"});
    const auto up = seconds_up(uptime.output.substr(0, std::min<std::size_t>(uptime.output.find('\n'), 79)));
    if (!up) return ISCSI_FAILED;
    time.seconds = static_cast<u32>(static_cast<u64>(base::host::wall_clock()) - *up);
    time.milliseconds = 0;
    return ISCSI_OK;
}

std::optional<std::string> OSD_GetDriverVersionNoIoctl() {
    const std::string release = base::host::identity().system.release;
    const auto module = base::file::read_text(
        base::host::path("/lib/modules/" + release + "/kernel/drivers/scsi/cva7xxx/cva7xxx.ko"));
    // The maker's own driver, else the one that came with the kernel.
    for (const char* pattern : {"*5.??.?\?-d*", "*5.??.??*-k*"})
        if (auto run = module ? first_printable_run(*module, pattern) : std::nullopt) {
            TRACE(kDetails, "OSD_GetDriverVersionNoIoctl: driver version=%.78s.\n", run->c_str());
            return run->substr(0, 78);
        }
    TRACE(kErrors,
          "OSD_GetDriverVersionNoIoctl: Error Exit - Error with System Command2, rcf=0x%x  rcs=0x%x.\n",
          !module, 1);
    return std::nullopt;
}

std::array<u32, 4> version_numbers(std::string_view text) {
    std::array<u32, 4> numbers{};
    const auto pieces = base::tokens(text, " .\n\t");
    for (std::size_t i = 0; i < std::min(pieces.size(), numbers.size()); ++i)
        std::from_chars(pieces[i].data(), pieces[i].data() + pieces[i].size(), numbers[i]);
    return numbers;
}

u32 cvutil_GetDriverVersion(std::string_view text) {
    TRACE(kDetails, "Enter: cvutil_GetDriverVersion\n");
    const auto numbers = version_numbers(text.substr(0, 31));
    const u32 version = numbers[0] * 10000 + numbers[1] * 100 + numbers[2];
    TRACE(kDetails, "Exit: cvutil_GetDriverVersion, ret(revNum)=0x%x\n", version);
    return version;
}

}  // namespace iscsi
