// How a request names an IP interface or an IP route: by port, data processor, address and prefix. The operations
// differ in a few steps and in their words, which each puts into its SelectorRules.
#pragma once

#include <array>
#include <map>

#include "platform/system/caller.h"
#include "providers/ethernet/extension/extension_ports.h"
#include "tarix/esm_ip.h"

namespace mox::inline ge {

constexpr int32_t extensionObjectNotFound = 0xff1509;

struct IpKeys {
    SlotPortKeys port;
    const MOX_PropertyDesc& dp;
    const MOX_PropertyDesc& address;
    const MOX_PropertyDesc& netMask;
    const MOX_PropertyDesc& prefixLength;
    const MOX_PropertyDesc* lanPort; // NULL: the class has none
    int32_t badLengthCode;
};

enum class Prefix {
    Required,
    KeptByRest, // a REST request may leave it out
    Optional,   // and a length of 0 is none
    Ignored,    // a mask is passed on as it is
};

struct SelectorRules {
    const IpKeys& keys;
    Prefix prefix;
    const char* suffixInRest;                  // refuses "address/length"
    const char* lengthMissingInRest = nullptr; // with Prefix::Required
    bool needsCapablePort = false;
};

struct ExtensionAddress {
    uint8_t family = 0;
    std::array<uint8_t, 16> bytes{};
    std::string text{};   // canonical for IPv6
    std::string suffix{}; // what followed a "/"
};

struct IpSelector {
    int32_t slot = 0;
    int32_t port = -1; // user port
    bool namedAsLanPort = false;
    uint16_t dp = 0;
    uint32_t node = 0;
    ExtensionAddress address;
    std::optional<int32_t> length;       // of the property
    std::optional<int32_t> suffixLength; // of an IPv6 address
};

using IpMask = std::array<uint8_t, 16>;

// These end the request when it is not in order.
void requireAdminDomainControl(const ObjectRequest&, const uint8_t* targetWwn);
IpSelector readSelector(const ObjectRequest&, const SelectorRules&);
std::optional<IpMask> readMask(const ObjectRequest&, const SelectorRules&, const IpSelector&);

// Nothing, and an error of the operation, when the text is no address.
std::optional<ExtensionAddress> mox_ValidateAndGetIPAddress(const ObjectRequest&, std::string_view text);

// The property's text; empty when there is none.
std::string_view givenText(const ObjectRequest&, const MOX_PropertyDesc&);

// ---- Records of the extension manager: esm_ipaddr_rec and esm_iproute_rec

std::string ipText(const uint8_t* address, int family);
std::string flagsText(void (*write)(char*, uint32_t), uint32_t status, size_t longest);

int32_t prefixLengthOf(const auto& record)
{
    return ip_get_pfx(record.mask, record.family);
}

std::string addressWithPrefix(const auto& record)
{
    return format("%s/%d", ipText(record.address, record.family).c_str(), prefixLengthOf(record));
}

// A length of 0 stands for any.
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

    // Those of each user port, in the extension manager's order.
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

// Reports a change that the extension manager has refused, in its words and then these.
void reportEsmFailure(const ObjectRequest&, int32_t code, const char* consequence);

} // namespace mox::inline ge
