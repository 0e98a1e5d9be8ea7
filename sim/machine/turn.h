// A mutex in memory that processes share, as std::scoped_lock takes it.
#pragma once
#include <pthread.h>

#include <cerrno>

namespace sim {

class Turn {
  public:
    void make() {  // what lies there may tell of a holder from before the last boot
        pthread_mutexattr_t kind;
        pthread_mutexattr_init(&kind);
        pthread_mutexattr_setpshared(&kind, PTHREAD_PROCESS_SHARED);
        pthread_mutexattr_setrobust(&kind, PTHREAD_MUTEX_ROBUST);
        pthread_mutex_init(&mutex_, &kind);
        pthread_mutexattr_destroy(&kind);
    }
    // A holder who was killed has left nothing that the next one could not go on with.
    void lock() {
        if (pthread_mutex_lock(&mutex_) == EOWNERDEAD) pthread_mutex_consistent(&mutex_);
    }
    void unlock() { pthread_mutex_unlock(&mutex_); }

  private:
    pthread_mutex_t mutex_;
};

}  // namespace sim
