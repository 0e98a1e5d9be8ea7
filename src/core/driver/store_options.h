// The driver's line in the system's module options: "options cva6410 ConfigRequired=1 Bind=0". The file
// belongs to the administrator: single options change in their place, everything else stays as it is.
#pragma once
#include <deque>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "base/file.h"
#include "base/types.h"
#include "core/runtime/writing.h"

// Held from reading to the last write of a change, so that two processes lose nothing. One for the stores and
// options of all drivers, which share the options file. Scopes nest; ask the user nothing inside one.
class DriverStoreLock {
  public:
    DriverStoreLock();
    explicit operator bool() const { return lock_ && *lock_; }

  private:
    std::optional<base::file::Lock> lock_;
};

// Spans a change from its first read to its last message: other processes wait for it, and so does a signal.
// The store's lock always comes first: a signal still ends a process that only waits for its turn.
struct ChangingDriverStore {
    DriverStoreLock lock;
    WritingAdapter writing;
};

// Certainly no file: after any other answer than this, one may be there that cannot be read now.
bool is_missing(const std::string& path);

// A line within its file. Keys end with "=".
class OptionsLine {
  public:
    OptionsLine(std::string& text, std::size_t options) : text_(text), options_(options) {}

    bool has(std::string_view key) const;
    std::optional<i32> number(std::string_view key) const;   // the last one that is a number
    void set(std::string_view key, std::string_view value);  // in its place, else as the last option
    void remove(std::string_view key);
    void insert(std::string_view option);  // as the first option

    // The targets and LUNs that older drivers take from this line.
    bool has_store() const;
    void set_store(std::string_view items);
    void remove_store();

    const std::string& text() const { return text_; }

  private:
    struct Option {
        std::size_t begin, end;
    };
    bool next(Option& option) const;
    template <typename Is>
    void place(Is is, const std::string& option);

    std::string& text_;
    std::size_t options_;  // where they begin, behind the driver's name
};

class OptionsFile {
  public:
    // The first file that exists: the system reads no other. Older drivers have their line in two of the four
    // places only. Without any, it has no name and no lines; nothing when it cannot be read.
    static std::optional<OptionsFile> open(bool older_driver = false);
    static std::string place(bool older_driver = false);  // its name

    bool modprobe_style() const { return path_.find("modprobe") != path_.npos; }
    std::vector<OptionsLine> lines(const std::string& driver);  // nearly always one
    OptionsLine add_line(const std::string& driver);

    // The line, if it has targets and LUNs for an older driver that a current one takes, too: nobody has told
    // it to read its own store. Else an empty text.
    std::string older_store(const std::string& driver);

    // False when the file could not be replaced and is as it was. `keep_old` leaves the old one as FILE.vbak.
    bool save(bool keep_old = false) const;

  private:
    std::string path_;
    std::deque<std::string> text_;  // lines with their ends
};

// Whether the line still carries targets and LUNs for an older driver; and whether the system hands them to a
// current one when it is loaded, or may do so.
bool cvapi_read_old_conf_file(const std::string& driver);
bool is_older_store_in_use(const std::string& driver);

// Tells a current driver on its line to read its own store, and takes out the older one's targets and LUNs,
// in whatever file they stand. 0, or 0x20000078.
u32 cvapi_update_old_conf_file(const std::string& driver);

// Drivers see new options only when the module dependencies are written anew: for the end of every change.
void publish_driver_options();
