// What the menus offer for a chip.
#pragma once
#include "base/types.h"

enum class Offered : u8 { No, Yes, ByPreference };

// What the loopback test is set to before the user chooses.
enum class FirstLoopback : u8 { Internal, External, TenBit, EchoOrExternal };

// Boards are told apart by isOXA8GMezzHBA().
enum class TransceiverPage : u8 { None, Offered, SomeBoards, MostBoards };

struct ChipMenus {
    // Utilities
    bool save_rows = false;  // one such port brings the rows that save flash and load templates
    bool saves_flash = true;
    bool compares_versions = false;  // of the multiboot image, before an update
    bool preload_and_serdes = false;
    bool mpi_table = false;

    // Diagnostics
    Offered loopback = Offered::No;
    FirstLoopback first_loopback = FirstLoopback::Internal;
    bool serial_loopbacks = false;
    Offered internal_loopback = Offered::No;
    Offered echo = Offered::No;
    bool max_io_loopback = false;
    bool plain_patterns = false;  // and large loopbacks from point to point
    TransceiverPage transceiver = TransceiverPage::None;
};
