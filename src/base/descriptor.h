// An open file that is closed with its scope.
#pragma once
#include <unistd.h>

#include <utility>

namespace base {

class Descriptor {
  public:
    explicit Descriptor(int number = -1) : number_(number) {}
    ~Descriptor() {
        if (number_ >= 0) ::close(number_);
    }
    Descriptor(Descriptor&& other) noexcept : number_(other.keep_open()) {}
    Descriptor& operator=(Descriptor&& other) noexcept {
        std::swap(number_, other.number_);
        return *this;
    }
    explicit operator bool() const { return number_ >= 0; }
    int get() const { return number_; }
    int keep_open() { return std::exchange(number_, -1); }
    bool close() { return ::close(keep_open()) == 0; }  // a failed close is a failed write

  private:
    int number_;
};

}  // namespace base
