// The codes by which image files, layout tables and the drivers name the regions of an adapter's flash.
// Which regions an adapter has, and how large, its own layout tells.
#pragma once
#include "base/types.h"

enum FlashRegionCode : u32 {
    kRegionNone = 0x00,  // in no layout; to an FC update, a single option ROM image
    kRegionWholeFlash = 0xFF,
    kRegionLayoutTable = 0x1C,

    // Chains of PCI expansion ROMs.
    kRegionFcBoot = 0x07,             // on Kallor and R7V, the FCoE boot code
    kRegionFcBootAndFirmware = 0x05,  // some 4 Gb adapters have both in one
    kRegionNicBoot = 0x2E,
    kRegionIscsiBoot = 0x4F,
    kRegionFcoeBoot = 0xA2,  // Orvell and Breska
    // R7V has one for each PCI function, too: two NIC, two NIC partitions, two iSCSI, two FCoE.
    kRegionFunction0Boot = 0x78,
    kRegionFunction1Boot = 0x79,
    kRegionFunction2Boot = 0x7A,
    kRegionFunction3Boot = 0x7B,
    kRegionFunction4Boot = 0x7C,
    kRegionFunction5Boot = 0x7D,
    kRegionFunction6Boot = 0x7E,
    kRegionFunction7Boot = 0x7F,

    // Fibre Channel firmware and what it loads.
    kRegionFcFirmware = 0x01,  // on Kallor, the FCoE firmware
    kRegionFcoeFirmware = 0xA4,
    kRegionSoftRom = 0x03,
    kRegionFirmwareExpansion = 0x12,  // the EDC firmware of 8 Gb boards
    kRegionPreloadTable = 0x13,
    kRegionPreloadJumpTable = 0xA5,
    kRegionSerdesTable = 0x2B,
    kRegionFcBoardConfig = 0xBA,

    // Parameters and product data of the FC and FCoE ports.
    kRegionGlobalNvram = 0x18,
    kRegionNvram0 = 0x15,
    kRegionNvram1 = 0x17,
    kRegionFcoeNvram0 = 0xAA,
    kRegionFcoeNvram1 = 0xAC,
    kRegionVpd0 = 0x14,
    kRegionVpd1 = 0x16,
    kRegionVpd2 = 0xD4,
    kRegionVpd3 = 0xD6,

    // Kallor.
    kRegionNicVpd0 = 0x2C,
    kRegionNicVpd1 = 0x2D,
    kRegionMpiFirmware = 0x40,
    kRegionMpiConfig = 0x41,
    kRegionEdcFirmware = 0x45,
    kRegionMac0 = 0x46,
    kRegionMac1 = 0x47,

    // R7V, Orvell and Breska.
    kRegionCrbInit = 0x70,
    kRegionBoardConfig = 0x71,
    kRegionBootLoader = 0x72,
    kRegionPegTune = 0x73,
    kRegionOldNicFirmware = 0x74,  // R7V of chip revision B0
    kRegionNicFirmware = 0x97,
    kRegionUserInfo = 0x80,
    kRegionAdapterVpd = 0x81,
    kRegionFeatureMask = 0x82,
    kRegionScratch = 0x84,
    kRegionDefaultPartitions = 0x91,
    kRegionActivePartitions = 0x93,
    kRegionMinidumpTemplate = 0xA3,
    kRegionFeatureConfig = 0xA6,
    kRegionResetSequence = 0xB1,
    kRegionDcbx0 = 0x76,
    kRegionDcbx1 = 0x85,
    kRegionDcbx2 = 0xA7,
    kRegionDcbx3 = 0xA8,
    // Their iSCSI functions.
    kRegionIscsiChap = 0x63,
    kRegionIscsiParameters = 0x65,
    kRegionIscsiInitBlock = 0x69,
    kRegionIscsiTargets = 0x6A,
    kRegionIscsiDriverUse = 0x6E,
    kRegionIscsiFactoryDefaults = 0x6F,

    // Tamber keeps two sets of images; the primary one has the common codes for boot code, firmware and VPD.
    kRegionSignature = 0x9E,
    kRegionTamberMpiFirmware = 0xD3,
    kRegionXtbFirmware = 0xD1,
    kRegionTrunkingFirmware = 0x66,  // the updates write the primary set's here, the secondary one's to 0x67
    kRegionPrimaryTrunking = 0x67,   // by the lists for host programs
    kRegionSecondaryTrunking = 0x68,
    kRegionPrimaryImageStatus = 0x95,
    kRegionSecondaryImageStatus = 0x96,
    kRegionSecondarySignature = 0x9F,
    kRegionSecondaryFcBoot = 0x09,
    kRegionSecondaryFcFirmware = 0x02,
    kRegionSecondaryMpiFirmware = 0xF0,  // in no layout
    kRegionSecondaryXtbFirmware = 0xF1,  // in no layout
    kRegionSecondaryVpd0 = 0x50,
    kRegionSecondaryVpd1 = 0x52,
    kRegionSecondaryVpd2 = 0xD8,
    kRegionSecondaryVpd3 = 0xDA,
    kRegionTamberJumpTable = 0xCE,
    kRegionXtbBoardConfig = 0xCF,
    kRegionXtbSoftRom = 0xD2,
};

// The pure iSCSI chips (7610, 7620, 7630) have codes of their own.
enum IscsiRegionCode : u32 {
    kIscsiRegionBootRom = 0x00,
    kIscsiRegionSecondFirmware = 0x01,
    kIscsiRegionInitBlock = 0x04,
    kIscsiRegionChap = 0x06,
    kIscsiRegionFirmware = 0x07,
    kIscsiRegionBootCode = 0x0D,
    kIscsiRegionTargets = 0x8A,
};
