// Objects of static storage are never destroyed: the threads of a host program, and its exit handlers, use
// them until the process has gone. The compiler hands each destructor to this function, of which every
// library and program has its own, so that other people's objects keep theirs. What the end of a process
// needs, such as output that must be written, is an exit handler.
#include <pthread.h>

#include <cstdlib>
#include <memory>

namespace {
struct OfThread {
    void (*destroy)(void*);
    void* object;
    OfThread* older;
};

void end_thread(void* newest) {
    for (auto* each = static_cast<OfThread*>(newest); each;) {
        const std::unique_ptr<OfThread> done(each);
        done->destroy(done->object);
        each = done->older;
    }
}
}  // namespace

extern "C" {

[[gnu::visibility("hidden")]] int __cxa_atexit(void (*)(void*), void*, void*) noexcept { return 0; }

// Those of a thread go with it. But exit() leaves them alone, whose handlers run on the thread that calls it.
[[gnu::visibility("hidden")]] int __cxa_thread_atexit(void (*destroy)(void*), void* object, void*) noexcept {
    static const pthread_key_t objects = [] {
        pthread_key_t key{};
        pthread_key_create(&key, end_thread);
        return key;
    }();
    auto* const older = static_cast<OfThread*>(pthread_getspecific(objects));
    return pthread_setspecific(objects, new OfThread{destroy, object, older});
}

// The usual one is made of the function above.
[[gnu::visibility("hidden")]] int atexit(void (*handler)()) noexcept {
    return on_exit([](int, void* given) { reinterpret_cast<void (*)()>(given)(); },
                   reinterpret_cast<void*>(handler));
}

}  // extern "C"
