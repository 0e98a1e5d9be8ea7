#include "sim/machine/card/flash.h"

#include <fcntl.h>
#include <sys/mman.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>

#include "sim/machine/description.h"

namespace sim {

Chip::Chip(std::string file, ChipFacts told) : facts(std::move(told)), file_(std::move(file)) {}

Chip::~Chip() {
    if (!mapped_.empty()) ::munmap(mapped_.data(), mapped_.size());
}

// A file of another size is no image of this chip.
bool Chip::map_file(const std::string& name) {
    const int file = ::open(name.c_str(), O_RDWR | O_CLOEXEC);
    if (file < 0) return false;
    struct stat found {};
    const u64 size = file_size(facts);
    void* place = MAP_FAILED;
    const bool fits = ::fstat(file, &found) == 0 && static_cast<u64>(found.st_size) == size;
    if (fits) place = ::mmap(nullptr, size, PROT_READ | PROT_WRITE, MAP_SHARED, file, 0);
    ::close(file);
    if (fits && place == MAP_FAILED) give_up("cannot map " + name);
    if (fits) mapped_ = {static_cast<u8*>(place), size};
    return fits;
}

// Under its name when it is whole: whoever is killed here leaves a new chip.
void Chip::make_file() {
    const std::string beside = file_ + ".new";
    const int file = ::open(beside.c_str(), O_RDWR | O_CLOEXEC | O_CREAT | O_TRUNC, 0644);
    const bool sized = file >= 0 && ::ftruncate(file, static_cast<off_t>(file_size(facts))) == 0;
    if (file >= 0) ::close(file);
    if (!sized || !map_file(beside)) give_up("cannot make " + beside);
    std::fill(mapped_.begin(), mapped_.end(), u8{0xFF});
    for (const Piece& piece : new_chip(facts)) base::store_bytes(mapped_, piece.offset, piece.data);
    if (::rename(beside.c_str(), file_.c_str()) != 0) give_up("cannot make " + file_);
}

base::MutableBytes Chip::bytes() {
    if (!is_mapped()) make_file();
    return mapped_;
}

std::vector<u8> Chip::read(Place place) {
    if (is_mapped()) {
        auto part = mapped_.subspan(place.offset, place.size);
        return {part.begin(), part.end()};
    }
    auto is_missing = [&](Place part) {
        bool is_read = part.offset < place.offset + place.size && place.offset < part.offset + part.size;
        return is_read && made_.emplace(part.offset, part.size).second;
    };
    for (Piece& piece : new_chip(facts, is_missing)) new_content_.push_back(std::move(piece));
    std::vector<u8> data(place.size, 0xFF);
    for (const Piece& piece : new_content_) {
        u64 from = std::max(piece.offset, place.offset);
        u64 to = std::min(piece.offset + piece.data.size(), place.offset + place.size);
        if (from < to)
            std::copy_n(piece.data.begin() + static_cast<std::ptrdiff_t>(from - piece.offset), to - from,
                        data.begin() + static_cast<std::ptrdiff_t>(from - place.offset));
    }
    return data;
}

const PortPlaces& Chip::places(u8 port) {
    auto known = places_.find(port);
    return known != places_.end() ? known->second : places_[port] = places_of(facts, port);
}

void Chip::write(u64 offset, base::Bytes data) { base::store_bytes(bytes(), offset, data); }

}  // namespace sim
