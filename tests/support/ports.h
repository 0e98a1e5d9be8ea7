// A fixture for tests of the engine's operations: the default machine, and its ports as a new command sees
// them.
#pragma once
#include <gtest/gtest.h>

#include "core/model/model.h"
#include "core/model/ports.h"
#include "core/runtime/command.h"
#include "tests/support/installation.h"
#include "tests/support/machine.h"

class WithPorts : public testing::Test {
  protected:
    ~WithPorts() override { release_device_model(); }

    // In a process of its own, as far as the machine can tell; earlier references are void. Instances count
    // the ports that the machine has: after only(), from 0.
    SDMDevice& port(u32 instance) {
        release_device_model();
        machine.restart();
        command = {};
        command.bSilent = true;
        build_device_model();
        machine.forget_calls();
        return *FindDeviceInDeviceListByDeviceNumber(instance);
    }

    Machine machine;
    Installation installation{machine.directory};
};
