// The door through which a simulated machine answers for the operating system. On a real host simhost() is
// null.
#pragma once
#include <sys/utsname.h>

#include "base/types.h"

extern "C" {

struct IpcRights {
    u32 owner, creator;  // user ids; both may change and remove the object
    u32 mode;
};

// Semaphores and shared segments, as base/host_ipc.h tells them.
struct SimIpc {
    int (*get_semaphores)(u32 key, int count, int flags);
    int (*change_semaphore)(int id, int number, int by, u64 wait_us);
    int (*set_semaphore)(int id, int number, int value);
    int (*fill_semaphores)(int id, int first, int second);
    int (*semaphore_value)(int id, int number);
    int (*remove_semaphores)(int id);
    int (*semaphore_rights)(int id, struct IpcRights* rights);
    int (*set_semaphore_rights)(int id, const struct IpcRights* rights);
    int (*get_segment)(u32 key, std::size_t size, int flags);
    void* (*attach_segment)(int id);
    int (*detach_segment)(void* address);
    int (*remove_segment)(int id);
};

struct SimHost {
    u32 version;  // 1
    // The next five answer 1 when the call was theirs (result, or -1 with errno), 0 to leave it to the
    // system.
    int (*open)(const char* path, int flags, int* fd);
    int (*ioctl)(int fd, unsigned long request, void* argument, int* result);
    int (*close)(int fd, int* result);
    int (*make_node)(const char* path, u32 mode, u32 major, u32 minor, int* result);
    int (*run)(const char* const argv[], int kept, void (*out)(void*, const char*, std::size_t),
               void* context, int* exit_code);
    const char* (*path)(const char* fixed_path, char* buffer,
                        std::size_t size);                 // place in the machine's root
    int (*identity)(struct utsname* name, u32* real_uid);  // 0
    u64 (*now_us)(int monotonic);
    u64 (*real_us)(u64 us);                // how long a wait of this length really takes
    void (*waited)(u64 since_us, u64 us);  // the full time has passed since now_us(1) was since_us
    const struct SimIpc* ipc;              // null: the system's
};

extern const struct SimHost* simhost(void) __attribute__((weak, visibility("default")));

}  // extern "C"
