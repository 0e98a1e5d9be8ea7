#include "base/forks.h"

#include <pthread.h>

#include <chrono>
#include <thread>
#include <utility>

namespace base {

class Forks {
  public:
    void add(AtForks& part) {
        [[maybe_unused]] static const int registered = pthread_atfork(prepare, go_on, begin_anew);
        std::scoped_lock guard(guard_);
        part.next_ = first_;
        first_ = &part;
    }
    void remove(AtForks& part) {
        std::scoped_lock guard(guard_);
        AtForks** link = &first_;
        while (*link && *link != &part) link = &(*link)->next_;
        if (*link) *link = part.next_;  // else this is a child, which has forgotten it
    }

  private:
    static void prepare();
    static void go_on();
    static void begin_anew();

    bool hold_all() {
        for (AtForks* each = first_; each; each = each->next_) {
            if (!each->hold_ || (each->held_ = each->hold_(each->object_))) continue;
            let_go_all();
            return false;
        }
        return true;
    }
    void let_go_all() {
        for (AtForks* each = first_; each; each = each->next_)
            if (std::exchange(each->held_, false)) each->let_go_(each->object_);
    }

    std::mutex guard_;  // of the list
    AtForks* first_ = nullptr;
};

namespace {
constinit Forks forks;
}

// All or none, for threads take them in any order. What stays taken for so long is made new in the child.
void Forks::prepare() {
    constexpr std::chrono::microseconds kPause{100};
    constexpr int kTries = 5000;
    for (int tries = 0; tries < kTries; ++tries) {
        forks.guard_.lock();
        if (forks.hold_all()) return;
        forks.guard_.unlock();
        std::this_thread::sleep_for(kPause);
    }
    forks.guard_.lock();
}

void Forks::go_on() {
    forks.let_go_all();
    forks.guard_.unlock();
}

void Forks::begin_anew() {
    forks.let_go_all();
    for (AtForks** link = &forks.first_; AtForks* const each = *link;) {
        each->renew_(each->object_);
        if (each->is_on_stack_)
            *link = each->next_;
        else
            link = &each->next_;
    }
    forks.guard_.unlock();
}

AtForks::AtForks(void* object, Step renew, bool (*hold)(void*), Step let_go)
    : object_(object), renew_(renew), let_go_(let_go), hold_(hold) {
    forks.add(*this);
}
AtForks::~AtForks() { forks.remove(*this); }

}  // namespace base
