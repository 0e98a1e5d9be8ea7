// The adapter models and what sets them apart.
#pragma once
#include "base/types.h"
#include "iscsimgr/library.h"

namespace iscsi {

constexpr u32 kUnknownModel = 0xFFFFFFFF;

struct ModelTraits {
    u32 code;
    u8 generation;  // 1: an adapter for iSCSI alone; from 2 on: a function of a converged one
    i32 flash_entries, ram_entries, chap_entries, arp_entries;
    u16 device;      // converged: the PCI id
    u32 update_bit;  // converged: the feature bit that allows updates
};

// clang-format off
constexpr ModelTraits kModels[] = {
    //                    flash  RAM  CHAP  ARP
    {ISCSI_MODEL_7610, 1,    64, 512,  128, 128, 0,      0},
    {ISCSI_MODEL_7620, 1,    64, 256,  128, 128, 0,      0},
    {ISCSI_MODEL_7630, 1,    64, 256,  128, 128, 0,      0},
    {ISCSI_MODEL_9320, 2,   512, 512,  512, 512, 0x9125, ISCSI_FEATURE2_UPDATE_9320},
    {ISCSI_MODEL_9410, 3,   512, 512,  512, 512, 0x9140, ISCSI_FEATURE2_UPDATE_9410},
    {ISCSI_MODEL_9520, 4,   512, 512,  512, 512, 0x9155, ISCSI_FEATURE2_UPDATE_9520},
};
// clang-format on

// Generation 0 for any other code.
constexpr ModelTraits traits_of(u32 model) {
    for (const ModelTraits& row : kModels)
        if (row.code == model) return row;
    return {model, 0, -1, -1, -1, 0, 0, 0};
}

constexpr bool is_first_generation(u32 model) { return traits_of(model).generation == 1; }
constexpr bool is_converged(u32 model) { return traits_of(model).generation >= 2; }
constexpr bool is_third_generation(u32 model) { return traits_of(model).generation >= 3; }  // or later
constexpr bool has_address_block(u32 model) { return model >= ISCSI_MODEL_7620; }
constexpr bool has_ipv6(u32 model) { return model >= ISCSI_MODEL_7630; }

}  // namespace iscsi
