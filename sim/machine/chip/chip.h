// The flash chips of the simulated adapters: where things lie in a chip, and what a new one holds. The
// content of new chips is what real tools write, so that whoever checks sums, signatures and chains finds
// them right.
//
// A chip's file is its flash with 4096 bytes for each port behind it: data that the port keeps elsewhere.
#pragma once
#include <functional>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "base/names.h"

namespace sim {

struct ChipFunction {
    u8 port = 0;  // on this chip, from 0
    u8 function = 0;
    u16 device = 0;
    base::Mac mac = {};  // network and iSCSI functions; an FCoE function's is part of its port name
};
struct FcFunction : ChipFunction {
    base::Wwn node_name = {}, port_name = {};
    std::string transceiver = "CORVAN";  // vendor text
};
struct StoredTarget {
    std::string name, address, user, secret;
    u16 portal_port = 3260, portal_tag = 1;
};
struct IscsiFunction : ChipFunction {
    std::string board_text;
    u16 board_id = 0;
    std::string name, address, mask, gateway;
    std::vector<StoredTarget> targets;  // in entry 0, 1 ...
};

// What is told of a card and the functions of one of its chips.
struct ChipFacts {
    std::string family;
    u16 revision = 0;
    std::string model, description, serial;
    u16 subvendor = 0, subdevice = 0;
    std::string firmware, bios, efi, fcode, multiboot, mpi, xtb;  // versions; empty: none
    std::string nicfirmware;                                      // of the network and iSCSI side
    std::vector<FcFunction> fc;
    std::vector<ChipFunction> nic;
    std::vector<IscsiFunction> iscsi;
};

struct Place {
    u64 offset = 0;
    u32 size = 0;
};
struct Region : Place {
    u8 code = 0;
};

// The regions of a chip in the order of its layout, the last of them the whole flash.
std::vector<Region> regions_of(const ChipFacts& chip);
// Where each port has a row of its own with the same code (first-generation iSCSI chips), the port's.
std::optional<Place> region_of(const ChipFacts& chip, u32 code, u8 port = 0);
// An Orvell chip whose functions are Fibre Channel ones, not converged.
bool is_fibre_channel(const ChipFacts& chip);

// Places in the chip's file.
struct PortPlaces {
    Place nvram, initial_nvram, vpd, transceiver;
};
PortPlaces places_of(const ChipFacts& chip, u8 port);
u64 file_size(const ChipFacts& chip);

// A new chip: these pieces, in rising order; all other bytes are 0xFF.
struct Piece {
    u64 offset;
    std::vector<u8> data;
};
std::vector<Piece> new_chip(const ChipFacts& chip);
// Those of its parts, regions and data of ports, that are wanted.
std::vector<Piece> new_chip(const ChipFacts& chip, const std::function<bool(Place)>& is_wanted);
// What one region of it holds, by place in the region. Image files have the same in any size.
std::vector<Piece> new_region(const ChipFacts& chip, const Region& region);

// First-generation iSCSI cards keep 2048 bytes of settings outside the flash.
std::vector<u8> new_card_nvram(const ChipFacts& chip);

// What the chip does by itself after bytes of its flash were written: some keep a copy of their version mark.
void settle(const ChipFacts& chip, base::MutableBytes flash);

// The versions that a write to these bytes of the flash brought, by the keys of an `fcport` record (optrom,
// bi_fw, bi_efi ...). An empty value: the image is gone. What cannot be understood changes nothing.
struct VersionChange {
    std::string_view key;
    std::string value;
};
std::vector<VersionChange> versions_after_write(const ChipFacts& chip, base::Bytes flash, u64 offset,
                                                u64 length);

// Variables of an NVRAM image of 256 or 512 bytes. A variable unknown to the image reads as 0 and is not
// stored; a store changes the variable's own bits only, and no checksum.
u32 variable(base::Bytes image, u32 id);
void set_variable(base::MutableBytes image, u32 id, u32 value);
bool has_right_checksum(base::Bytes image);

// Whether data for a region carry the sum that its readers check; nothing for regions without a sum.
std::optional<bool> has_right_sum(u32 region, base::Bytes data);

}  // namespace sim
