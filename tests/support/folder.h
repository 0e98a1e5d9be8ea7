// A folder of a test's own, which goes with it.
#pragma once
#include <cstdlib>
#include <filesystem>
#include <stdexcept>
#include <string>

class Folder {
  public:
    Folder() {
        if (!mkdtemp(path.data())) throw std::runtime_error("no temporary folder");
    }
    ~Folder() { std::filesystem::remove_all(path); }
    Folder(const Folder&) = delete;
    Folder& operator=(const Folder&) = delete;

    std::string operator/(const std::string& name) const { return path + "/" + name; }

    std::string path = std::filesystem::temp_directory_path() / "tessaroc.XXXXXX";
};
