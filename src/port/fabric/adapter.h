// A port as the HBA API library knows it. Only this library reaches the fabric, and only the port name joins
// its adapters to the instances of the device-management library.
#pragma once
#include <optional>
#include <string>

#include "base/names.h"

// Open for as long as it lives; false when it could not be opened.
class HbaApiAdapter {
  public:
    explicit HbaApiAdapter(u32 index);
    explicit HbaApiAdapter(const base::Wwn& port_name);
    ~HbaApiAdapter();
    HbaApiAdapter(const HbaApiAdapter&) = delete;
    HbaApiAdapter& operator=(const HbaApiAdapter&) = delete;

    explicit operator bool() const { return handle_ != 0; }
    u32 handle() const { return handle_; }
    const std::string& name() const { return name_; }  // empty when the library has none for it

  private:
    void open(u32 index);

    std::string name_;
    u32 handle_ = 0;
};

// The index of the adapter whose port has this name.
std::optional<u32> SDGetHBAAPIIndexUsingSDMIndex(const base::Wwn& port_name);
