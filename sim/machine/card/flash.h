// Flash chips as files. A chip that nobody has written to needs no file: its content follows from the
// description.
#pragma once
#include <map>
#include <set>

#include "sim/machine/chip/chip.h"

namespace sim {

class Chip {
  public:
    Chip(std::string file, ChipFacts facts);
    ~Chip();
    Chip(const Chip&) = delete;
    Chip& operator=(const Chip&) = delete;

    std::vector<u8> read(Place place);
    void write(u64 offset, base::Bytes data);
    // The whole file, shared with all processes; made now when there was none.
    base::MutableBytes bytes();

    const PortPlaces& places(u8 port);  // where in the file a port's own data lie

    const std::string& file() const { return file_; }

    const ChipFacts facts;

  private:
    bool is_mapped() { return !mapped_.empty() || map_file(file_); }
    bool map_file(const std::string& name);
    void make_file();

    std::string file_;
    std::vector<Piece> new_content_;      // grows by the parts that are read
    std::set<std::pair<u64, u64>> made_;  // their offsets and sizes
    base::MutableBytes mapped_;
    std::map<u8, PortPlaces> places_;
};

}  // namespace sim
