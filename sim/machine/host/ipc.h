// The machine's own System V semaphores and shared segments. They are files in its folder (state/ipc*): its
// processes share them, other machines and the real host see nothing of them.
//
// Faults name the calls semget, semop, semctl, shmget, shmat and shmctl, and give an `errno`.
#pragma once
#include "base/outside/simhost.h"

namespace sim {

extern const SimIpc kIpc;

}  // namespace sim
