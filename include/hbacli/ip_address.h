/* IP addresses as text, for host programs. `bytes` are 16, in the order written; an IPv4 address fills the
 * first four. */
#ifndef HBACLI_IP_ADDRESS_H
#define HBACLI_IP_ADDRESS_H
#include <stdint.h>
#ifdef __cplusplus
extern "C" {
#endif
#pragma GCC visibility push(default)

/* The classic forms of an IPv4 address, in network byte order. */
int inet_aton1(const char* text, uint32_t* address); /* 1 valid, 0 not; `address` may be null */
uint32_t parse_inetaddr(const char* text);           /* the address, or 529 (which is also 17.2.0.0) */
int validate_ip(const char* text);                   /* 0 when the points stand right, else 529 */

/* `asked`: 4 or 6, any other number for both. `type` becomes 1 for IPv4, 2 for IPv6, else 0. Returns 0, or 1
 * when the text is no such address. */
int cnaIPaddStrToUintWithProtType(const char* text, uint8_t* bytes, int asked, int* type);
int IPv4addStrToUint(const char* text, uint8_t* bytes);                   /* 0, or 1 */
int ipv6addr_IsIPv6Address(const char* text, int* error, uint8_t* bytes); /* 1 valid, 0 not */
void tokenize_ipv6_addr(uint8_t* bytes, const char* text, int* error);    /* converts without the checks */
int ipv6_CORE_verifyNumStr(const char* text); /* 0 for decimal digits alone, else 1 */

/* Why this thread's last IPv6 text was refused; and forgetting it. */
const char* ipv6addr_get_error_msg(void);
void ipv6addr_init_error_msg(void);

#pragma GCC visibility pop
#ifdef __cplusplus
}
#endif
#endif
