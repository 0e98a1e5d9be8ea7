// A function that is called before the call that was given it returns. Unlike a std::function it needs no
// memory, so an export can hand its body to its guard without throwing on the way there.
#pragma once
#include <functional>

namespace base {

template <typename Signature>
struct Borrowed : std::function<Signature> {
    template <typename Function>
    Borrowed(Function&& function) : std::function<Signature>(std::ref(function)) {}
};

}  // namespace base
