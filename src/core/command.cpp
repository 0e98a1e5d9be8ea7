/*
 * Holds the shared command-line state and the test state, idle at first.
 */
#include "core/command.h"

CommandLineState command;
std::atomic<int> g_DiagState = kTestIdle;
