// In every program of the test build: a trap for undefined behaviour shows the calls that led to it.
extern "C" __attribute__((visibility("default"))) const char* __asan_default_options() {
    return "handle_sigill=1";
}
