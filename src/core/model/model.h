// The device model of a command: core records, port list, targets. Built when a command starts, released
// once: by cleanup(), or before the next command reads fresh data.
#pragma once
#include <atomic>

extern std::atomic<int> g_Initialized;  // 0 while the model is being built; other threads wait for 1
extern int g_bIsIA64Host;

void build_device_model();
void build_core_records();    // no more than these, for an agent; released in the same way
bool release_device_model();  // false when none stood

// Both, for the pages of the interactive mode after a change. Every pointer into the lists is void
// afterwards, results are empty, and the output file of -o is closed.
int VTCXReinitializeDevices();

// Results that live as long as the model. Their owner says how to empty them:
//     static const AtModelRelease free_results(FreeHBAStatisticList);
struct AtModelRelease {
    explicit AtModelRelease(void (*empty)());
};
