// What a new NVRAM image takes over from the port that it is written to, so that no file and no default image
// changes who the adapter is.
#pragma once
#include "port/nvram/image.h"

enum class Preserve {
    HostSettings,  // names, addresses, and how the host boots: for an image from a user's file
    Identity,      // names and addresses
    NewSerial,     // likewise, but the new image brings the serial number, which is part of the port name
    NewSerialOfMultiPort,
};

// From the images that the port's record holds (sound_nvram). When both are damaged, the new image keeps its
// own values.
void PreserveNvramData(const SDMDevice& port, NvramImage& image, Preserve what);

// Names and addresses from an image that was read from a flash region and is sound.
void XMFGPreserveNvramData(const SDMDevice& port, NvramImage& image, NvramImage old);

// Takes the names and the address out of an image that goes to several ports: they can be only one's.
void forget_names(NvramImage& image, bool has_address);

// In place of a blank address, that of the board configuration. False when there is none.
[[nodiscard]] bool settle_address(const SDMDevice& port, NvramImage& image);

// The last step before a write. A name of zeros or ones gives way to the one that the port reports. False:
// the image would leave the port without a name, or lacks a value that the library refused to store.
[[nodiscard]] bool make_writable(const SDMDevice& port, NvramImage& image);

// Bytes of a port name.
constexpr std::size_t kMultiPortByte = 1, kSerialBytes = 5;  // the latter to the end
