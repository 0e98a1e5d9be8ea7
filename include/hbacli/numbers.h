// Numbers and names in texts, bits, byte order and checksums.
#ifndef HBACLI_NUMBERS_H
#define HBACLI_NUMBERS_H
#include <stdint.h>

#ifdef __cplusplus
extern "C" {
#endif
#pragma GCC visibility push(default)

// Names and numbers in texts. Names: pairs of digits, in one run or joined by "-".
int WWNatoi(const char* text, uint8_t* name8);                // 0, or 130
int PortIDatoi(const char* text, uint8_t* id3);               // 0, or 131
int GetStringWWN(const uint8_t* name8, char* out, int size);  // the length, or -1
int GetStringPortID(const uint8_t* id3, char* out, int size);
int CheckNumber(const char* text);           // the number, or -1
int CheckLunID(const char* text);            // likewise, as 16 bits with a sign
int ValidateBinaryString(const char* text);  // 0, or -1
int bin2dec(const char* text);
int ValidateHexInput(const char* text, char* out, int most);  // 0, 135, or 115; `out` takes `most` characters
int CheckHexNumber(const char* text);                         // 0, or -1
int FillDataPattern(const char* text, uint8_t* out8);         // 0, or -1: no pattern of up to 8 bytes
int BuildHexStr(const char* text, uint8_t* out, int length);  // the first byte
uint32_t hexToDec(const char* text);  // blanks anywhere; 0 when another character stands in the text
long HexToLong(const char* text);
long hexToDec2(const char* text);
uint32_t HexToULong(const char* text);
uint64_t HexToULong64(const char* text);
long TrimHexString(const char* text);  // hexadecimal when there is an "x" in it

char* DecToHex(int value, char* out);  // the low byte
int int2hex(uint32_t value, char* out, int size);
char* itoa(int value, char* out, int base);
// The end of `out`, which has two digits for each character and a NUL, whatever `size` says.
char* ConvertAsciiStrToHexStr(char* out, const char* text, int size, int flag);
float intBitsToFloat(uint32_t bits);
// The sum of a version's numbers. A text that sums to 0 becomes "N/A", for which it must have room.
int getVersion(char* text);

int swapshort(int value);
int swapint(int value);
int swapData(int value, int flag);
int Chg_Endian(uint8_t* buffer, int length);

int GetMSB(uint32_t value);
int Sign(int value);
int findbit(int value, int bit, int sixteen);  // -1 outside the 8 or 16 bits
uint32_t bit_set(uint32_t word, int bit);
uint32_t bit_clr(uint32_t word, int bit);
uint32_t bit_tst(uint32_t word, int bit);
uint32_t ReverseBits(uint32_t value, int highest);  // complements the bits from `highest` down

// What makes the buffer sum to 0 when it stands at `index`, where `store` puts it.
uint8_t ComputeChecksum8(uint8_t* buffer, int length, int index, int store);
uint16_t ComputeChecksum16(uint8_t* buffer, int length, int index, int store);
uint32_t ComputeChecksum32(uint8_t* buffer, int length, int index, int store);

uint32_t CoreCalcLunSize(uint64_t last_block, uint32_t block_size);  // MiB
void HexDump(const uint8_t* buffer, int length);

#pragma GCC visibility pop
#ifdef __cplusplus
}
#endif
#endif
