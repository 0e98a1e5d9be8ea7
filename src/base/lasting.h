// State that is never destroyed: while the process ends, exit handlers of the host may call the engine, and
// its threads be at work.
//     std::string& g_Name = base::lasting<std::string>();
#pragma once

namespace base {

template <typename T>
T& lasting() {
    return *new T;
}

}  // namespace base
