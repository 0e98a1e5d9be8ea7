// SIGINT, SIGHUP, SIGTERM and SIGQUIT end the process in good order: a running test or monitor ends first, an
// adapter that is being written is finished (core/runtime/writing.h), and the terminal gets its modes back.
//
// The signal handler only wakes a thread that does all this, because a signal can interrupt anything.
#pragma once

// exit() ends a test or monitor in the same way.
void install_signal_handlers();  // a signal that the host program ignores stays ignored
