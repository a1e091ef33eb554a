// Host names and addresses, as the switch's own commands accept them.
#pragma once

#include <cstdint>

extern "C" {

// 4: neither an address nor the name of a host; then the resolver's code says why.
[[nodiscard]] int validate_ipaddress_ex(const char* text, int* code);

// The resolver's message for a code. The server kind is 0 RADIUS, 1 LDAP, 2 TACACS+, -1 any other.
void get_fqdn_err(int code, char message[128], int serverKind);

// Tells what kind of address a text is, and stores the bytes of an IPv6 address.
enum AddressForm : int32_t { ADDRESS_UNUSABLE = -1, ADDRESS_IPV6 = 0, ADDRESS_OTHER = 1 };
[[nodiscard]] int getAddrIPv6(const char* text, uint8_t address[16]);

} // extern "C"
