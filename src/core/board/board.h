// What a port's chip and board are, and what they can do. Ask here; compare no device id, board id or chip
// code elsewhere.
//
// A fact that depends on the chip is a field of core/board/chip.h. Lists of device ids and of boards stand in
// core/board/board_lists.h. Without a port the predicates answer 0 where nothing else is said.
#pragma once
#include <string>

#include "core/board/chip.h"
#include "core/board/device.h"

const Chip& chip_of(const SDMDevice& port);

int CoreGetKXPType(const SDMDevice* port);       // the chip type code; 100 for other chips
int Get4GbAnd8GbKXPType(const SDMDevice* port);  // update class; 0 for early chips, -1 without a port

// By interface: the engine makes an entry of its own for each bridge engine, which isFCOeHBA() tells.
int isVirtualPortHBA(const SDMDevice* port);
int isFCOeHBA(const SDMDevice* port);

// By chip. Where several numbers are possible, each is a kind of its own.
int CoreGetKXP4GbType(const SDMDevice* port);
int CoreGetKXP8GbType(const SDMDevice* port);
int CoreGetKXP16GbType(const SDMDevice* port);
int CoreGetKXP16GbLustroType(const SDMDevice* port);  // by the ids in the port's NVRAM
int CoreGetKXP32GbType(const SDMDevice* port);
int CoreGetKXP91xxType(const SDMDevice* port);
int CoreGetCNAType(const SDMDevice* port);
int GetSpecificKXP4GbType(const SDMDevice* port);
int FindWhichKXP2GType(const SDMDevice* port);  // -1 for others and without a port
int CoreIsR7V(const SDMDevice* port);
int CoreIsOrvell(const SDMDevice* port);
int CoreIsBreska(const SDMDevice* port);
int CoreIsOrvel(const SDMDevice* port);  // Breska, whatever its name says
int CoreIsTamber(const SDMDevice* port);
int CoreIsDremin(const SDMDevice* port);
int isFCoECNA(const SDMDevice* port);  // FC function of a converged adapter
int isKallorHBA(const SDMDevice* port);
int isR7VHBA(const SDMDevice* port);
int isOrvellHBA(const SDMDevice* port);
int isOrvellCNA(const SDMDevice* port);
int isBreskaHBA(const SDMDevice* port);
int isKXP6530(const SDMDevice* port);
int isPCIExpressHBA(const SDMDevice* port);
int isDaskenAdapter(const SDMDevice* port);  // 1, 2; 8 without a port
int isCNAWithLROptionEnable(const SDMDevice* port);
u16 GetAdapterChipRevision(const SDMDevice* port);
int IsQoSSupportedDevice(u16 device);  // virtual ports with quality of service; by PCI device id

// The values of the data rate that a port can be set to; none where it cannot be changed.
SmallSet data_rates(const SDMDevice& port);

// By board.
int isRAVONHBA(const SDMDevice* port);  // 1: 2 and 4 Gb, 2: 8 Gb
int isCrovexAdapter(const SDMDevice* port);
int isNorletRackholdHBA(const SDMDevice* port);
int isVornBladeServerHBA(const SDMDevice* port);
int isZunderMezzHBA(const SDMDevice* port);
int isMezzHBA(const SDMDevice* port);
int isOXA8GMezzHBA(const SDMDevice* port);  // 1 to 7, by board
int isVKR4GAdapter(const SDMDevice* port);
int isVitesseEDCUpdateSupported(const SDMDevice* port);
int isEDCUpdateSupported(const SDMDevice* port);
int isOstrikHBA(const SDMDevice* port);
int isCalvorHBA(const SDMDevice* port);
int isPelmarHBA(const SDMDevice* port);
int isVornTolvaneHBA(const SDMDevice* port);
int isMelvaneFeatureUnSupportedAdapters(const SDMDevice* port);
int is16GN4FCOnlyHBA(const SDMDevice* port);
int isJesmontHBA(const SDMDevice* port);  // carries a bridge engine
int isTamber16GHBA(const SDMDevice* port);
int isTamber32GHBA(const SDMDevice* port);
int isTamberHBA(const SDMDevice* port);  // 1: 16 Gb, 2: 32 Gb
int isDremin16GHBA(const SDMDevice* port);
int isDremin32GHBA(const SDMDevice* port);
int isDreminHBA(const SDMDevice* port);  // 1: 16 Gb, 2: 32 Gb
// Two ports share one boot code chip, which belongs to the first (1) or second (2) port, or is not updated by
// this system (3). 8 without a port.
int hasSingleBIOSChip(const SDMDevice* port);
int isSingleBIOSChipOEM(
    const SDMDevice* port);  // 12: the partner port has the boot code's versions; 8 no port
int isAlwaysUpdatedWithAllPorts(const SDMDevice* port);

// Whether option ROM images have 1 MB; without a port the model text decides.
int is1MBOptionROMUpdateSupport(const SDMDevice* port, const std::string& model);

// The chip in words: "6540". GetAdapterType() marks the riser card, "6440S". Empty without a port.
std::string GetHardwareType(const SDMDevice* port);
std::string GetAdapterType(const SDMDevice* port);

// The model as shown to users: without blanks, "-S" behind it on RAVON boards.
std::string model_text(const SDMDevice& port);
