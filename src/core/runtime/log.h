// The engine's logs. VTCXLogMessage() is the one for developers: it writes only while tracing is switched on.
// CoreLogMessage() reaches the console unless the installation silences it: for errors of the device model.
//
// Developers' lines go to the API log, a file that exists only after a management host has asked for it.
#pragma once
#include <atomic>
#include <string>

#include "base/types.h"

enum MessageLevel : int { kPlain = 0, kInfo = 1, kWarning = 2, kError = 3, kDebug = 100, kProfile = 200 };

void VTCXLogMessage(int level, const char* pattern, ...) __attribute__((format(printf, 2, 3)));
int CoreLogMessage(int level, const char* pattern, ...) __attribute__((format(printf, 2, 3)));

// The bytes of a world wide name, for a pattern of eight "%02x".
#define NAME_BYTES(name) \
    (name)[0], (name)[1], (name)[2], (name)[3], (name)[4], (name)[5], (name)[6], (name)[7]

// Switches: developers' lines, which the host program asks for through hbacli/log.h and the installation's
// preference for a command; and the silence of the core log.
int GetCoreEnableDebugMessage();
extern std::atomic<int> g_CoreEnableDebugMessage;  // by the host program; threads log at any time
void prefer_debug_messages(bool preferred);
extern int g_bOperateInQuietMode;

const char* VTCXTranslateMessageTypeToString(int level);  // on the console

// The API log and its previous generation; without a name nothing is written. More in
// hbacli/log.h.
extern std::string messagesfile, oldmessagesfile;

int OSSLogMessage(int level, const std::string& text);   // a line of the core log
int OSSLogMessage2(int level, const std::string& text);  // a line of the API log
