// The API log, its profiler, and time.
#ifndef HBACLI_LOG_H
#define HBACLI_LOG_H
#include <stdint.h>

#ifdef __cplusplus
extern "C" {
#endif
#pragma GCC visibility push(default)

// Lines of the API log with time and place in the source; `file` may be null. Bits of gTraceLevel let them
// through: 1 information, 2 warnings, 4 errors; debug lines always pass.
extern uint32_t gTraceLevel;
void LogError(const char* file, int line, const char* pattern, ...) __attribute__((format(printf, 3, 4)));
void LogWarning(const char* file, int line, const char* pattern, ...) __attribute__((format(printf, 3, 4)));
void LogInfo(const char* file, int line, const char* pattern, ...) __attribute__((format(printf, 3, 4)));
void LogDebug(const char* file, int line, const char* pattern, ...) __attribute__((format(printf, 3, 4)));
int LogMessage(int level, const char* pattern, ...) __attribute__((format(printf, 2, 3)));
char* vexilGetTimeStamp(char* buffer, int size);                       // HH:MM:SS.mmm
char* vexilReFormat(const char* file, int line, const char* pattern);  // with time and place; for free()

// The log's files. The first of these names them, without which nothing is written; the second empties the
// log.
void InitializeLogMessageFile(void);
void OpenCoreMessagesFile(void);
int RenameLogFile(const char* current, const char* previous);  // 0, or -1
int IsFileSizeWithinLimit(const char* path, long limit);

// Time between entry and exit of a function, in the API log.
void ProfilerEnterFunction(const char* name);
void ProfilerExitFunction(const char* name);
void ProfilerExitFunction2(const char* name, int status);

typedef struct RTime {  // milliseconds since 1970
    int32_t seconds, nanoseconds;
} RTime;
void cvRTime(RTime* now);
void cvIncRTime(RTime* time, int milliseconds);
int cvCompRTime(const RTime* a, const RTime* b);
int cvMSDiffRTime(const RTime* a, const RTime* b);
int cvmsleep(unsigned milliseconds);
int msleep(unsigned milliseconds);
void OSSMSleep(unsigned milliseconds);
int OSSSleep(unsigned seconds);
void PrintTimeStamp(void);

int SetCoreEnableDebugMessage(int value);  // switches developers' lines; returns the value

#pragma GCC visibility pop
#ifdef __cplusplus
}
#endif
#endif
