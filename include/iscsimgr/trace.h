/* The library's trace: a file that rolls over, standard output, or both. */
#ifndef ISCSIMGR_TRACE_H
#define ISCSIMGR_TRACE_H

#include "iscsimgr/types.h"

ISCSI_BEGIN

/* Flags: the low 16 bits are the highest level that is written; 0 switches the trace off. */
#define ISCSI_TRACE_ERRORS 80u
#define ISCSI_TRACE_WARNINGS 256u
#define ISCSI_TRACE_CHECKS 512u
#define ISCSI_TRACE_DETAILS 1024u
#define ISCSI_TRACE_DATA 4096u
#define ISCSI_TRACE_NO_FLUSH 0x00100000u
#define ISCSI_TRACE_ECHO 0x01000000u /* to standard output */
#define ISCSI_TRACE_NO_FILE 0x02000000u
#define ISCSI_TRACE_EXACT_LEVEL 0x04000000u

/* With a suffix that is not empty, a file beyond maxSize bytes is renamed to name + suffix; one that cannot
 * be renamed grows on. Answers 0 or an error number. */
ISCSI_API uint32_t SDEnableDebugTraceiSCSI(const char* fileName, const char* archiveSuffix, int32_t maxSize,
                                           uint32_t flags);

/* Lines of the host program. The first two answer the bytes written to the file. */
ISCSI_API int SDfprintf(uint32_t device, const char* sourceFile, int line, uint32_t level, const char* format,
                        ...) __attribute__((format(printf, 5, 6)));
ISCSI_API int SDfprintfND(const char* sourceFile, int line, uint32_t level, const char* format, ...)
    __attribute__((format(printf, 4, 5)));
ISCSI_API uint32_t SDUserTrace(uint32_t device, const char* format, ...) /* no prefix, no level */
    __attribute__((format(printf, 2, 3)));
ISCSI_API void SDPrintRawData(uint32_t device, uint32_t level, const void* buffer,
                              int32_t length); /* <= 768 */
ISCSI_API void SDPrintRawUnlimited(uint32_t device, uint32_t level, const void* buffer, int32_t length);
ISCSI_API int32_t hbaPortToLog(uint32_t traceDevice, uint32_t handle); /* all that is known of a port */

/* The handle of the call that was entered last. */
ISCSI_API void SDSetTraceDevice(uint32_t device);
ISCSI_API uint32_t SDGetTraceDevice(void);

ISCSI_END

#endif
