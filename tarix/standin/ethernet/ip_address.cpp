#include "tarix/ip_address.h"

#include <arpa/inet.h>

#include <cstring>

int ip_pton(uint8_t address[16], const char* text)
{
    memset(address, 0, 16);
    return inet_pton(AF_INET, text, address) == 1 ? IP_V4 : inet_pton(AF_INET6, text, address) == 1 ? IP_V6 : 0;
}

void ip_ntop(char text[46], const uint8_t address[16], int family)
{
    inet_ntop(family == IP_V4 ? AF_INET : AF_INET6, address, text, 46);
}

int ip_get_pfx(const uint8_t mask[16], int family)
{
    int length = 0;
    while (length < (family == IP_V4 ? 32 : 128) && mask[length / 8] & 0x80 >> length % 8)
        ++length;
    return length;
}

void ip_set_pfx(uint8_t mask[16], int length)
{
    memset(mask, 0, 16);
    for (int bit = 0; bit < length; ++bit)
        mask[bit / 8] |= 0x80 >> bit % 8;
}

int ipaddr_comp(const uint8_t a[16], const uint8_t b[16], int family)
{
    return memcmp(a, b, family == IP_V4 ? 4 : 16);
}
