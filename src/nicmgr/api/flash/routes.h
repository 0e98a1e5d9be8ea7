// The ways by which an image gets into an adapter. The caller holds the mutex between processes.
#pragma once
#include <functional>

#include "nicmgr/api/flash/image_source.h"
#include "nicmgr/flash.h"
#include "nicmgr/ground/handles.h"

struct UpdateOptions {
    bool reset_chip, pause_health_monitoring, read_back;
    CNA_FLASH_PROGRESS progress;
};

CNA_STATUS load_kallor_image(const Adapter& adapter, const ImageSource& image);  // through the FC library
// A reset at the end takes a turn of its own, which ends before its closing minute does: `end_turn` gives
// back that of the caller.
CNA_STATUS cnaFrLoadFlashImage(Adapter& adapter, ImageSource& image, const UpdateOptions& options,
                               const std::function<void()>& end_turn);
