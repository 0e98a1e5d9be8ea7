#include "port/templates/data_file.h"

#include <unistd.h>

#include "base/cli_status.h"
#include "base/file.h"
#include "core/runtime/per_command.h"

namespace {
constexpr std::size_t kLargestText = 16 << 20;  // no region needs as much
PerCommand<std::map<std::string, DataFile>> templates;
}  // namespace

DataFile::DataFile(std::string path) : path_(std::move(path)) {
    auto read = base::file::read_text(path_);
    status_ = read ? kSuccess : access(path_.c_str(), R_OK) == 0 ? kFileReadFailed : kFileOpenFailed;
    content_ = std::move(read).value_or("");
}

int DataFile::status() const { return status_ == kSuccess && content_.empty() ? kFileCorrupted : status_; }

base::Bytes DataFile::bytes() const {
    return status() == kSuccess ? base::bytes_of(content_) : base::Bytes();
}

const Template& DataFile::lines(const Dialect& dialect) const {
    const bool is_text = content_.size() <= kLargestText;
    return parsed_.try_emplace(&dialect, is_text ? content_ : "", dialect).first->second;
}

const DataFile& installed_template(const std::string& path) {
    return templates->try_emplace(path, path).first->second;
}
