// The file into which a monitor copies what it shows.
#pragma once
#include <cstdio>
#include <string>

#include "core/board/device.h"

class CsvLog {
  public:
    // The first word of the setting names the file, which gets the extension "csv" and is emptied; "N/A":
    // none.
    explicit CsvLog(const std::string& setting);
    ~CsvLog() { close(); }
    CsvLog(const CsvLog&) = delete;
    CsvLog& operator=(const CsvLog&) = delete;

    explicit operator bool() const { return file_; }
    void write(const std::string& text);  // nothing without a file
    void close();

    // Not 0 when the file could not be opened, or after close() lacks something; then the message tells
    // which.
    int status() const { return status_; }
    std::string message() const;

  private:
    std::string name_;
    std::FILE* file_ = nullptr;
    int status_ = 0;
};

// The lines with which a log begins: host, board and port.
std::string DisplayAdapterHostInfo(const SDMDevice& port);

// The local time as all monitors tell it: "01:05:09 PM".
std::string sample_time();
