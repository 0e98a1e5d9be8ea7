// A host program may fork at any moment. The child has none of the other threads, so what these held would
// stay taken for ever: there it is made new. No fork waits for the end of somebody's work.
#pragma once
#include <mutex>
#include <new>

namespace base {

// The part that an object has in every fork. It is the object's last member: a thread may fork while another
// makes or destroys the object.
class AtForks {
  public:
    using Step = void (*)(void* object);

    // `renew` is for the child, and must not allocate memory. `hold` comes before the fork, and is false
    // while it cannot be; `let_go` follows in both processes.
    AtForks(void* object, Step renew, bool (*hold)(void* object) = nullptr, Step let_go = nullptr);
    // For an object on a thread's stack: the child renews it and forgets it, for its own threads will have
    // their stacks there.
    struct OnStack {};
    AtForks(OnStack, void* object, Step renew) : AtForks(object, renew) { is_on_stack_ = true; }
    ~AtForks();
    AtForks(const AtForks&) = delete;
    AtForks& operator=(const AtForks&) = delete;

  private:
    friend class Forks;

    void* const object_;
    const Step renew_, let_go_;
    bool (*const hold_)(void* object);
    bool held_ = false, is_on_stack_ = false;
    AtForks* next_ = nullptr;
};

// A lock that is held as long as some work lasts, or whatever goes with it.
template <typename T>
class Renewed : public T {
    const AtForks at_forks_{static_cast<T*>(this), [](void* old) { new (old) T; }};
};

// Guards data for a moment. A fork waits for that moment, so that the child finds them whole.
template <typename Mutex = std::mutex>
class Guard : public Mutex {
    const AtForks at_forks_{static_cast<Mutex*>(this), [](void* old) { new (old) Mutex; },
                            [](void* mutex) { return static_cast<Mutex*>(mutex)->try_lock(); },
                            [](void* mutex) { static_cast<Mutex*>(mutex)->unlock(); }};
};

}  // namespace base
