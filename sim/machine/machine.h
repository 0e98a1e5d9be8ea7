// One machine: a folder with its description and all that outlives a process. Every call from outside runs in
// a Session, which keeps other threads and processes away, so that each sees at once what another has
// changed.
#pragma once
#include <atomic>
#include <functional>
#include <map>
#include <memory>
#include <mutex>
#include <optional>
#include <string>

#include "sim/machine/card/flash.h"
#include "sim/machine/fc/ports.h"
#include "sim/machine/turn.h"

namespace sim {

// What the call log tells of a call, and what tells the calls of one fault record from others.
struct Request {
    std::string_view call;
    std::string on = {};    // name of a record
    std::string item = {};  // region or item in hexadecimal, or a path
    std::optional<u64> size = {}, option = {};
    bool frequent = false;  // logged only when the host record says so (logregs)
};

// Does work that puts values of the description into fields and file names, and gives up when they do not
// fit.
void with_description(std::string_view what, const std::function<void()>& work);

// Open handles of one library, by the names of their ports.
struct Handles {
    std::map<u32, std::string> ports;
    u32 opened = 0;
    std::map<std::string, u32> refused;  // how often each port was "not ready yet"
};

// Numbers that all processes share without asking for the machine (state/clock).
struct Marks {
    u64 calls;      // lines of the call log
    i64 wall;       // added to the real time of day, microseconds
    u64 lead;       // waits that did not take their full length, microseconds
    u32 has_files;  // root/ has been filled
    Turn turn;      // held by the process that has the machine
};

class NicChip;

// The LUNs of a target, in the order of the description.
struct Luns {
    std::vector<Record*> all;
    std::map<u64, Record*> numbered;
};

// The PHY of a port while it is being loaded.
struct Phy {
    enum class Stage {
        Running,
        FirstKnock,
        SecondKnock,
        BootLoader,
        Loading,
        Validated
    } stage = Stage::Running;
    std::map<u16, std::vector<u8>> blocks = {};
    u32 errors = 0;
    u8 board_status = 0x10;
};

class Machine {
  public:
    explicit Machine(const std::string& directory);
    ~Machine();
    Machine(const Machine&) = delete;
    Machine& operator=(const Machine&) = delete;

    static Machine& in_use();

    // A place in the machine's folder; the folders above it exist.
    std::string place(const std::string& relative) const;

    const std::string directory;
    Marks* marks;
    std::atomic<u64> scale = 1;  // how many times shorter than told waits really are
    Description description;
    std::vector<Port> ports;  // by instance
    void renumber() { ports = number_ports(description); }
    std::vector<Record*> faults;
    const Luns& luns_of(const std::string& target) const;
    Record* find_lun(const std::string& target, u64 number) const;  // null when there is none

    std::map<std::pair<std::string, u32>, Chip> chips;  // by card and number, as they are asked for
    Handles fc, hba, tdr;
    std::map<std::string, std::vector<u8>> mailboxes;           // of iSCSI ports: the last reply
    std::map<std::string, std::vector<u8>> echo_buffers;        // of targets
    std::map<std::string, u32> flash_sessions;                  // by card
    std::map<std::string, std::shared_ptr<NicChip>> nic_chips;  // by card: as this process reaches them
    std::map<std::string, Phy> phys;                            // by port

    // Rises when the description changes: for those who keep something of it and do not ask for the machine.
    static inline std::atomic<u64> edition = 1;
    static std::recursive_mutex threads;  // the lock of the folder does not hold threads of one process apart

  private:
    friend class Session;
    struct Stamp {
        u64 inode = 0;
        i64 size = 0, seconds = 0, nanoseconds = 0;
        bool operator==(const Stamp&) const = default;
    };
    Stamp stamp() const;
    void load_if_changed();
    void number_luns();
    void save();
    void map_marks();

    std::map<std::string, Luns> luns_;  // by target
    Stamp read_;                        // of the description as it was read or written last
    int sessions_ = 0;                  // of the thread that has the machine
    int folder_;                        // every call looks at the description: from here the way is short
    int lock_;                          // says that this process uses the folder
    int log_;
};

class Session {
  public:
    Session();
    ~Session();
    Session(const Session&) = delete;
    Session& operator=(const Session&) = delete;

    Machine* operator->() const { return &machine_; }
    Machine& operator*() const { return machine_; }

    // Answers one call: acts, unless a fault record answers in its place, and logs it.
    u32 serve(const Request& request, const std::function<u32()>& act);

    void changed() { changed_ = true; }  // the description is written when the session ends
    void remark(std::string text) { remark_ = std::move(text); }  // at the end of the log line
    // How many of the bytes asked for a fault lets through.
    std::size_t let_through(std::size_t size) const { return std::min<std::size_t>(size, limit_); }
    // Whether the last call was answered by a fault's `errno`, not by a status.
    bool failed_with_errno() const { return with_errno_; }

  private:
    struct Fault {
        std::optional<u32> answer;
        bool after, kill;
    };
    std::optional<Fault> fault(const Request& request);
    void log(const Request& request, u32 result) const;

    Machine& machine_;
    bool changed_ = false;
    bool with_errno_ = false;
    std::string remark_;
    u64 limit_ = ~u64{0};
};

std::string hex(u64 number);  // "0x1c"

// A file written in one piece; whoever reads it sees the old or the new content.
void write_file(const std::string& path, base::Bytes data);

}  // namespace sim

extern "C" {
// Closes the machine in use; the next call begins with the one in this folder.
void sim_use(const char* directory);
}
