// PCI expansion ROMs: boot code regions and files hold a chain of images, back to back, one for each kind of
// system firmware.
#pragma once
#include <optional>

#include "base/bytes.h"

namespace base {

enum RomCode : u8 { kRomBios = 0, kRomFcode = 1, kRomPxe = 2, kRomEfi = 3 };

struct RomImage {
    std::size_t offset;  // in the chain
    Bytes bytes;
    Bytes data;  // the PCI data structure in it, with 32 bytes
    u16 vendor, device;
    u8 code;  // RomCode
    u8 major, minor;
    bool last;

    // The others hold product data and firmware.
    bool is_driver() const { return (device < 1 || device > 3) && code <= kRomEfi; }
};

// Takes the lines of code that several libraries share, for the log of the one that calls.
using RomLog = void (*)(bool is_error, const char* text);

// What stands where an image was due.
enum class RomFault { None, NoHeader, NoData, Cut };

// Goes through a chain:
//     RomWalk walk(chain);
//     while (auto image = walk.next()) ...
//     if (!walk.complete()) ...   // something else stands where an image was due
// Every image that it shows lies whole in the chain.
class RomWalk {
  public:
    explicit RomWalk(Bytes chain, RomLog log = nullptr) : chain_(chain), log_(log) {}
    std::optional<RomImage> next() { return step(true); }       // nothing at an image that is no driver
    std::optional<RomImage> next_any() { return step(false); }  // whatever it holds
    bool complete() const { return complete_; }                 // the last image was reached
    std::size_t position() const { return position_; }          // behind the images seen
    RomFault fault() const;                                     // of the image that is due now

  private:
    std::optional<RomImage> step(bool drivers_only);

    Bytes chain_;
    RomLog log_;  // is told how far each image got in its test
    std::size_t position_ = 0;
    bool complete_ = false;
};

// Carries what belongs to the adapter from its current boot code into the BIOS images of a new one: the
// subsystem vendor id and the BIOS settings that its user has made. Without them, or when they are cut,
// the new ones stay. False for a broken chain; images of other kinds are passed over.
bool keep_bios_defaults(Bytes current, MutableBytes fresh, RomLog log);
bool has_bios_defaults(Bytes rom);  // whole ones

// The same for whole flash images of 1 MB: two areas in them hold the adapter's data, which no option ROM
// brings. False, and nothing is copied, when one of the images is shorter.
bool PreserveOptionROMUnusedData(MutableBytes fresh, Bytes current);

}  // namespace base
