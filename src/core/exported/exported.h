// Small services that libhbacli exports under their given names, for programs that were built around them.
// They work on the caller's own texts and buffers. The engine itself has better ones: base/text.h,
// core/runtime/text.h, base/bytes.h, base/file.h.
#pragma once
#include <cstdio>

#include "base/types.h"
#include "hbacli/runtime.h"

#pragma GCC visibility push(default)
extern "C" {

// Memory. What these return is released with CoreFree(); a size of 0 gives null.
void* CoreMalloc(std::size_t size);
void* CoreZMalloc(std::size_t size);
void* CoreRMalloc(void* block, std::size_t size);  // the old content is not kept
void CoreFree(void* block);

// Comparison: 0 for equal words, upper and lower case alike. Two empty texts are not equal.
int striscmp(const char* a, const char* b);
char* strnistr(const char* text, const char* part, int case_sensitive);
char* strtolower(char* text);
char* strtoupper(char* text);
char* strtolwr(char* text);

// Copies that leave characters out. `out` has room for the whole text, StripEndWhiteSpace() for five
// characters more. 0, or -1 without a text.
int CleanStr(const char* text, char* out);
int CleanStr2(const char* text, char* out);
int CleanStr3(const char* text, char* out);
int CleanDeviceStr(const char* text, char* out);
int StripEndWhiteSpace(const char* text, char* out);

// In place: blanks and tabs at the ends; then a character of choice, LTrimBuf() wherever it stands.
void RTrim(char* text);
void LTrim(char* text);
void Trim(char* text);
char* RTrimBuf(char* text, char c);
char* LTrimBuf(char* text, char c);
char* TrimBuf(char* text, char c);

// Parts of a text: a new one for free(), one for CoreFree(), three that live until the next such call.
char* substring(const char* text, int start, int count);
char* RightTrim(const char* text, int count);
char* right(const char* text, int count);
char* left(const char* text, int count);
char* mid(const char* text, int start, int count);

int StrSafeCat(char* text, int size, const char* more);  // cuts what does not fit
int CoreReplaceString(const char* source, const char* find, const char* replacement, char* out512);
char* GetFileExtension(const char* name, char* out);                // null without a dot
int CheckFileExtension(const char* extension, const char* wanted);  // 0, or 140
void DummyFunction(void);
int DummyUtilFunction(void);

// Names and numbers in texts. Names: pairs of digits, in one run or joined by "-".
int WWNatoi(const char* text, u8* name8);                // 0, or 130
int PortIDatoi(const char* text, u8* id3);               // 0, or 131
int GetStringWWN(const u8* name8, char* out, int size);  // the length, or -1
int GetStringPortID(const u8* id3, char* out, int size);
int CheckNumber(const char* text);           // the number, or -1
int CheckLunID(const char* text);            // likewise, as 16 bits with a sign
int ValidateBinaryString(const char* text);  // 0, or -1
int bin2dec(const char* text);
int ValidateHexInput(const char* text, char* out, int most);  // 0, 135, or 115; `out` takes `most` characters
int CheckHexNumber(const char* text);                         // 0, or -1
int FillDataPattern(const char* text, u8* out8);              // 0, or -1: no pattern of up to 8 bytes
int BuildHexStr(const char* text, u8* out, int length);       // the first byte
u32 hexToDec(const char* text);  // blanks anywhere; 0 when another character stands in the text
long HexToLong(const char* text);
long hexToDec2(const char* text);
u32 HexToULong(const char* text);
u64 HexToULong64(const char* text);
long TrimHexString(const char* text);  // hexadecimal when there is an "x" in it

char* DecToHex(int value, char* out);  // the low byte
int int2hex(u32 value, char* out, int size);
char* itoa(int value, char* out, int base);
char* ConvertAsciiStrToHexStr(char* out, const char* text, int size, int flag);  // the end of `out`
float intBitsToFloat(u32 bits);
// The sum of a version's numbers. A text that sums to 0 becomes "N/A", for which it must have room.
int getVersion(char* text);

int swapshort(int value);
int swapint(int value);
int swapData(int value, int flag);
int Chg_Endian(u8* buffer, int length);

int GetMSB(u32 value);
int Sign(int value);
int findbit(int value, int bit, int sixteen);  // -1 outside the 8 or 16 bits
u32 bit_set(u32 word, int bit);
u32 bit_clr(u32 word, int bit);
u32 bit_tst(u32 word, int bit);
u32 ReverseBits(u32 value, int highest);  // complements the bits from `highest` down

// What makes the buffer sum to 0 when it stands at `index`, where `store` puts it.
u8 ComputeChecksum8(u8* buffer, int length, int index, int store);
u16 ComputeChecksum16(u8* buffer, int length, int index, int store);
u32 ComputeChecksum32(u8* buffer, int length, int index, int store);

u32 CoreCalcLunSize(u64 last_block, u32 block_size);  // MiB
void HexDump(const u8* buffer, int length);

// Lines of the API log with time and place in the source; `file` may be null. Bits of gTraceLevel let them
// through: 1 information, 2 warnings, 4 errors; debug lines always pass.
extern u32 gTraceLevel;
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

struct RTime {  // milliseconds since 1970
    i32 seconds, nanoseconds;
};
void cvRTime(RTime* now);
void cvIncRTime(RTime* time, int milliseconds);
int cvCompRTime(const RTime* a, const RTime* b);
int cvMSDiffRTime(const RTime* a, const RTime* b);
int cvmsleep(unsigned milliseconds);
int msleep(unsigned milliseconds);
void OSSMSleep(unsigned milliseconds);
int OSSSleep(unsigned seconds);
void PrintTimeStamp(void);

// Files. Whole files are read up to 409,600,000 bytes.
int getFileSize(const char* path, u32* size);  // 0, 1 cannot open, 13 cannot measure
long filesize(FILE* file);
long GetBinaryFileSize(const char* path);
int CoreReadFileToBuffer(u8** buffer, const char* path, u32* length);   // a new block for free(); 0, -1, -17
int CoreCopyFile(const char* source, const char* destination);          // 0, or -1
int saveBufferToFile(const void* buffer, u32 count, const char* path);  // 0, or 1
int WriteBufferToFile(const char* path, const char* mode, const void* buffer, u32 count);  // 0, 1, or 72
int isFileExists(const char* path);                                                        // can be read
int IsFileExist(const char* path);  // is a regular file
int isDirExists(const char* path);
int IsBinary(const void* buffer, u32 length);  // holds a NUL
int FileBinary(FILE* file);                    // its first 8192 bytes do; -1 when it cannot be read
int ConvertDosFileToUnixFile(FILE* in, FILE* out, int drop_all);  // 0, or 15
int ConvertUnixFileToDosFile(FILE* in, FILE* out, int always);
char* BuildFileName(char* out, const char* prefix, const char* extension, int size);  // host, prefix, time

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

// Statistics of the failover driver.
int CoreFOSetParameters(int mode);
int CoreFOStartStatistics(void);
int CoreFOStopStatistics(void);

// The host: texts of up to `size` bytes, each may be null. 0, or a status.
int GetHostInfo(char* name, char* type, char* version, int size);
int CoreIsOnlineFlashUpdateSupportedSDMAPI(void);  // asks the FC library's version

// Numbers a listed port by its place among the FC ports of its board, from 1, and returns the number.
struct SDMDevice;
int SetHBAHardwarePortNumber(struct SDMDevice* port);

// Kinds of drivers that other platforms have: -1 or 0, none of them runs here.
int isStorPortDriverSpecificHBA(void);
int GetHBADriverType(void);
int DetectMiniPortDriverType(void);
int DetectMiniPortDriverTypeForSingleAdapter(void);
int isSolarisVKADriverWithNPIV(void);
int DetectSolarisVKADriverWithNPIV(void);

// Hooks of the polling loop around the adapters; see core/runtime/os.h for those that do something.
int OSSPostInitializeDevices(void);
void OSSInitCorePollingLoop(void);
int OSSInnerCorePollingLoop(void);
int OSSOuterCorePollingLoop(void);
int OSSPostCorePollingLoop(void);
int OSSGenerateHostNotificationAlarm(void);
int OSSRebootHost(void);  // not offered: -1

// Straight to the FC library.
u32 CoreGetElsEchoPath(u32 handle, u16 port, u32 a, u32 b, u32 c, u32 d, u32* response_size);
// Notes the flash version on the board's own memory; only for type 20.
u32 CoreHandleVersionInI2cVpdOverAll(u32 handle, int type, const char* version, const char* date);
u32 CoreUpdateVersionInI2cVpdOverAll(u32 handle, u16 port, const char* version, const char* date, int type);

}  // extern "C"
#pragma GCC visibility pop
