// A file that a user names for a load. It is read where it is named, and once, however many ports it serves.
// A pipe or a stalled mount may keep that waiting. So name it before a WritingAdapter begins: one that holds
// the turn to write would keep the whole host waiting.
#pragma once
#include <map>

#include "port/templates/template.h"

class DataFile {
  public:
    DataFile(std::string path);
    DataFile(std::string path, std::string content)  // is not read
        : path_(std::move(path)), status_(0), content_(std::move(content)) {}

    const std::string& path() const { return path_; }
    bool names_a_board = true;  // else it goes to several, which keep their own addresses

    // 0, kFileOpenFailed, kFileReadFailed, or kFileCorrupted for an empty one. After a failure it has
    // neither bytes nor lines.
    int status() const;
    base::Bytes bytes() const;
    const Template& lines(const Dialect& dialect) const;  // the dialect is a constant

  private:
    std::string path_;
    int status_;
    std::string content_;
    mutable std::map<const Dialect*, Template> parsed_;
};

// A template of the installation, which is kept for the rest of the command.
const DataFile& installed_template(const std::string& path);
