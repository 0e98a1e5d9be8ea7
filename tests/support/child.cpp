#include "tests/support/child.h"

#include <cstdlib>

namespace {
bool leaks_are_unknown = false;
}

extern "C" __attribute__((visibility("default"))) int __lsan_is_turned_off() { return leaks_are_unknown; }

void Child::exit(int status) {
    leaks_are_unknown = true;
    std::exit(status);
}
