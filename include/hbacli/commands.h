// The engine's entry points: one command a call, or the interactive menus.
#ifndef HBACLI_COMMANDS_H
#define HBACLI_COMMANDS_H

#ifdef __cplusplus
extern "C" {
#endif
#pragma GCC visibility push(default)

/* Installation directory, from which the configuration files are read. Returns 0; 115 without memory. */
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

/* Starts the engine's lower layers alone: the FC libraries and the core lock, with an empty device list.
 * After a command call cleanup() first: else its ports can still be found, with handles that are closed. */
void VTCXOSSInitialize(int argc, char** argv);

/* Prints a short page about an adapter, while the interactive mode is on. Returns 0, or 8 when there is no
 * such instance. */
int DisplayHBAGeneralInformation(int instance);

/* Releases what the command or the interactive mode left; nothing while another thread is at work. */
void cleanup(void);

#pragma GCC visibility pop
#ifdef __cplusplus
}
#endif
#endif
