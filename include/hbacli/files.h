// Files of the caller's choice.
#ifndef HBACLI_FILES_H
#define HBACLI_FILES_H
#include <stdint.h>
#include <stdio.h>

#ifdef __cplusplus
extern "C" {
#endif
#pragma GCC visibility push(default)

// Whole files are read up to 409,600,000 bytes.
int getFileSize(const char* path, uint32_t* size);  // 0, 1 cannot open, 13 cannot measure
long filesize(FILE* file);
long GetBinaryFileSize(const char* path);
int CoreReadFileToBuffer(uint8_t** buffer, const char* path,
                         uint32_t* length);                     // a new block for free(); 0, -1, -17
int CoreCopyFile(const char* source, const char* destination);  // 0, or -1
int saveBufferToFile(const void* buffer, uint32_t count, const char* path);                     // 0, or 1
int WriteBufferToFile(const char* path, const char* mode, const void* buffer, uint32_t count);  // 0, 1, or 72
int isFileExists(const char* path);                                                             // can be read
int IsFileExist(const char* path);  // is a regular file
int isDirExists(const char* path);
int IsBinary(const void* buffer, uint32_t length);  // holds a NUL
int FileBinary(FILE* file);                         // its first 8192 bytes do; -1 when it cannot be read
int ConvertDosFileToUnixFile(FILE* in, FILE* out, int drop_all);  // 0, or 15
int ConvertUnixFileToDosFile(FILE* in, FILE* out, int always);
char* BuildFileName(char* out, const char* prefix, const char* extension, int size);  // host, prefix, time

#pragma GCC visibility pop
#ifdef __cplusplus
}
#endif
#endif
