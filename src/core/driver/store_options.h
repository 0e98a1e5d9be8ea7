// The driver's line in the system's module options: "options cva6410 ConfigRequired=1 Bind=0". The file
// belongs to the administrator: single options change in their place, everything else stays as it is.
#pragma once
#include <optional>
#include <string>
#include <string_view>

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

// The options of one driver, read as the module loader reads them: several lines count as one, and the last
// value of an option holds. Keys end with "=".
class OptionsFile {
  public:
    // The first file that exists: the system reads no other. Older drivers have their line in two of the four
    // places only. Without any, it has no name and no options; nothing when it cannot be read.
    static std::optional<OptionsFile> open(const std::string& driver, bool older_driver = false);
    static std::string place(bool older_driver = false);  // its name

    bool modprobe_style() const { return path_.find("modprobe") != path_.npos; }
    bool has_line() const;  // of the driver; the first option that is added brings one
    bool has(std::string_view key) const;
    std::optional<i32> number(std::string_view key) const;  // the last one that is a number

    // An option changes where its value counts, and a new one is the last; or the first.
    void set(std::string_view key, std::string_view value);
    void insert(const std::string& option);
    void remove(std::string_view key);

    // The targets and LUNs that older drivers take from their line; a current one does so, too, as long as
    // nobody has told it to read its own store. Else an empty text.
    std::string older_store() const;
    std::string store_in_use() const;
    void set_store(std::string_view items);
    void remove_store();

    // False when the file could not be replaced and is as it was. `keep_old` leaves the old one as FILE.vbak.
    bool save(bool keep_old = false) const;

  private:
    struct Options;
    Options options() const;
    template <typename Is>
    void place_option(Is is, const std::string& wanted);
    void add(const std::string& option, bool first);

    std::string driver_, path_, text_;
};

// Whether the system hands an older driver's targets and LUNs to a current one when it is loaded, or may do
// so.
bool is_older_store_in_use(const std::string& driver);

// Tells a current driver on its line to read its own store, and takes out the older one's targets and LUNs,
// in whatever file they stand. 0, or 0x20000078.
u32 cvapi_update_old_conf_file(const std::string& driver);

// Drivers see new options only when the module dependencies are written anew: for the end of every change.
void publish_driver_options();
