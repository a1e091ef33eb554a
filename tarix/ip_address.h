// IP addresses and masks as the extension manager keeps them: 16 bytes in network order, IPv4 in the first four.
#pragma once

#include <cstdint>

extern "C" {

enum IpFamily : uint8_t { IP_V4 = 4, IP_V6 = 6 };

[[nodiscard]] int ip_pton(uint8_t address[16], const char* text); // returns the family; 0 or less: not an address
void ip_ntop(char text[46], const uint8_t address[16], int family);
[[nodiscard]] int ip_get_pfx(const uint8_t mask[16], int family);                    // the prefix length
void ip_set_pfx(uint8_t mask[16], int length);                                       // 0 to 128
[[nodiscard]] int ipaddr_comp(const uint8_t a[16], const uint8_t b[16], int family); // 0: equal

} // extern "C"
