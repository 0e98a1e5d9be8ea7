// The loop that looks at the adapters from time to time. OSSPreCorePollingLoop() ends the process when there
// are none, else it wakes the threads that wait for the first look.
#pragma once
#include <condition_variable>

int OSSPreInitializeDevices();  // keeps signals away from this thread; 0, or -1
int OSSPreCorePollingLoop();
int OSSContinueCorePollingLoop();
int OSSStopCorePollingLoop();
extern std::condition_variable g_mainWaitCondition;
