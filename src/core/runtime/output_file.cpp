#include "core/runtime/output_file.h"

#include <utility>

#include "base/file.h"
#include "core/runtime/console.h"

bool OutputFile::open(const char* mode) {
    close();
    std::lock_guard lock(guard_);
    file_ = base::file::open(name.c_str(), mode);
    return file_ != nullptr;
}

void OutputFile::add(const std::string& text) {
    std::lock_guard lock(guard_);
    text_ += text;
}

bool OutputFile::write() {
    std::lock_guard lock(guard_);
    if (file_) is_whole_ &= base::file::append(fileno(file_), base::bytes_of(text_));
    text_.clear();
    return is_whole_;
}

bool OutputFile::close() {
    write();
    std::lock_guard lock(guard_);
    const bool is_closed = !file_ || std::fclose(file_.exchange(nullptr)) == 0;
    return std::exchange(is_whole_, true) && is_closed;
}

void OutputFile::leave_to_parent() {
    file_ = nullptr;
    text_.clear();
}

bool OutputFile::has_reader() {
    std::lock_guard lock(guard_);
    return !file_ || ::has_reader(file_);
}
