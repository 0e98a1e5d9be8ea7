// The device model of a command: core records, port list and adapter list, targets. Built when a command
// starts, released once: by cleanup(), or before the next command reads fresh data.
#pragma once

void build_device_model();
void release_device_model();  // nothing when none stands

// Both, for the pages of the interactive mode after a change. Every pointer into the lists is void
// afterwards, results are empty, and the output file of -o is closed.
int VTCXReinitializeDevices();

// Results that live as long as the model. Their owner says how to empty them:
//     static const AtModelRelease free_results(FreeHBAStatisticList);
struct AtModelRelease {
    explicit AtModelRelease(void (*empty)());
};
