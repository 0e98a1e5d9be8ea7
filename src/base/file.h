// Files named by users or kept by the system. A write either reaches the disk whole or is reported, and
// follows no link that another user has left in a folder like /tmp.
#pragma once
#include <cstdio>
#include <optional>
#include <string>
#include <vector>

#include "base/bytes.h"
#include "base/forks.h"
#include "base/place.h"
#include "base/thread.h"

namespace base::file {

constexpr u64 kLargest = 409'600'000;  // no file that the system reads is longer

// The whole content; nothing when the file cannot be read to its end or is longer than `most`.
std::optional<std::vector<u8>> read(const std::string& path, u64 most = kLargest);
std::optional<std::string> read_text(const std::string& path, u64 most = kLargest);

// Replaces the file: written beside it under another name, then renamed, so that a full disk leaves the old
// file. A file that exists keeps its mode and owner, unless the new one is only for us; a new one gets `mode`
// without the bits of the umask.
constexpr u32 kOnlyForUs = 0600;
bool replace(const std::string& path, Bytes data, u32 mode = 0644);

// The same for a file whose writers take turns by a lock. When one is killed, the next one clears up:
// meanwhile the new file is "NAME.being_saved", which nobody else uses.
bool replace_in_turn(const std::string& path, Bytes data, u32 mode = 0644);

// Adds to the end of a file, which need not exist. The data stay together, whoever else adds to it meanwhile;
// when they do not all fit, none of them stay.
bool append(const std::string& path, Bytes data);
bool append(int descriptor, Bytes data);   // opened for that, with "a"
bool can_append(const std::string& path);  // as far as can be told without touching the file; else with errno

// As fopen(), also when memory is short.
std::FILE* open(const char* path, const char* mode);

// Makes `to` like `from`: content, mode, owner and times. Its writers take turns, too.
bool copy(const std::string& from, const std::string& to);

// A new file that only we can read, under a name of its own: "PREFIX.q3Xa0z" and the extension. Its name;
// nothing when it cannot be written.
std::optional<std::string> write_temporary(const std::string& prefix, Bytes data,
                                           const std::string& extension = "");

// With those above it: a rescue system may have none of them yet.
void make_folder(const std::string& path);

// Root or the running user owns the file, and nobody else can write it (with `secret`: nor read it).
bool is_ours(const std::string& path, bool secret = false);

// Holds other processes and threads off while a file is read, changed and replaced, so that no change is
// lost. Waits for its turn; a thread may lock a file that it has locked already. Readers need none.
//
// A forked child does not hold it, else it would go on doing so when this process is killed.
enum class Turn { Awaited, OnlyIfFree };
class [[nodiscard]] Lock {
  public:
    explicit Lock(const std::string& path, Turn turn = Turn::Awaited);  // the file need not exist
    ~Lock();
    Lock(const Lock&) = delete;
    Lock& operator=(const Lock&) = delete;
    explicit operator bool() const { return held_; }    // false when its folder cannot be written
    bool is_busy() const { return is_busy_; }           // or when it was to be taken only if it is free
    int descriptor() const { return descriptor_; }      // -1 in an inner scope
    static bool is_held_here(const std::string& path);  // by this thread

  private:
    bool open_file();
    void close_file();
    void leave_to_parent();

    std::optional<StopsWait> stops_wait_;  // until others can have the lock; not while it waits for them
    Place place_;
    std::string name_;     // of the lock's own file, beside the other: a replaced file is another one
    int descriptor_ = -1;  // -1 also when an outer lock of this thread has it
    bool held_ = false, is_busy_ = false;
    const AtForks at_forks_{AtForks::OnStack(), this,
                            [](void* lock) { static_cast<Lock*>(lock)->leave_to_parent(); }};
};

}  // namespace base::file
