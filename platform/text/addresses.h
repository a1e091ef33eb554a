// IP addresses in requests and settings. More checks: mox/platform.h.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

#include <mox/platform.h>

namespace mox {

// Writes an address as "192.0.2.1". Its most significant byte comes first.
std::string getIPAddrFromInt(uint32_t address);

bool mox_validate_ip(const char* text); // IPv4 or IPv6, without a prefix length

// An address like "fe80::1/64" in its two parts. There is no prefix if the text does not have one from 0 to 128.
struct AddressAndPrefix {
    std::string_view address; // part of the text
    std::optional<uint32_t> prefix;
};
AddressAndPrefix mox_getipv6_address_prefix(std::string_view text);

} // namespace mox
