// An installation directory for a test: all boards are supported, every preference is 0. The folder lies in
// the one of the test's machine and goes with it.
#pragma once
#include <string>

class Installation {
  public:
    explicit Installation(const std::string& parent);

    void write(const std::string& name, const std::string& content) const;  // a file of the installation
    void prefer(const std::string& key, int value) const;

    const std::string directory;
};
