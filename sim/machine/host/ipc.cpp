/*
 * Keeps semaphore sets and shared segments in one table, a file that the processes of a machine
 * map together. Each call goes through serve, which holds a Session while it fetches the table,
 * runs the action and afterwards turns its result into a return value and `errno`. Fetching the
 * table also undoes what ended processes did to semaphores. A change that may wait is repeated by
 * in_turn, with a new Session for each try, so that others can act in between. The bytes of a
 * segment lie in a file of its own; the table holds only its size and rights.
 */
#include "sim/machine/host/ipc.h"

#include <fcntl.h>
#include <sys/ipc.h>
#include <sys/mman.h>
#include <unistd.h>

#include <algorithm>
#include <array>
#include <cerrno>
#include <chrono>
#include <thread>

#include "sim/machine/host/clock.h"
#include "sim/machine/host/nodes.h"
#include "sim/machine/machine.h"

namespace sim {

namespace {

constexpr int kMostSemaphores = 4;  // of a set

// A set of semaphores or a segment.
struct Object {
    bool exists;
    u32 key;
    int id;
    u64 size;  // semaphores or bytes
    IpcRights rights;
    std::array<int, kMostSemaphores> values;
};

// Rows have a fixed number and hold no pointers, because each process may map the file at another
// address. A new file is all zeros, which reads as a table without objects.
struct Objects {
    std::array<Object, 64> rows;
    // Counts up and is not set back by a removal, so the id of a removed object does not come to
    // mean a newer one.
    int next_id;

    Object* with_id(int id) {
        auto row = std::ranges::find_if(rows, [&](const Object& o) { return o.exists && o.id == id; });
        return row == rows.end() ? nullptr : &*row;
    }

    SystemResult get(u32 key, u64 size, int flags) {
        for (const Object& row : rows) {
            // IPC_PRIVATE matches no row, so each such call that may create makes a new object.
            if (!row.exists || row.key != key || key == IPC_PRIVATE) continue;
            if ((flags & IPC_CREAT) && (flags & IPC_EXCL)) return {-1, EEXIST};
            // Asking for less than there is will do, asking for more fails: for a set of 2, a size
            // of 0 or 2 gives its id and 3 gives EINVAL.
            return size > row.size ? SystemResult{-1, EINVAL} : SystemResult{row.id};
        }
        if (!(flags & IPC_CREAT)) return {-1, ENOENT};
        auto row = std::ranges::find(rows, false, &Object::exists);
        if (row == rows.end()) return {-1, ENOSPC};
        const IpcRights rights = {geteuid(), geteuid(), static_cast<u32>(flags) & 0777};
        *row = {true, key, next_id++, size, rights, {}};
        return {row->id};
    }

    SystemResult remove(int id) {
        Object* row = with_id(id);
        if (!row) return {-1, EINVAL};
        // Undo rows for this id may remain; the next undo_for finds no semaphore for them and
        // frees them.
        row->exists = false;
        return {};
    }
};

// What is added to a semaphore when a process has ended. The row is free while `by` is 0.
struct Undo {
    pid_t process;
    int id, number, by;
};

struct Table {
    Objects sets, segments;
    std::array<Undo, 64> undos;

    int* semaphore(int id, int number) {
        Object* set = sets.with_id(id);
        return set && number >= 0 && static_cast<u64>(number) < set->size ? &set->values[number] : nullptr;
    }

    // Applies and frees the rows of the processes for which `ended` is true. Rows whose semaphore
    // is gone are freed whoever made them.
    template <typename Ended>
    void undo_for(Ended ended) {
        for (Undo& undo : undos) {
            if (undo.by == 0) continue;
            int* const value = semaphore(undo.id, undo.number);
            if (value && !ended(undo.process)) continue;
            // A semaphore must not fall below 0: a value of 1 with an undo of -3 ends at 0.
            if (value) *value = std::max(*value + undo.by, 0);
            undo.by = 0;
        }
    }
};

void* map_file(int file, u64 size) {
    // Growing a new file fills it with zeros; a file that already has this size keeps its content.
    if (file < 0 || ::ftruncate(file, static_cast<off_t>(size)) != 0) give_up("cannot make shared memory");
    void* address = ::mmap(nullptr, size, PROT_READ | PROT_WRITE, MAP_SHARED, file, 0);
    if (address == MAP_FAILED) give_up("cannot map shared memory");
    return address;
}

// The table as one process has it open. A process shows that it lives by a record lock on the byte that has
// its number: the kernel takes that away however the process ends, and a forked child does not inherit it.
class OpenTable {
  public:
    Table& of(const Machine& machine) {
        if (machine.directory != directory_) move_to(machine);
        // True on first use, after move_to and in a forked child, which must set a lock of its
        // own.
        if (process_ != getpid()) {
            process_ = getpid();
            struct flock mine = byte_of(process_);
            ::fcntl(file_, F_SETLK, &mine);
            table_->undo_for([&](pid_t process) { return process == process_; });  // an earlier one's number
        }
        // Done at each call, so a waiter that keeps asking gets a semaphore soon after its holder
        // has died.
        table_->undo_for([&](pid_t process) { return !lives(process); });
        return *table_;
    }

