// A file that a user names for a load. It is read when it is first needed, and once, however many ports it
// serves.
#pragma once
#include <map>

#include "port/templates/template.h"

class DataFile {
  public:
    DataFile(std::string path) : path_(std::move(path)) {}
    DataFile(std::string path, std::string content)
        : path_(std::move(path)), status_(0), content_(std::move(content)) {}

    const std::string& path() const { return path_; }

    // 0, kFileOpenFailed, kFileReadFailed, or kFileCorrupted for an empty one. After a failure it has
    // neither bytes nor lines.
    int status() const;
    base::Bytes bytes() const;
    const Template& lines(const Dialect& dialect) const;  // the dialect is a constant

  private:
    std::string path_;
    mutable std::optional<int> status_;
    mutable std::string content_;
    mutable std::map<const Dialect*, Template> parsed_;
};

// A template of the installation, which is kept for the rest of the command.
const DataFile& installed_template(const std::string& path);
