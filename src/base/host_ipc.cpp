#include "base/host_ipc.h"

#include <sys/sem.h>
#include <sys/shm.h>

namespace base::host {

namespace {
void* const kNotAttached = reinterpret_cast<void*>(-1);

int semaphore_facts(int id, semid_ds& facts) { return ::semctl(id, 0, IPC_STAT, &facts); }

constexpr SimIpc kSystem = {
    .get_semaphores = [](u32 key, int count,
                         int flags) { return ::semget(static_cast<key_t>(key), count, flags); },
    .change_semaphore =
        [](int id, int number, int by, u64 wait_us) {
            sembuf change{static_cast<u16>(number), static_cast<short>(by),
                          static_cast<short>(SEM_UNDO | (wait_us ? 0 : IPC_NOWAIT))};
            const timespec most{static_cast<time_t>(wait_us / 1'000'000),
                                static_cast<long>(wait_us % 1'000'000 * 1000)};
            return ::semtimedop(id, &change, 1, &most);
        },
    .set_semaphore = [](int id, int number, int value) { return ::semctl(id, number, SETVAL, long{value}); },
    .fill_semaphores =
        [](int id, int first, int second) {
            sembuf fill[] = {{0, 0, IPC_NOWAIT},
                             {1, 0, IPC_NOWAIT},
                             {0, static_cast<short>(first), 0},
                             {1, static_cast<short>(second), 0}};
            return ::semop(id, fill, std::size(fill));
        },
    .semaphore_value = [](int id, int number) { return ::semctl(id, number, GETVAL); },
    .remove_semaphores = [](int id) { return ::semctl(id, 0, IPC_RMID); },
    .semaphore_rights =
        [](int id, IpcRights* rights) {
            semid_ds facts{};
            if (semaphore_facts(id, facts) != 0) return -1;
            *rights = {facts.sem_perm.uid, facts.sem_perm.cuid, facts.sem_perm.mode & 0777u};
            return 0;
        },
    .set_semaphore_rights =
        [](int id, const IpcRights* rights) {
            semid_ds facts{};
            if (semaphore_facts(id, facts) != 0) return -1;
            facts.sem_perm.uid = rights->owner;
            facts.sem_perm.mode = static_cast<decltype(facts.sem_perm.mode)>(rights->mode);
            return ::semctl(id, 0, IPC_SET, &facts);
        },
    .get_segment = [](u32 key, std::size_t size,
                      int flags) { return ::shmget(static_cast<key_t>(key), size, flags); },
    .attach_segment =
        [](int id) {
            void* address = ::shmat(id, nullptr, 0);
            return address == kNotAttached ? nullptr : address;
        },
    .detach_segment = [](void* address) { return ::shmdt(address); },
    .remove_segment = [](int id) { return ::shmctl(id, IPC_RMID, nullptr); },
};

const SimIpc& ipc() { return simhost && simhost()->ipc ? *simhost()->ipc : kSystem; }
}  // namespace

int get_semaphores(u32 key, int count, int flags) { return ipc().get_semaphores(key, count, flags); }
int change_semaphore(int id, int number, int by, std::chrono::microseconds wait) {
    return ipc().change_semaphore(id, number, by, static_cast<u64>(wait.count()));
}
int set_semaphore(int id, int number, int value) { return ipc().set_semaphore(id, number, value); }
int fill_semaphores(int id, int first, int second) { return ipc().fill_semaphores(id, first, second); }
int semaphore_value(int id, int number) { return ipc().semaphore_value(id, number); }
int remove_semaphores(int id) { return ipc().remove_semaphores(id); }
int semaphore_rights(int id, IpcRights& rights) { return ipc().semaphore_rights(id, &rights); }
int set_semaphore_rights(int id, const IpcRights& rights) { return ipc().set_semaphore_rights(id, &rights); }

int get_segment(u32 key, std::size_t size, int flags) { return ipc().get_segment(key, size, flags); }
void* attach_segment(int id) { return ipc().attach_segment(id); }
int detach_segment(void* address) { return ipc().detach_segment(address); }
int remove_segment(int id) { return ipc().remove_segment(id); }

}  // namespace base::host
