// Memory and texts: small services that work on the caller's own buffers.
#ifndef HBACLI_TEXT_H
#define HBACLI_TEXT_H
#include <stddef.h>

#ifdef __cplusplus
extern "C" {
#endif
#pragma GCC visibility push(default)

// Memory. What these return is released with CoreFree(); a size of 0 gives null.
void* CoreMalloc(size_t size);
void* CoreZMalloc(size_t size);
void* CoreRMalloc(void* block, size_t size);  // the old content is not kept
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

#pragma GCC visibility pop
#ifdef __cplusplus
}
#endif
#endif
