// System V semaphores and shared segments. A simulated machine keeps its own, so that machines do not meet
// and nothing stays on the real host. Flags, results and errno as of the system calls.
#pragma once
#include <sys/ipc.h>

#include <chrono>

#include "base/outside/simhost.h"

namespace base::host {

int get_semaphores(u32 key, int count, int flags);  // the set's id, which may be 0
// Is undone when the process ends. Who waits gets the semaphore in his turn, before anybody who asks later;
// it is EAGAIN when he has waited for nothing.
int change_semaphore(int id, int number, int by, std::chrono::microseconds wait = {});
int set_semaphore(int id, int number, int value);
int fill_semaphores(int id, int first, int second);  // both at once, if both are 0; else EAGAIN
int semaphore_value(int id, int number);
int remove_semaphores(int id);
// 0, or -1 with errno.
int semaphore_rights(int id, IpcRights& rights);
int set_semaphore_rights(int id, const IpcRights& rights);  // owner and mode

int get_segment(u32 key, std::size_t size, int flags);  // the segment's id, which may be 0
void* attach_segment(int id);                           // null when it fails
int detach_segment(void* address);
int remove_segment(int id);  // whoever has attached it keeps it

}  // namespace base::host
