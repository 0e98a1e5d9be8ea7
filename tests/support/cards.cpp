#include "tests/support/cards.h"

#include <stdexcept>

#include "base/converged.h"

namespace support {

sim::ChipFacts card(std::string family, u16 fc_device, u16 nic_device, u16 iscsi_device, u16 subdevice,
                    u8 ports) {
    sim::ChipFacts chip;
    chip.family = std::move(family);
    chip.revision = 0x58;
    chip.model = "VKE9320";
    chip.description = "Corvane 10Gb dual port converged adapter";
    chip.serial = "CVN2511B10011";
    chip.subvendor = 0xC04A;
    chip.subdevice = subdevice;
    chip.firmware = "8.05.44";
    chip.nicfirmware = "5.8.11";
    chip.bios = "3.43", chip.efi = "6.37", chip.fcode = "4.11";
    chip.multiboot = "2.14.6";
    chip.mpi = "1.40.00";
    for (u8 port = 0; port < ports; ++port) {
        const base::Mac mac({0xB4, 0xC0, 0x4A, 0x0B, 0, port});
        if (nic_device) chip.nic.push_back({port, port, nic_device, mac});
        if (iscsi_device) {
            sim::IscsiFunction function;
            function.port = port;
            function.function = 4 + port;
            function.device = iscsi_device;
            function.mac = mac;
            chip.iscsi.push_back(function);
        }
        if (fc_device) {
            sim::FcFunction function;
            function.port = port;
            function.function = 6 + port;
            function.device = fc_device;
            function.port_name = base::Wwn({0x21, port, 0xB4, 0xC0, 0x4A, 0x0B, 0, u8(6 + port)});
            function.node_name = base::Wwn({0x20, port, 0xB4, 0xC0, 0x4A, 0x0B, 0, u8(6 + port)});
            chip.fc.push_back(function);
        }
    }
    return chip;
}

sim::ChipFacts card_with(u16 device) {
    const ConvergedFunction function = converged_function(device);
    switch (function.family) {
        case Family::Kallor:
            return card("kallor", 0x9110, 0x8000, 0, 0x0180);
        case Family::R7V:
            return card("r7v", 0x9120, 0x9115, 0x9125, 0x0140);
        case Family::Orvell: {
            bool is_fc = function.protocol == Protocol::Fc;
            sim::ChipFacts chip =
                is_fc ? card("orvell", 0x6110, 0, 0, 0x0150) : card("orvell", 0x9135, 0x9130, 0x9140, 0x0142);
            chip.revision = 2;
            return chip;
        }
        case Family::Breska:
            return card("breska", 0x9150, 0x9145, 0x9155, 0x0144);
        case Family::None:
            break;
    }
    throw std::invalid_argument("no converged function");
}

}  // namespace support