  private:
    static struct flock byte_of(pid_t process) {
        return {.l_type = F_WRLCK, .l_whence = SEEK_SET, .l_start = process, .l_len = 1, .l_pid = 0};
    }

    bool lives(pid_t process) const {
        struct flock range = byte_of(process);
        // F_GETLK does not report a process's own lock, hence the first test. If the query fails,
        // the process counts as alive, so that nothing is undone too early.
        return process == process_ || ::fcntl(file_, F_GETLK, &range) != 0 || range.l_type != F_UNLCK;
    }

    // Libraries keep the id of their set as long as the process lives. So a test that goes on to a new
    // machine takes the sets along, all free.
    void move_to(const Machine& machine) {
        int file = ::open(machine.place("state/ipc").c_str(), O_RDWR | O_CREAT | O_CLOEXEC, 0600);
        auto* table = static_cast<Table*>(map_file(file, sizeof(Table)));
        if (table_) {
            // The undos are applied to a copy; the old machine's file stays as it is.
            Table left = *table_;
            left.undo_for([](pid_t) { return true; });
            // Only a table that has not yet given out a set takes the old ones. `next_id` comes
            // along, so new ids do not clash with those that libraries keep. Segments stay behind.
            if (table->sets.next_id == 0) table->sets = left.sets;
            ::munmap(table_, sizeof(Table));
            ::close(file_);
        }
        directory_ = machine.directory;
        file_ = file;
        table_ = table;
        // Makes `of` set the lock again, this time on the new file.
        process_ = 0;
    }

