// SIGINT, SIGHUP and SIGTERM end the process in good order: a running test leaves its adapter first, an
// adapter that is being written is finished (core/runtime/writing.h), and the terminal gets its modes back.
//
// The signal handler only wakes a thread that does all this, because a signal can interrupt anything.
#pragma once

void install_signal_handlers();  // a signal that the host program ignores stays ignored

// Held by whoever uses the device model for the host program. While it is held, a signal leaves the model
// alone; once a signal has come, its holder does not return to the host any more.
//
// Only exported entry points take it, and they do not call each other: a thread that took it twice would wait
// for itself. What they share lies below them.
class AtWork {
  public:
    AtWork();
    ~AtWork();
    AtWork(const AtWork&) = delete;
    AtWork& operator=(const AtWork&) = delete;
};
