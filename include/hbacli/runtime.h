/* The engine's terminal, trace file and installation directory, for host programs that want them in parts. */
#ifndef HBACLI_RUNTIME_H
#define HBACLI_RUNTIME_H
#ifdef __cplusplus
extern "C" {
#endif
#pragma GCC visibility push(default)

const char* TranslateMessageTypeToString(int level);
int VTCXInitializeTraceFile(const char* mode);  // opens the trace file that the preferences name; 0, or 1
void VTCXUnInitializeTraceFile(void);

// The terminal and plain output.
int set_tty_raw(void);
int set_tty_cooked(void);
int kb_getc_w(void);          // waits for a byte; 0 after an error
int GetEnterKeystroke(void);  // waits for the end of a line; 0
int OSD_ClearScreen(void);
int CV_Unicode_StdPrint(const char* pattern, ...) __attribute__((format(printf, 1, 2)));
int CV_Unicode_DBGPrint(void);

int PrintCommandLineOptionStatus(int rows);  // the gates, for developers

// The installation directory in parts of SetAppPath(), which does all of it. The last one takes the working
// directory when it holds the preferences.
void InitPath(void);
int VTCXSetInstallationDir(const char* directory, int most);
int SetApplicationPath(char* buffer, int size);  // the default directory
const char* VTCXSetReferenceFile(void);          // the directory ends with its slash
int CheckApplicationPath(void);  // looks elsewhere when it lacks the adapters file; 270 when nobody has it
int GetAppInstallationDirectory(char* buffer, int size);

#pragma GCC visibility pop
#ifdef __cplusplus
}
#endif
#endif
