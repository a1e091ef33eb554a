#include "platform/text/addresses.h"

#include <arpa/inet.h>
#include <netdb.h>

#include <algorithm>
#include <array>
#include <cstring>

#include "platform/log.h"
#include "platform/result.h"
#include "platform/text/numbers.h"

namespace mox {
namespace {

using Ipv4 = std::array<uint8_t, 4>;
using Ipv6 = std::array<uint8_t, 16>;

constexpr uint32_t longestPrefix = 128;

template <typename Address>
std::optional<Address> parse(std::string_view text)
{
    constexpr int family = sizeof(Address) == sizeof(Ipv4) ? AF_INET : AF_INET6;
    char terminated[INET6_ADDRSTRLEN];
    Address address;
    if (copyText(terminated, text) && inet_pton(family, terminated, address.data()) == 1)
        return address;
    return std::nullopt;
}

Ipv6 networkOf(Ipv6 address, uint32_t prefix)
{
    for (uint32_t bit = prefix; bit < longestPrefix; ++bit)
        address[bit / 8] &= static_cast<uint8_t>(~(0x80 >> bit % 8));
    return address;
}

// Compares an address with an entry of an access list, in which a byte of 0 stands for any. 0: they match.
int32_t verify_ipv4access(const char* accessHost, const char* client)
{
    const auto host = parse<Ipv4>(accessHost);
    const auto address = parse<Ipv4>(client);
    const auto admits = [](uint8_t wanted, uint8_t byte) { return wanted == 0 || wanted == byte; };
    return host && address && std::equal(host->begin(), host->end(), address->begin(), admits) ? 0 : 1;
}

int32_t verify_ipv6access(const char* accessHost, const char* client)
{
    const auto [hostText, prefix] = mox_getipv6_address_prefix(accessHost);
    const bool hasPrefix = strchr(accessHost, '/');
    const auto host = parse<Ipv6>(hostText);
    const auto address = parse<Ipv6>(client);
    if (!address) {
        MOX_LOG(Failure, "inet_pton: no IPv6 address: %s", client);
        return 1;
    }
    if (!host) {
        MOX_LOG(Failure, "inet_pton of accesshost: no IPv6 address: %s", accessHost);
        return hasPrefix ? 1 : -1;
    }
    if (!hasPrefix)
        return *host != *address;
    return !prefix || *prefix == 0 || networkOf(*host, *prefix) != networkOf(*address, *prefix);
}

} // namespace

std::string getIPAddrFromInt(uint32_t address)
{
    return format("%u.%u.%u.%u", address >> 24, address >> 16 & 0xff, address >> 8 & 0xff, address & 0xff);
}

bool mox_validate_ip(const char* text)
{
    return text && (parse<Ipv4>(text) || parse<Ipv6>(text));
}

AddressAndPrefix mox_getipv6_address_prefix(std::string_view text)
{
    const auto slash = text.find('/');
    if (slash == text.npos)
        return {text, std::nullopt};
    return {text.substr(0, slash), parseNumber<uint32_t>(text.substr(slash + 1), 0, longestPrefix)};
}

} // namespace mox

using namespace mox;

int32_t MOX_IsValidIPV4(const char* text)
{
    std::string_view rest = text ? text : "";
    if (rest.ends_with('.'))
        rest.remove_suffix(1);
    for (int fields = 1;; ++fields) {
        const auto dot = rest.find('.');
        if (!parseNumber<uint8_t>(rest.substr(0, dot)))
            return 0;
        if (dot == rest.npos)
            return fields == 4;
        rest.remove_prefix(dot + 1);
    }
}

int32_t MOX_IsValidIPV6AddressPrefix(const char* text, int32_t prefixRequired)
{
    // Services of the switch accept neither addresses that begin with "::" nor embedded IPv4 addresses.
    if (!text || *text == ':' || strchr(text, '.'))
        return 0;
    const auto [address, prefix] = mox_getipv6_address_prefix(text);
    const bool hasPrefix = strchr(text, '/');
    return parse<Ipv6>(address) && (hasPrefix ? prefix.has_value() : !prefixRequired);
}

int32_t MOX_IsValidAddressPrefix(const char* text)
{
    return text && strchr(text, '.') ? MOX_IsValidIPV4(text) : MOX_IsValidIPV6AddressPrefix(text, 1);
}

int32_t MOX_IsValidAddress(const char* node)
{
    if (!node)
        return EAI_NONAME;
    addrinfo hints{};
    hints.ai_flags = AI_CANONNAME;
    hints.ai_family = AF_UNSPEC;
    hints.ai_socktype = SOCK_STREAM;
    hints.ai_protocol = IPPROTO_TCP;
    addrinfo* found = nullptr;
    if (const int error = getaddrinfo(node, "0", &hints, &found); error != 0)
        return error;
    const int32_t result = found ? 0 : -1;
    if (found)
        freeaddrinfo(found);
    return result;
}

int32_t validateDNSName(const char* text)
{
    const size_t length = text ? strlen(text) : 0;
    return length >= 4 && length <= 63 && !strchr(text, ' ') ? 0 : -1;
}

int32_t verify_ipaccess(const char* accessHost, const char* client)
{
    if (!accessHost || !client)
        return 1;
    const bool isIpv6 = strchr(client, ':');
    if (isIpv6 != (strchr(accessHost, ':') != nullptr))
        return 1;
    return isIpv6 ? verify_ipv6access(accessHost, client) : verify_ipv4access(accessHost, client);
}
