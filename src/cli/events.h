// The thread that watches the adapters while the user works in the menus.
#pragma once
#include <atomic>

void start_event_thread();                    // when the preferences ask for it
void start_event_thread(const char* caller);  // in any case; the log names the caller
void stop_event_thread();                     // and waits for its end

// For host programs: the thread has seen a change; they want a refresh.
extern std::atomic<int> g_localConfigChange, rebuild_request;
