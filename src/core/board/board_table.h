// All boards that the system manages, by their PCI subsystem ids. The adapters files are made from this
// table, and descriptions come from it.
#pragma once
#include "base/maker.h"

struct Board {
    u16 vendor;       // subsystem vendor id
    u16 first, last;  // subsystem ids
    u16 step;         // 2: every second id (the id above each Kallor board is its NIC function's)
    u16 device;       // PCI device id
    const char* model;
    const char* description;

    constexpr bool has(u16 subsystem_vendor, u16 subsystem) const {
        return subsystem_vendor == vendor && subsystem >= first && subsystem <= last &&
               (subsystem - first) % step == 0;
    }
};

constexpr Board BoardTable[] = {
    {MakerPciVendorId, 0x0101, 0x0101, 1, 0x6200, "VKA6200", "2Gb FC single port PCI HBA"},
    {MakerPciVendorId, 0x0102, 0x0102, 1, 0x6310, "VKA6310", "2Gb FC single port PCI HBA"},
    {MakerPciVendorId, 0x0103, 0x0103, 1, 0x6410, "VKA6410", "2Gb FC single port PCI-X HBA"},
    {MakerPciVendorId, 0x0104, 0x0104, 1, 0x6420, "VKA6420", "2Gb FC single port PCI-X HBA"},
    {MakerPciVendorId, 0x0105, 0x0105, 1, 0x6430, "VKA6430", "2Gb FC dual port PCI-X HBA"},
    {MakerPciVendorId, 0x0106, 0x0106, 1, 0x6440, "VKE6440", "2Gb FC dual port PCIe HBA"},
    {MakerPciVendorId, 0x0107, 0x0107, 1, 0x7810, "VKA310", "2Gb FC entry PCI-X HBA"},
    {MakerPciVendorId, 0x0108, 0x0108, 1, 0x7820, "VKA320", "2Gb FC entry PCI-X HBA"},
    {MakerPciVendorId, 0x0109, 0x0109, 1, 0x7710, "VKE320", "4Gb FC entry PCI-X HBA"},
    {MakerPciVendorId, 0x010A, 0x010A, 1, 0x7720, "VKE330", "4Gb FC entry PCIe HBA"},
    {MakerPciVendorId, 0x010B, 0x010B, 1, 0x6520, "VKA6520", "4Gb FC dual port PCI-X HBA"},
    {MakerPciVendorId, 0x010C, 0x010C, 1, 0x6540, "VKE6542", "4Gb FC dual port PCIe HBA"},
    {MakerPciVendorId, 0x010D, 0x010D, 1, 0x6620, "VKE6642", "8Gb FC dual port PCIe HBA"},
    {MakerPciVendorId, 0x010E, 0x010E, 1, 0x6620, "VKE6641", "8Gb FC single port PCIe HBA"},
    {MakerPciVendorId, 0x010F, 0x010F, 1, 0x6620, "VKE6645", "8Gb FC single port HBA with EDC PHY"},
    {MakerPciVendorId, 0x0110, 0x0110, 1, 0x9510, "VKE9052", "4Gb FC dual port adapter with FCoE engine"},
    {MakerPciVendorId, 0x0111, 0x0111, 1, 0x6530, "VKE6530", "4Gb FC embedded HBA"},
    {MakerPciVendorId, 0x0140, 0x0140, 1, 0x9120, "VKE9320", "10Gb dual port converged adapter"},
    {MakerPciVendorId, 0x0142, 0x0142, 1, 0x9135, "VKE9410", "10Gb dual port converged adapter"},
    {MakerPciVendorId, 0x0144, 0x0144, 1, 0x9150, "VKE9520", "10Gb dual port converged adapter"},
    {MakerPciVendorId, 0x0150, 0x0150, 1, 0x6110, "VKE6762", "16Gb FC dual port PCIe HBA"},
    {MakerPciVendorId, 0x0152, 0x0152, 1, 0x6110, "VKE6765", "16Gb FC dual port HBA variant"},
    {MakerPciVendorId, 0x0160, 0x0160, 1, 0x6120, "VKE6814", "32Gb FC quad port PCIe HBA"},
    {MakerPciVendorId, 0x0162, 0x0162, 1, 0x6320, "VKE6832", "32Gb FC dual port PCIe HBA"},
    {MakerPciVendorId, 0x0170, 0x0172, 1, 0x6120, "VKE6751", "16Gb FC single port PCIe HBA"},
    {MakerPciVendorId, 0x0173, 0x0174, 1, 0x6210, "VKE6752", "16Gb FC dual port PCIe HBA"},
    {MakerPciVendorId, 0x0175, 0x0175, 1, 0x6330, "VKE6753", "16Gb FC dual port PCIe HBA"},
    {MakerPciVendorId, 0x0176, 0x0176, 1, 0x6450, "VKE6754", "16Gb FC quad port PCIe HBA"},
    {MakerPciVendorId, 0x0178, 0x017B, 1, 0x6320, "VKE6755", "16Gb FC dual port PCIe HBA"},
    {MakerPciVendorId, 0x0180, 0x0192, 2, 0x9110, "VKE9242", "10Gb dual port converged adapter"},
    {MakerPciVendorId, 0x0200, 0x0208, 1, 0x6420, "VKA6420", "2Gb FC HBA for RAVON servers"},
    {MakerPciVendorId, 0x0209, 0x020C, 1, 0x6540, "VKE6542", "4Gb FC HBA for RAVON servers"},
    {MakerPciVendorId, 0x0210, 0x0217, 1, 0x6620, "VKE6642", "8Gb FC HBA for RAVON servers"},
    {MakerPciVendorId, 0x021A, 0x021A, 1, 0x9110, "VKE9242", "10Gb converged adapter for RAVON servers"},
    {MakerPciVendorId, 0x021C, 0x021C, 1, 0x9110, "VKE9242", "10Gb converged adapter for RAVON servers"},
    {MakerPciVendorId, 0x0228, 0x0229, 1, 0x6540, "VKM6540", "4Gb FC Pavrel card"},
    {MakerPciVendorId, 0x0230, 0x0231, 1, 0x6620, "VKM6620", "8Gb FC Pavrel card"},
    {MakerPciVendorId, 0x0240, 0x0243, 1, 0x6540, "VKM6540", "4Gb FC Rackhold HBA"},
    {MakerPciVendorId, 0x0244, 0x0247, 1, 0x6620, "VKM6620", "8Gb FC Rackhold HBA"},
    {MakerPciVendorId, 0x0250, 0x0254, 1, 0x6420, "VKM6420", "2Gb FC blade mezzanine HBA"},
    {MakerPciVendorId, 0x0258, 0x025A, 1, 0x6420, "VKM6421", "2Gb FC Farrowmere motherboard HBA"},
    {MakerPciVendorId, 0x0260, 0x0268, 1, 0x6430, "VKM6430", "2Gb FC Durlok mezzanine HBA"},
    {MakerPciVendorId, 0x0270, 0x0270, 1, 0x6110, "VKM6710", "16Gb FC Zunder mezzanine HBA"},
    {MakerPciVendorId, 0x0271, 0x0275, 1, 0x6110, "VKM6712", "16Gb FC mezzanine HBA"},
    {MakerPciVendorId, 0x0280, 0x0289, 1, 0x6620, "VKM6640", "8Gb FC mezzanine HBA"},
    {MakerPciVendorId, 0x028A, 0x028E, 2, 0x9110, "VKM9240", "10Gb converged mezzanine adapter"},
    {MakerPciVendorId, 0x0290, 0x0290, 1, 0x6620, "VKI6640", "8Gb FC dual port blade HBA"},
    {MakerPciVendorId, 0x0292, 0x0292, 1, 0x6540, "VKR6540", "4Gb FC VKR HBA"},
    {MakerPciVendorId, 0x02A0, 0x02A1, 1, 0x6110, "VKE6763", "16Gb FC HBA without fabric features"},
    {MakerPciVendorId, 0x02A2, 0x02A3, 1, 0x6210, "VKE6757", "16Gb FC HBA without fabric features"},
    {MakerPciVendorId, 0x02A8, 0x02A8, 1, 0x6210, "VKE6758", "16Gb FC-only HBA"},
    {MakerPciVendorId, 0x02B0, 0x02B0, 1, 0x6430, "B1192C", "2Gb FC HBA for KESH servers"},
    {KeshVendorId, 0x0B00, 0x0B00, 1, 0x6110, "VKM6710", "16Gb FC Zunder mezzanine HBA for KESH servers"},
    {KeshVendorId, 0x0B10, 0x0B15, 1, 0x6620, "VKM6640", "8Gb FC mezzanine HBA for KESH servers"},
    {KeshVendorId, 0x0B20, 0x0B21, 1, 0x6430, "VKM6430", "2Gb FC Durlok mezzanine HBA for KESH servers"},
    {KeshVendorId, 0x0B28, 0x0B28, 1, 0x6110, "VKT6720", "16Gb FC dual port HBA for KESH servers"},
    {KeshVendorId, 0x0B2A, 0x0B2A, 1, 0x6110, "VKT6730",
     "16Gb FC dual port HBA with soft ROM for KESH servers"},
    {KeshVendorId, 0x0B2C, 0x0B2C, 1, 0x6110, "VKT6740",
     "16Gb FC HBA without fabric features for KESH servers"},
    {KeshVendorId, 0x0B2E, 0x0B2E, 1, 0x6110, "VKT6750", "16Gb FC-only HBA for KESH servers"},
    {KeshVendorId, 0x0B30, 0x0B30, 1, 0x6430, "B1193", "2Gb FC HBA for KESH servers"},
    {KeshVendorId, 0x0B34, 0x0B36, 1, 0x6420, "VKT6420", "2Gb FC HBA for KESH servers"},
    {VornVendorId, 0x0C00, 0x0C01, 1, 0x6540, "VKV6540", "4Gb FC blade HBA for Vorn servers"},
    {VornVendorId, 0x0C10, 0x0C10, 1, 0x6620, "VKV6640", "8Gb FC mezzanine HBA for Vorn servers"},
    {VornVendorId, 0x0C12, 0x0C14, 1, 0x6620, "VKV6642", "8Gb FC mezzanine HBA for Vorn servers"},
    {VornVendorId, 0x0C20, 0x0C20, 1, 0x6440, "VKV6440", "2Gb FC Tolvane riser card"},
    {VornVendorId, 0x0C21, 0x0C21, 1, 0x6430, "VKV6430", "2Gb FC HBA for Vorn servers"},
    {OxaVendorId, 0x0A10, 0x0A10, 1, 0x6620, "VKX6640", "8Gb FC mezzanine HBA with 4Gb link"},
    {OxaVendorId, 0x0A11, 0x0A11, 1, 0x6620, "VKX6642", "8Gb FC mezzanine HBA"},
    {OxaVendorId, 0x0A20, 0x0A20, 1, 0x6430, "OX4420", "2Gb FC single BIOS card"},
    {OxaVendorId, 0x0A21, 0x0A21, 1, 0x6430, "OX4421", "2Gb FC single BIOS card"},
    {TarvoVendorId, 0x0069, 0x0069, 1, 0x9110, "VKQ9240", "10Gb converged adapter for Tarvo servers"},
    {TarvoVendorId, 0x0D10, 0x0D11, 1, 0x6620, "VKQ6640", "8Gb FC mezzanine HBA for Tarvo servers"},
    {TarvoVendorId, 0x0D20, 0x0D20, 1, 0x6620, "VKQ6642", "8Gb FC HBA pair for Tarvo servers"},
    {CrovexVendorId, 0x0E00, 0x0E02, 1, 0x6310, "VKC6310", "2Gb FC Durlok mezzanine HBA for Crovex servers"},
    {SingleBiosVendorId1, 0x0F01, 0x0F03, 1, 0x6430, "VKS6431", "2Gb FC single BIOS HBA"},
    {SingleBiosVendorId2, 0x0F11, 0x0F11, 1, 0x6430, "VKS6432", "2Gb FC single BIOS HBA"},
    {SingleBiosVendorId3, 0x0F21, 0x0F21, 1, 0x6430, "VKS6433", "2Gb FC single BIOS HBA"},
    {NicChipVendorId, 0x0701, 0x0701, 1, 0x0100, "VKE7110", "10Gb single port network adapter"},
    {NicChipVendorId, 0x0702, 0x0702, 1, 0x0100, "VKE7120", "10Gb dual port network adapter"},
    {KeshVendorId, 0x0B40, 0x0B40, 1, 0x0100, "KN7101", "10Gb network adapter for KESH servers"},
    {KeshVendorId, 0x0B41, 0x0B41, 1, 0x0100, "KN7102", "10Gb network adapter for KESH servers"},
    {KeshVendorId, 0x0B42, 0x0B42, 1, 0x0100, "KN7103", "10Gb network adapter for KESH servers"},
    {KeshVendorId, 0x0B43, 0x0B43, 1, 0x0100, "KN7104", "10Gb network adapter for KESH servers"},
};
