// What the host program has chosen, and what kind of host this is. Any thread may ask or change it.
#pragma once
#include <atomic>
#include <string>

#include "base/types.h"
#include "iscsimgr/library.h"

namespace iscsi {

constexpr u32 kLibraryVersion = 0x0006031E;  // 6.3, build 30

struct Features {
    std::atomic<u32> FeatureMask1, FeatureMask2;
};
inline constinit Features g_ISDApiFeatures;

inline bool feature1(u32 bit) { return g_ISDApiFeatures.FeatureMask1 & bit; }  // ISCSI_FEATURE1_...
inline bool feature2(u32 bit) { return g_ISDApiFeatures.FeatureMask2 & bit; }

inline constinit std::atomic<u32> g_IsVMwareOS, g_DisableAENSupport;

}  // namespace iscsi
