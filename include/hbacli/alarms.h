// Alarms to a management host.
#ifndef HBACLI_ALARMS_H
#define HBACLI_ALARMS_H

#ifdef __cplusplus
extern "C" {
#endif
#pragma GCC visibility push(default)

/* Changes on the adapters: the adapter's instance, what changed (0 a port's status, 1 the list of ports, 5 a
 * LUN's path, 13 an adapter's alias, 14 a port's), the status word, and a text or null. Called on the thread
 * that noticed, which may be in the middle of a command: a callback may ask about the adapter, but must
 * not run a command, a page of the menus or cleanup(). */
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
