// What a port's chip and board are, and what they can do. Ask here; compare no device id, board id or chip
// code elsewhere.
//
// A fact that depends on the chip is a field of core/board/chip.h. Lists of boards, and of device ids that
// split a chip, stand in core/board/board_lists.h.
#pragma once
#include <string>

#include "core/board/chip.h"
#include "core/board/device.h"

const Chip& chip_of(const SDMDevice& port);

int CoreGetKXPType(const SDMDevice& port);       // the chip type code; 100 for other chips
int Get4GbAnd8GbKXPType(const SDMDevice& port);  // update class; 0 for early chips

// By interface: the engine makes an entry of its own for each bridge engine, which isFCOeHBA() tells.
bool isVirtualPortHBA(const SDMDevice& port);
bool isFCOeHBA(const SDMDevice& port);

// By chip. Where several numbers are possible, each is a kind of its own.
int CoreGetKXP4GbType(const SDMDevice& port);
int CoreGetKXP8GbType(const SDMDevice& port);
int CoreGetKXP16GbType(const SDMDevice& port);
int CoreGetKXP16GbLustroType(const SDMDevice& port);  // by the ids in the port's NVRAM
int CoreGetKXP32GbType(const SDMDevice& port);
int CoreGetKXP91xxType(const SDMDevice& port);
int CoreGetCNAType(const SDMDevice& port);
int GetSpecificKXP4GbType(const SDMDevice& port);
int FindWhichKXP2GType(const SDMDevice& port);  // -1 for others
bool CoreIsR7V(const SDMDevice& port);
bool CoreIsOrvell(const SDMDevice& port);
bool CoreIsBreska(const SDMDevice& port);
bool CoreIsOrvel(const SDMDevice& port);  // Breska, whatever its name says
bool CoreIsTamber(const SDMDevice& port);
bool CoreIsDremin(const SDMDevice& port);
bool isFCoECNA(const SDMDevice& port);  // FC function of a converged adapter
bool isKallorHBA(const SDMDevice& port);
bool isR7VHBA(const SDMDevice& port);
bool isOrvellHBA(const SDMDevice& port);
bool isOrvellCNA(const SDMDevice& port);
bool isBreskaHBA(const SDMDevice& port);
bool isKXP6530(const SDMDevice& port);
bool isPCIExpressHBA(const SDMDevice& port);
int isDaskenAdapter(const SDMDevice& port);  // 1, 2
bool isCNAWithLROptionEnable(const SDMDevice& port);
u16 GetAdapterChipRevision(const SDMDevice* port);
int IsQoSSupportedDevice(u16 device);  // virtual ports with quality of service; by PCI device id

// The values of the data rate that a port can be set to; none where it cannot be changed.
SmallSet data_rates(const SDMDevice& port);

// By board.
int isRAVONHBA(const SDMDevice& port);  // 1: 2 and 4 Gb, 2: 8 Gb
bool isCrovexAdapter(const SDMDevice& port);
bool isNorletRackholdHBA(const SDMDevice& port);
bool isVornBladeServerHBA(const SDMDevice& port);
bool isZunderMezzHBA(const SDMDevice& port);
bool isMezzHBA(const SDMDevice& port);
int isOXA8GMezzHBA(const SDMDevice& port);  // 1 to 7, by board
bool isVKR4GAdapter(const SDMDevice& port);
bool isVitesseEDCUpdateSupported(const SDMDevice& port);
bool isEDCUpdateSupported(const SDMDevice& port);
bool isOstrikHBA(const SDMDevice& port);
bool isCalvorHBA(const SDMDevice& port);
bool isPelmarHBA(const SDMDevice& port);
bool isVornTolvaneHBA(const SDMDevice& port);
bool isMelvaneFeatureUnSupportedAdapters(const SDMDevice& port);
bool is16GN4FCOnlyHBA(const SDMDevice& port);
bool isJesmontHBA(const SDMDevice& port);  // carries a bridge engine
bool isTamber16GHBA(const SDMDevice& port);
bool isTamber32GHBA(const SDMDevice& port);
int isTamberHBA(const SDMDevice& port);  // 1: 16 Gb, 2: 32 Gb
bool isDremin16GHBA(const SDMDevice& port);
bool isDremin32GHBA(const SDMDevice& port);
int isDreminHBA(const SDMDevice& port);  // 1: 16 Gb, 2: 32 Gb
// Two ports share one boot code chip, which belongs to the first (1) or second (2) port, or is not updated by
// this system (3).
int hasSingleBIOSChip(const SDMDevice& port);
int isSingleBIOSChipOEM(const SDMDevice& port);  // 12: the partner port has the boot code's versions
bool isAlwaysUpdatedWithAllPorts(const SDMDevice& port);

// Whether option ROM images have 1 MB; without a port the model text decides.
int is1MBOptionROMUpdateSupport(const SDMDevice* port, const std::string& model);

// The chip in words: "6540". GetAdapterType() marks the riser card, "6440S". Empty without a port.
std::string GetHardwareType(const SDMDevice* port);
std::string GetAdapterType(const SDMDevice* port);

// The model as shown to users: without blanks, "-S" behind it on RAVON boards.
std::string model_text(const SDMDevice& port);
