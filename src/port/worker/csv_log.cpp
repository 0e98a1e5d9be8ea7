#include "port/worker/csv_log.h"

#include "base/cli_status.h"
#include "base/file.h"
#include "base/host.h"
#include "base/text.h"
#include "core/model/host_info.h"
#include "core/model/ports.h"
#include "core/runtime/log.h"
#include "core/runtime/text.h"

CsvLog::CsvLog(const std::string& setting) {
    std::vector<std::string_view> words = base::tokens(setting, " \t\r\n");
    if (words.empty() || base::same_word(words[0], "N/A")) return;
    name_ = words[0];
    if (!base::same_word(GetFileExtension(name_).value_or(""), "csv")) name_ = with_extension(name_, "csv");
    file_ = base::file::open(name_.c_str(), "w+");
    if (!file_) status_ = kFileOpenFailed;
}

void CsvLog::write(const std::string& text) {
    if (file_) std::fputs(text.c_str(), file_);
}

void CsvLog::close() {
    if (!file_) return;
    bool incomplete = std::ferror(file_) != 0;
    if (std::fclose(std::exchange(file_, nullptr)) != 0 || incomplete) status_ = kLogFileCloseFailed;
}

std::string CsvLog::message() const {
    if (status_ == kFileOpenFailed) return "Unable to open log file (" + name_ + ")!";
    return status_ ? "The log file (" + name_ + ") was not successfully closed!" : "";
}

std::string DisplayAdapterHostInfo(const SDMDevice& port) {
    HostInformation host;
    std::string lines = GetHostInformation(host) == 0 ? "Host Name," + host.HostName + "\n" : "";
    std::string serial_number = GetAdapterSerialNo(&port);
    if (serial_number.empty()) serial_number = GetAdapterSerialNoFromAPIs(&port);
    lines += "Adapter Model," + base::field_text(port.DeviceNodeProperty.Model) + "\n";
    lines += "Serial Number," + serial_number + "\n";
    lines += base::format("Physical Port,%d\n", GetPortIndex(&port));
    // Every second pair has always been in lower case.
    return lines + base::format("WWPN,%02X-%02x-%02X-%02x-%02X-%02x-%02X-%02x\n",
                                NAME_BYTES(port.DevicePortProperty.WWN));
}

std::string sample_time() {
    std::string clock = base::host::time_text("%I:%M:%S %H");  // "%p" would follow the user's language
    constexpr std::size_t kHourAt = 9;
    return clock.substr(0, kHourAt) + (clock.substr(kHourAt) < "12" ? "AM" : "PM");
}