    std::string directory_;
    // Stays open while the table is in use: closing it would drop the record lock, and others
    // would take this process for dead.
    int file_ = -1;
    Table* table_ = nullptr;
    pid_t process_ = 0;
};

// Both only within a Session.
OpenTable g_table;
// shmdt is given only an address, but munmap needs the size too.
std::map<void*, u64> g_attached;  // sizes

template <typename Act>
int serve(std::string_view call, Act act) {
    SystemResult result;
    {
        Session session;
        result.error = static_cast<int>(session.serve({.call = call, .frequent = true}, [&] {
            result = act(g_table.of(*session), *session);
            return static_cast<u32>(result.error);
        }));
    }
    if (result.error == 0) return result.value;
    // Set only after the Session has ended, so that its end cannot overwrite the value.
    errno = result.error;
    return -1;
}

SystemResult change(Table& table, int id, int number, int by) {
    int* value = table.semaphore(id, number);
    if (!value) return {-1, EINVAL};
    // Nothing has been changed yet, so the caller can simply try again.
    if (*value + by < 0) return {-1, EAGAIN};
    auto undo = std::ranges::find_if(table.undos, [&, process = getpid()](const Undo& row) {
        return row.by != 0 && row.process == process && row.id == id && row.number == number;
    });
    // A free row has a `by` of 0, so the sum below works for new and old rows alike. Taking 1
    // stores +1; giving it back makes that 0 and frees the row.
    if (undo == table.undos.end()) undo = std::ranges::find(table.undos, 0, &Undo::by);
    // Checked before the value changes: no change goes through without its undo.
    if (undo == table.undos.end()) return {-1, ENOMEM};
    *undo = {getpid(), id, number, undo->by - by};
    *value += by;
    return {};
}

SystemResult set(Table& table, int id, int number, int to) {
    int* value = table.semaphore(id, number);
    if (!value) return {-1, EINVAL};
    // A value that is set outright replaces all earlier changes, so no process may undo its own
    // later.
    for (Undo& undo : table.undos)
        if (undo.id == id && undo.number == number) undo.by = 0;
    *value = to;
    return {};
}

// One waiter of a set asks, as long as he may; the others queue behind him for the byte that has its number.
template <typename Change>
int in_turn(int id, u64 wait_us, Change change_now) {
    // The lock belongs to this one opening of the file, so threads of one process queue up as
    // well. The Session ends with this statement and is not held while waiting.
    const int queue = ::open(Session()->place("state/ipc.queue").c_str(), O_RDWR | O_CREAT | O_CLOEXEC, 0600);
    struct flock place {
        .l_type = F_WRLCK, .l_whence = SEEK_SET, .l_start = id, .l_len = 1, .l_pid = 0
    };
    while (::fcntl(queue, F_OFD_SETLKW, &place) != 0 && errno == EINTR) continue;

    // Time spent in the queue does not count; the wait begins when the turn comes.
    const u64 since = now_us(true);
    const auto end = std::chrono::steady_clock::now() + std::chrono::microseconds(real_length_us(wait_us));
    int result;
    // The first try is made whatever the time. Any error but EAGAIN ends the wait at once.
    while ((result = change_now()) != 0 && errno == EAGAIN && std::chrono::steady_clock::now() < end)
        std::this_thread::sleep_for(std::chrono::microseconds(100));
    const int error = errno;
    // Only a wait that ran out moves the clock. At a scale of 100, a wait of 5,000,000 us asks for
    // 50,000 us and then puts the clock 5 s after `since`.
    if (result != 0 && error == EAGAIN) have_waited(since, wait_us);

    place.l_type = F_UNLCK;  // closing is not enough while a forked child has the descriptor
    ::fcntl(queue, F_OFD_SETLK, &place);
    ::close(queue);
    errno = error;
    return result;
}

std::string segment_file(const Machine& machine, int id) {
    return machine.place("state/ipc.segment" + std::to_string(id));
}

void* attach(int id) {
    void* address = nullptr;
    int result = serve("shmat", [&](Table& table, Machine& machine) -> SystemResult {
        const Object* segment = table.segments.with_id(id);
        if (!segment) return {-1, EINVAL};
        // The first to attach makes the file. The mapping outlives the descriptor, which is closed
        // right away.
        int file = ::open(segment_file(machine, id).c_str(), O_RDWR | O_CREAT | O_CLOEXEC, 0600);
        address = map_file(file, segment->size);
        ::close(file);
        g_attached[address] = segment->size;
        return {};
    });
    // Failure gives a null pointer with `errno` set, not the -1 of the system's shmat.
    return result == 0 ? address : nullptr;
}

}  // namespace

constinit const SimIpc kIpc = {
    .get_semaphores =
        [](u32 key, int count, int flags) {
            return serve("semget", [&](Table& table, Machine&) -> SystemResult {
                if (count < 0 || count > kMostSemaphores) return {-1, EINVAL};
                return table.sets.get(key, static_cast<u64>(count), flags);
            });
        },
    .change_semaphore =
        [](int id, int number, int by, u64 wait_us) {
            auto change_now = [&] {
                return serve("semop", [&](Table& table, Machine&) { return change(table, id, number, by); });
            };
            return wait_us == 0 ? change_now() : in_turn(id, wait_us, change_now);
        },
    .set_semaphore =
        [](int id, int number, int value) {
            return serve("semctl", [&](Table& table, Machine&) { return set(table, id, number, value); });
        },
    .fill_semaphores =
        [](int id, int first, int second) {
            return serve("semop", [&](Table& table, Machine&) -> SystemResult {
                // Both values are tested and set in one Session, so only one of several processes
                // can fill a fresh set. No undo is noted: the values outlast the process.
                int *const one = table.semaphore(id, 0), *const other = table.semaphore(id, 1);
                if (!one || !other) return {-1, EFBIG};
                if (*one != 0 || *other != 0) return {-1, EAGAIN};
                *one = first;
                *other = second;
                return {};
            });
        },
    .semaphore_value =
        [](int id, int number) {
            return serve("semctl", [&](Table& table, Machine&) {
                const int* value = table.semaphore(id, number);
                return value ? SystemResult{*value} : SystemResult{-1, EINVAL};
            });
        },
    .remove_semaphores =
        [](int id) { return serve("semctl", [&](Table& table, Machine&) { return table.sets.remove(id); }); },
    .semaphore_rights =
        [](int id, IpcRights* rights) {
            return serve("semctl", [&](Table& table, Machine&) {
                const Object* set = table.sets.with_id(id);
                if (set) *rights = set->rights;
                return set ? SystemResult{} : SystemResult{-1, EINVAL};
            });
        },
    .set_semaphore_rights =
        [](int id, const IpcRights* rights) {
            return serve("semctl", [&](Table& table, Machine&) {
                Object* set = table.sets.with_id(id);
                // The creator stays as it was; only owner and mode can change.
                if (set) set->rights = {rights->owner, set->rights.creator, rights->mode};
                return set ? SystemResult{} : SystemResult{-1, EINVAL};
            });
        },
    .get_segment =
        [](u32 key, std::size_t size, int flags) {
            return serve("shmget",
                         [&](Table& table, Machine&) { return table.segments.get(key, size, flags); });
        },
    .attach_segment = attach,
    .detach_segment =
        [](void* address) {
            return serve("shmdt", [&](Table&, Machine&) {
                auto attached = g_attached.extract(address);
                return attached ? SystemResult{::munmap(address, attached.mapped())}
                                : SystemResult{-1, EINVAL};
            });
        },
    .remove_segment =
        [](int id) {
            return serve("shmctl", [&](Table& table, Machine& machine) {
                ::unlink(segment_file(machine, id).c_str());
                // Whoever has the segment mapped keeps its memory until detaching, but its id and
                // key are free of it at once.
                return table.segments.remove(id);
            });
        },
};

}  // namespace sim
