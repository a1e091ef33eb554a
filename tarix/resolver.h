// Host names and addresses, as the switch's own commands accept them.
#pragma once

extern "C" {

// 4: neither an address nor the name of a host; then the resolver's code says why.
int validate_ipaddress_ex(const char* text, int* code);

// The resolver's message for a code. The server kind is 0 RADIUS, 1 LDAP, 2 TACACS+, -1 any other.
void get_fqdn_err(int code, char message[128], int serverKind);

} // extern "C"
