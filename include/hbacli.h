/* The management engine, libhbacli: one command a call, or the interactive menus.
 *
 * A host program calls SetAppPath() once, then for each command RunFCCommandLine() and cleanup(). */
#ifndef HBACLI_H
#define HBACLI_H
#ifdef __cplusplus
extern "C" {
#endif
#pragma GCC visibility push(default)

/* Installation directory, from which the configuration files are read. Returns 0. */
int SetAppPath(const char* directory);

/* The same with the default directory. Returns the number of command switches in its menu.properties, or -1.
 */
int SetVTCXPath(void);

/* The engine's version as text, at most `length` bytes with the closing NUL; as a number it is the result. */
int GetAppVersion(char* buffer, unsigned length);

/* 1: nothing is written to the console. Each command starts with 0. */
void SetDisplayMode(int mode);
int GetDisplayMode(void);

/* Runs one command; argv[0] is the program's name. Returns the command's status, to be used as exit code. */
int RunFCCommandLine(int argc, char** argv);

/* Starts the interactive mode instead of a command. */
void initialize(int argc, char** argv);

/* Starts the engine's lower layers alone: the FC libraries and the core lock, with an empty device list. */
void VTCXOSSInitialize(int argc, char** argv);

/* Prints a short page about an adapter, while the interactive mode is on. Returns 0, or 8 when there is no
 * such instance. */
int DisplayHBAGeneralInformation(int instance);

/* Releases what the command or the interactive mode left. */
void cleanup(void);

/* Changes on the adapters: the adapter's instance, what changed (0 a port's status, 1 the list of ports, 5 a
 * LUN's path, 13 an adapter's alias, 14 a port's), the status word, and a text or null. Called on the thread
 * that noticed, which may be in the middle of a command: a callback must not run one, nor cleanup(). */
typedef void (*VEXIL_ALARM_CALLBACK)(int instance, int type, unsigned status, const char* text);

/* Returns the callback's slot, 0 to 31; -1 when none is free. */
int VEXIL_RegisterAlarmCallback(VEXIL_ALARM_CALLBACK callback);

/* Empties a slot. Returns 0, or -1 when it was empty. */
int VEXIL_UnregisterAlarmCallback(int slot);

#pragma GCC visibility pop
#ifdef __cplusplus
}
#endif
#endif
