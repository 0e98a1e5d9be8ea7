/*
 * Defines the shared command state and the test state, idle at first.
 */
#include "core/runtime/command.h"

CommandLineState command;
std::atomic<int> g_DiagState = kTestIdle;
