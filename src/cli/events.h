// The thread that watches the adapters while the user works in the menus.
#pragma once

void start_event_thread();  // when the preferences ask for it
void stop_event_thread();   // and waits for its end
