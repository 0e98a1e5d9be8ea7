// In every program of the test build: a trap for undefined behaviour shows the calls that led to it.
extern "C" __attribute__((visibility("default"))) const char* __asan_default_options() {
    return "handle_sigill=1";
}

// Children of host programs with threads may start threads of their own.
extern "C" __attribute__((visibility("default"))) const char* __tsan_default_options() {
    return "die_after_fork=0";
}

// The FC library's own table: the engine reads it while another library of the process opens a port.
extern "C" __attribute__((visibility("default"))) const char* __tsan_default_suppressions() {
    return "race:api_priv_data\n";
}
