// The pages on which the settings of a diagnostic test are changed.
#pragma once
#include "core/board/device.h"
#include "fc/diag/parameters.h"

namespace menus {

struct DiagTest {
    SDMDevice& port;
    DiagTestMode mode;

    bool is_loopback() const { return mode == DiagTestMode::Loopback; }
};

int CustomizeVariables(const DiagTest& test);  // kStay, or kToMainMenu

constexpr char kConvergedLoopbackKey[] = "node.fcoe.r7v.loopback.enable";
bool is_point_to_point_now(const SDMDevice& port);

}  // namespace menus
