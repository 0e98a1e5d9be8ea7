// The file of -o. A report goes into it with one write, and each round of a monitor with one: so those of
// several commands stay apart, and none waits for another.
#pragma once
#include <atomic>
#include <cstdio>
#include <string>

#include "base/forks.h"

class OutputFile {
  public:
    bool open(const char* mode);  // as fopen()
    explicit operator bool() const { return file_ != nullptr; }
    void add(const std::string& text);
    bool write();  // these two are false when some of the output is lost
    bool close();
    bool has_reader();

    std::string name;

  private:
    void leave_to_parent();  // a forked child, whose end would write its copy

    base::Guard<> guard_;  // a signal may end the process while the command is at work
    std::atomic<std::FILE*> file_ = nullptr;
    std::string text_;
    bool is_whole_ = true;
    const base::AtForks at_forks_{this,
                                  [](void* file) { static_cast<OutputFile*>(file)->leave_to_parent(); }};
};
