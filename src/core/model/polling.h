// The loop that looks at the adapters from time to time. OSSPreCorePollingLoop() ends the process when there
// are none, else it wakes the threads that wait for the first look.
#pragma once
#include <condition_variable>

#include "base/forks.h"
#include "hbacli/events.h"

int OSSPreInitializeDevices();  // keeps signals away from this thread; 0, or -1
int OSSPreCorePollingLoop();
int OSSContinueCorePollingLoop();
void resume_polling();
void pause_polling();  // the second between two ticks; ends early when the loop is stopped

extern base::Renewed<std::condition_variable> g_mainWaitCondition;  // told of the first look, and of the stop
extern base::Renewed<std::mutex> g_mainWaitConditionMutex;
