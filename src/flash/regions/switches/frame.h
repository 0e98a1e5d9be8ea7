// What error correction and credit recovery share: both are switches of each port in the FC board
// configuration, for one port, all ports of its adapter, or all adapters.
#pragma once
#include <array>
#include <functional>

#include "port/regions/board.h"
#include "port/regions/load.h"

constexpr u8 kMostPorts = 4;

// The head of a request and its result.
struct PortSelection {
    enum Access : u8 { kRead, kWrite };
    PortSelection() = default;
    PortSelection(const SDMDevice& port, bool allPorts, Access access);

    u8 PortNumber = 0;  // 0: all ports of the adapter that the host has
    Access AccessMode = kRead;
    std::string SerialNumber, Model;
    std::array<bool, kMostPorts> IsElsewhere{};  // a guest has it, or the board does not

    bool selects(int number) const {
        return PortNumber == 0 ? !IsElsewhere[number - 1] : PortNumber == number;
    }
};
inline bool is_port_number(int number) { return number >= 1 && number <= kMostPorts; }

// Reads the region, lets `access` look at it or change it, and writes a change, whose caller has the turn.
int access_board_config(const SDMDevice& port, const PortSelection& request,
                        const std::function<int(base::MutableBytes image)>& access);

// Hands the chip's template to `access`, when it is sound and the image holds all that it describes. After a
// change the image gets its sums at the template's places.
int access_by_template(const Board& board, const PortSelection& request, base::MutableBytes image,
                       const std::function<void(const Overlay& layout)>& access);

// Runs a change and tells its result, in a line also under -x.
int change_switch(const SDMDevice& port, const std::function<int()>& change);

// Each port of such a chip; with `allPorts` the first of each adapter.
using Serves = bool (*)(const SDMDevice&);
using ForPort = std::function<int(const SDMDevice&)>;
int display_all_adapters(Serves serves, bool allPorts, const ForPort& display);
int change_all_adapters(Serves serves, bool allPorts, const ForPort& change);

constexpr char kShortRule[] = "---------------------------";
void print_adapter_heading(const SDMDevice& port, const PortSelection& request, int number);

// The element of a page, with one for each selected port; `values` writes what follows a port's names.
void xml_selected_ports(const SDMDevice& port, const PortSelection& request, const char* element,
                        const std::function<void(int number)>& values);
