// Multiboot files for the converged models.
#pragma once
#include "tests/iscsimgr/support/host.h"
#include "tests/support/image_builder.h"

constexpr u32 kAllUpdates =
    ISCSI_FEATURE2_UPDATE_9320 | ISCSI_FEATURE2_UPDATE_9410 | ISCSI_FEATURE2_UPDATE_9520;

std::vector<u8> multiboot_file(Family family);  // a small one
