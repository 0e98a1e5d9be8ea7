// Kernel drivers behind device nodes. A driver is one row of the table in nodes.cpp.
#pragma once
#include <string>

#include "base/types.h"

namespace sim {

// What a system call returns: -1 with the error number that the caller finds in errno.
struct SystemResult {
    int value = 0;
    int error = 0;
};

struct NodeDriver {
    bool (*owns)(const std::string& path);
    SystemResult (*open)(const std::string& path);
    SystemResult (*control)(const std::string& path, unsigned long request, void* argument);
};

// These answer false when a path or descriptor is not the machine's.
bool open_node(const std::string& path, SystemResult& result);
bool control_node(int descriptor, unsigned long request, void* argument, SystemResult& result);
bool close_node(int descriptor, SystemResult& result);
bool make_node(const std::string& path, u32 major, u32 minor, SystemResult& result);

}  // namespace sim
