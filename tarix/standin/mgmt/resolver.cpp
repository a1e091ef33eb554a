/*
 * Decides from the form of a text alone whether it can name a host, without asking a name server.
 * A text is tried as an IPv4 or IPv6 address first and then as a host name, label by label.
 */
#include "tarix/resolver.h"

#include <algorithm>
#include <cctype>
#include <cstdio>
#include <string_view>

#include <arpa/inet.h>
#include <netdb.h>

#include "tarix/standin/call.h"

using namespace tarix;

namespace {

bool isAddress(const char* text)
{
    in6_addr address;
    return inet_pton(AF_INET, text, &address) == 1 || inet_pton(AF_INET6, text, &address) == 1;
}

// A label has 1 to 63 characters and no hyphen at either end; underscores are allowed.
bool isLabel(std::string_view text)
{
    const auto isAllowed = [](unsigned char c) { return isalnum(c) || c == '-' || c == '_'; };
    return !text.empty() && text.size() <= 63 && text.front() != '-' && text.back() != '-' &&
           std::all_of(text.begin(), text.end(), isAllowed);
}

// Whether a text is a well-formed host name. Every such name counts as known, without a lookup.
bool isHostName(std::string_view text)
{
    if (text.size() > 253)
        return false;
    // Each turn checks the label before a dot and cuts it off, leaving the last one for below. A
    // trailing dot leaves an empty label, which is refused.
    for (size_t dot; (dot = text.find('.')) != text.npos; text.remove_prefix(dot + 1))
        if (!isLabel(text.substr(0, dot)))
            return false;
    const auto isDigit = [](unsigned char c) { return isdigit(c) != 0; };
    return isLabel(text) && !std::all_of(text.begin(), text.end(), isDigit); // digits alone are a wrong address
}

} // namespace

int validate_ipaddress_ex(const char* text, int* code)
{
    constexpr int unknownHost = 4;
    const Call call(__func__);
    *code = EAI_NONAME;
    if (call.fails)
        return call.code;
    if (!isAddress(text) && !isHostName(text))
        return unknownHost;
    *code = 0;
    return 0;
}

void get_fqdn_err(int code, char message[128], int)
{
    const Call call(__func__);
    snprintf(message, 128, "%s", gai_strerror(code));
}

int getAddrIPv6(const char* text, uint8_t address[16])
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    if (inet_pton(AF_INET6, text, address) == 1)
        return ADDRESS_IPV6;
    return isAddress(text) || isHostName(text) ? ADDRESS_OTHER : ADDRESS_UNUSABLE;
}
