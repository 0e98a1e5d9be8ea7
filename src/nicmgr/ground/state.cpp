#include "nicmgr/ground/state.h"

namespace {
base::Guard<std::recursive_mutex> gProcessLock;

std::atomic<u32> gAPIFeatures_BM1 = CNA_API_FEATURE_BM1_LOAD_FC_LIBRARY;
std::atomic<CNA_BOOLEAN> gCacheDataModeEnabled = CNA_FALSE;
}  // namespace

ProcessLock::ProcessLock() {
    gProcessLock.lock();
    loaded_ = gLibLoaded;
}

ProcessLock::~ProcessLock() { gProcessLock.unlock(); }

bool has_feature(u32 bit) { return gAPIFeatures_BM1 & bit; }

CNA_STATUS cnaGetAPIFeatures(CNA_API_FEATURES* features) {
    if (!features) return CNA_STATUS_BAD_PARAMETER;
    features->bitmask1 = gAPIFeatures_BM1;
    return CNA_STATUS_OK;
}

CNA_STATUS cnaSetAPIFeatures(CNA_API_FEATURES features) {
    gAPIFeatures_BM1 = features.bitmask1;
    return CNA_STATUS_OK;
}

CNA_STATUS cnaSetCacheDataMode(CNA_UINT32 enable) {
    gCacheDataModeEnabled = static_cast<CNA_BOOLEAN>(enable);
    return CNA_STATUS_OK;
}

CNA_BOOLEAN cnaIsCacheDataMode() { return gCacheDataModeEnabled; }
