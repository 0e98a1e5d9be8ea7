// Watching the adapters. What is noticed reaches the callbacks of hbacli/alarms.h.
#ifndef HBACLI_EVENTS_H
#define HBACLI_EVENTS_H

#ifdef __cplusplus
extern "C" {
#endif
#pragma GCC visibility push(default)

// For an agent that runs no commands, after VTCXOSSInitialize(): finds the adapters and looks at them every
// 30 seconds on the calling thread, until another one stops it; cleanup() and a command do so too. On a host
// without adapters it ends the process.
int CorePollingLoop(void);
int OSSStopCorePollingLoop(void);

// One look, for a host that polls by itself: queued events, links, the paths of LUNs. -2 when the adapters
// should be read anew, else 0. They wait while a command or a page is at work on another thread.
int CoreHandleAEN(void);
int CoreHandlePortStateChange(void);
int CoreHandleLunPathChange(void);
void CoreSetSkipAen(int skip);  // not 0: the loops leave the events alone, and no link makes them rebuild
int CoreGetSkipAen(void);

// The loop of the interactive mode, which also prints what it sees. initialize() starts it on a thread of its
// own when the preference node.app.core.aen.enable is set, and cleanup() ends it.
int startGetAenEvents(void);      // on the calling thread
int CreateGetAenThread(void);     // on its own, and waits until it is stopped
int GetConfigChangeStatus(void);  // 1 once it has seen a change, or a refresh was asked for
int forceSingleRefresh(void);
int ClearSingleRefresh(void);
int getRebuildDBRequest(void);

#pragma GCC visibility pop
#ifdef __cplusplus
}
#endif
#endif
