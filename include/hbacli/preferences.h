// Files of keys and values.
#ifndef HBACLI_PREFERENCES_H
#define HBACLI_PREFERENCES_H
#include <stdio.h>

#ifdef __cplusplus
extern "C" {
#endif
#pragma GCC visibility push(default)

// Preference files, opened by mode: 0 "r", 2 "w", 3 "w+", 4 "a", 5 "a+", else "r+". A value that is returned
// lives until the next call.
FILE* VTCXOpenPreferenceFile(const char* path, int mode);
FILE* PrefOpenPreferenceFileWriteMode(const char* path);
int PrefClosePreferenceFile(FILE* file);
char* PrefGetProperty(FILE* file, const char* key);
int VTCXPrefGetProperty(FILE* file, const char* key, char* out512);  // 0; -1 no such key, 1 no file
int PrefSetProperty(FILE* file, const char* key, const char* value);
int CheckFile(FILE* file, const char* name, int fold);  // 0 when its last line is complete
int Get_Capability_Mask_Config_Option(void);

// The core's preference store, /etc/agent.properties. It opens nothing in this system, so all but the last
// three fail with -1 and settings keep their defaults.
FILE* PrefOpenPreferenceFile(const char* path);
const char* CoreGetConfigFileName(void);
int CoreLoadQuietMode(void);
int CoreLoadFabricScanning(void);
int CoreGetFlashUpdateConfig(void);
int CoreSetPollingInterval(int seconds);
int CoreSetadDMAValue(const char* key, int speed);
int CoreGetadDMAValue(const char* key, int* speed);
int CoreValidateConfigurationPassword(const char* password);
int CoreUpdateConfigurationPassword(const char* password);
int CoreGetStringValueFromPropertiesFile(const char* key, char* out);
int CoreSetStringIntoPropertiesFile(const char* line, const char* value);
int VTCXPreferenceSetKeyValue(const char* key, int value);
int SetAppPathInPropertyFile(const char* directory);
int GetAdapterNumberFromWWNNString(const char* key);  // the instance that an alias key names
int GetAdapterNumberFromWWPNString(const char* key);
int MergePropertiesFiles(void);  // adds the lines of agent.properties to those of agent.properties.orig

#pragma GCC visibility pop
#ifdef __cplusplus
}
#endif
#endif
