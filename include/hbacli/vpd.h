// Images of a board's vital product data, for people who look into them. All output goes to standard output.
#ifndef HBACLI_VPD_H
#define HBACLI_VPD_H
#include <stdint.h>

#include "hbacli/ports.h"

#ifdef __cplusplus
extern "C" {
#endif
#pragma GCC visibility push(default)

void DumpVpd(const uint8_t* image, int size);    // its bytes
void printTags(const uint8_t* image, int size);  // its parts, with their lengths
void printVdp2(const uint8_t* image, int size);  // its tags and keywords
void printVdp(const uint8_t* image, int size);   // the lines of -i vpd, all versions among them

// Rewrites the versions with two digits a number; the checksum stays. 0, or 160 at a keyword that it does not
// know.
int parseVPD(uint8_t* image, int size);

// 0, also without such a keyword, which leaves `serial` alone; 160 no image, 161 a damaged one, 163 no room.
int getSerialNoFromVPD(const uint8_t* image, int size, char* serial, int serial_size);

int checkVpdCheckSum(SDMDevice* port);  // 0; 160 no port, 161 damaged, 162 wrong, 164 not readable

#pragma GCC visibility pop
#ifdef __cplusplus
}
#endif
#endif
