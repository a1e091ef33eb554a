// Reads the keys by which a request names an IP interface or an IP route: port, data processor, address and prefix. The
// operations differ in some checks and error texts, which they pass as SelectorRules.
#pragma once

#include <array>
#include <map>

#include "core/kit/fill_from.h"
#include "platform/system/caller.h"
#include "providers/ethernet/extension/extension_ports.h"
#include "tarix/esm_ip.h"

namespace mox::inline ge {

struct IpKeys {
    SlotPortKeys port;
    const MOX_PropertyDesc& dp;
    const MOX_PropertyDesc& address;
    const MOX_PropertyDesc& netMask;
    const MOX_PropertyDesc& prefixLength;
    const MOX_PropertyDesc* lanPort; // NULL: the class has no such property
    int32_t badLengthCode;
};

enum class Prefix {
    Required,
    KeptByRest, // REST requests may omit it, and it is then unchanged
    Optional,   // a length of 0 counts as not given
    Ignored,    // the length is ignored, and a mask is used as given
};

struct SelectorRules {
    const IpKeys& keys;
    Prefix prefix;
    const char* suffixInRest;                  // error text for "address/length" in a REST request
    const char* lengthMissingInRest = nullptr; // used with Prefix::Required
    bool needsCapablePort = false;
};

struct ExtensionAddress {
    uint8_t family = 0;
    std::array<uint8_t, 16> bytes{};
    std::string text{};   // in canonical form for IPv6
    std::string suffix{}; // the part after a "/"
};

struct IpSelector {
    int32_t slot = 0;
    int32_t port = -1; // user port
    bool namedAsLanPort = false;
    uint16_t dp = 0;
    uint32_t node = 0;
    ExtensionAddress address;
    std::optional<int32_t> length;       // from the property
    std::optional<int32_t> suffixLength; // from the text of an IPv6 address
};

using IpMask = std::array<uint8_t, 16>;

// These refuse a request that is not valid.
void requireAdminDomainControl(const ObjectRequest&, const uint8_t* targetWwn);
IpSelector readSelector(const ObjectRequest&, const SelectorRules&);
std::optional<IpMask> readMask(const ObjectRequest&, const SelectorRules&, const IpSelector&);

// Reads an IP address. An invalid one is reported on the operation and gives no value.
std::optional<ExtensionAddress> mox_ValidateAndGetIPAddress(const ObjectRequest&, std::string_view text);

// The text of a property; empty when the request does not have it.
std::string_view givenText(const ObjectRequest&, const MOX_PropertyDesc&);

// ---- Records of the extension manager. The templates take esm_ipaddr_rec and esm_iproute_rec

int readIpAddress(uint8_t* address, const std::string& text); // returns the family; 0 or less: not an address
std::string ipText(const uint8_t* address, int family);
std::string flagsText(void (*write)(char*, uint32_t), uint32_t status, size_t longest);

int32_t prefixLengthOf(const auto& record)
{
    return ip_get_pfx(record.mask, record.family);
}

// Only REST clients are shown the mask.
template <typename Record>
void getNetMask(GetFrom<Record>& get)
{
    if (isRestSession(get.session) && get.from.family == IP_V4)
        get.value(ipText(get.from.mask, IP_V4));
}

std::string addressWithPrefix(const auto& record)
{
    return format("%s/%d", ipText(record.address, record.family).c_str(), prefixLengthOf(record));
}

// Whether a record is the one that the request names. A length of 0 matches any prefix length.
bool isSelected(const auto& record, const IpSelector& selector, int32_t length)
{
    return record.uport == selector.port && record.family == selector.address.family && record.dp == selector.dp &&
           (length == 0 || prefixLengthOf(record) == length) &&
           ipText(record.address, record.family) == selector.address.text;
}

void putSelector(auto& record, const IpSelector& selector, const std::optional<IpMask>& mask)
{
    record.uport = selector.port;
    record.dp = selector.dp;
    record.family = selector.address.family;
    std::ranges::copy(selector.address.bytes, record.address);
    std::ranges::copy(mask.value_or(IpMask{}), record.mask);
}

void markSupplied(auto& record, uint32_t fields)
{
    record.validMask |= fields;
    record.changeMask |= fields;
}

template <typename Record>
struct EsmRecords {
    int status;
    std::vector<Record> all;

    // The records grouped by user port, in the extension manager's order.
    std::map<int32_t, std::vector<Record>> byPort() const
    {
        std::map<int32_t, std::vector<Record>> groups;
        for (const Record& record : all)
            groups[record.uport].push_back(record);
        return groups;
    }
};

template <typename Record>
EsmRecords<Record> fetchRecords(int (*get)(int, uint32_t, int, int, Record**, uint32_t*), const MOX_Session* session,
                                uint32_t node, int32_t port)
{
    Record* records = nullptr;
    uint32_t count = 0;
    const int status = get(mox_get_extension_app_name(session), node, port, 0, &records, &count);
    const Allocated<Record> owner(records);
    if (status != 0 || !records)
        return {status, {}};
    return {0, {records, records + count}};
}

// Reports a change that the extension manager refused, with its error text followed by `consequence`.
void reportEsmFailure(const ObjectRequest&, int32_t code, const char* consequence);

} // namespace mox::inline ge
