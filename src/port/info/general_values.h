// The values of a port's information pages, collected once for a page. The forms of a page always differed in
// a few wordings and conditions.
#pragma once
#include "core/board/device.h"
#include "report/fields.h"

enum class Form { Text, Xml, Xml2 };

struct GeneralInfo {
    Value host_name, instance, model, description, id, adapter_alias, virtual_port, board_port, port_alias,
        node, name, mac, port_id, serial_number;
    Value driver, fcode, bios, efi, firmware, mpi, xtb;                              // running
    Value flash_bios, flash_fcode, flash_efi, flash_firmware, flash_mpi, flash_xtb;  // in flash
    Value connection, speed, port_type, targets;
    Value chip, revision, pci_bus, pci_device, pci_function, device, subsystem, subsystem_vendor,
        raw_revision;
    Value pcie_max_width, pcie_width, pcie_max_speed, pcie_speed;
    Value temperature, status;
    Value flash_image;
};

GeneralInfo collect(SDMDevice& port, Form form);
GeneralInfo collect_board(SDMDevice& port, Form form);  // what is the same for every port of a board

// The version of the whole flash image; "N/A" when it cannot be read.
std::string flash_image_version(const SDMDevice& port);
