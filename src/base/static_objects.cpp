// Objects of static storage are never destroyed: the threads of a host program, and its exit handlers, use
// them until the process has gone. The compiler hands each destructor to this function, of which every
// library and program has its own, so that other people's objects keep theirs. What the end of a process
// needs, such as output that must be written, is an exit handler.
#include <cstdlib>

extern "C" {

[[gnu::visibility("hidden")]] int __cxa_atexit(void (*)(void*), void*, void*) noexcept { return 0; }

// The usual one is made of the function above.
[[gnu::visibility("hidden")]] int atexit(void (*handler)()) noexcept {
    return on_exit([](int, void* given) { reinterpret_cast<void (*)()>(given)(); },
                   reinterpret_cast<void*>(handler));
}

}  // extern "C"
