// Reads and writes the table of management addresses, and the values in its slots.
#include "platform/switch/management_addresses.h"

#include <arpa/inet.h>

#include <algorithm>
#include <span>

#include "platform/result.h"
#include "platform/text/addresses.h"
#include "tarix/ham.h"
#include "tarix/switch.h"

namespace mox {
namespace {

// The table in the platform's form.
struct PlatformTable {
    ipAdmLocalAddrId localIds[ipAdmLocalLimit];
    sockaddr_storage localAddrs[ipAdmLocalLimit];
    uint8_t localPrefixes[ipAdmLocalLimit];
    uint32_t localFlags[ipAdmLocalLimit];
    ipAdmGwAddrId gwIds[ipAdmGatewayLimit];
    sockaddr_storage gwAddrs[ipAdmGatewayLimit];
    uint32_t gwFlags[ipAdmGatewayLimit];
    alignas(8) ipAdmAddrTable::Area40 area40;
    alignas(8) ipAdmAddrTable::Area44 area44;

    ipAdmAddrTable record(int32_t localCount, int32_t gwCount, uint32_t flags)
    {
        return {localCount, localIds, localAddrs, localPrefixes, localFlags, gwCount,
                gwIds,      gwAddrs,  gwFlags,    flags,         &area40,    &area44};
    }
};

std::span<const uint8_t> bytesOf(const sockaddr_storage& address, int family)
{
    if (family == AF_INET)
        return {reinterpret_cast<const uint8_t*>(&reinterpret_cast<const sockaddr_in&>(address).sin_addr), 4};
    return {reinterpret_cast<const uint8_t*>(&reinterpret_cast<const sockaddr_in6&>(address).sin6_addr), 16};
}

bool sameAddress(const sockaddr_storage& a, const sockaddr_storage& b, int family)
{
    const auto left = bytesOf(a, family), right = bytesOf(b, family);
    return std::equal(left.begin(), left.end(), right.begin());
}

bool isZero(const sockaddr_storage& address)
{
    const auto bytes = bytesOf(address, address.ss_family);
    return std::all_of(bytes.begin(), bytes.end(), [](uint8_t byte) { return byte == 0; });
}

std::string textOf(const sockaddr_storage& address, int family)
{
    char text[INET6_ADDRSTRLEN] = "";
    inet_ntop(family, bytesOf(address, family).data(), text, sizeof text);
    return text;
}

const char* zeroAddress(int family)
{
    return family == AF_INET ? "0.0.0.0" : "::";
}

std::optional<sockaddr_storage> parseAddress(std::string_view text)
{
    const std::string terminated(text);
    sockaddr_storage address{};
    for (const int family : {AF_INET, AF_INET6}) {
        if (inet_pton(family, terminated.c_str(), const_cast<uint8_t*>(bytesOf(address, family).data())) == 1) {
            address.ss_family = static_cast<sa_family_t>(family);
            return address;
        }
    }
    return std::nullopt;
}

SlotChange badAddress(const std::string& text)
{
    return {false, format("Bad IP Address: %s\n", text.c_str())};
}

void mark(uint32_t& flags, uint32_t flag, bool on)
{
    flags = on ? flags | flag : flags & ~flag;
}

SlotChange writeAddress(LocalAddress& slot, const std::string& text, bool maskGoesWithAddress)
{
    const auto [addressText, prefix] = mox_getipv6_address_prefix(text);
    const auto address = parseAddress(addressText);
    const bool isIpv6 = slot.id.family == AF_INET6;
    if (!address || address->ss_family != slot.id.family || (isIpv6 && !prefix))
        return badAddress(text);

    const LocalAddress before = slot;
    const bool removes = isZero(*address);
    if (!removes || maskGoesWithAddress)
        slot.address = *address;
    if (isIpv6)
        slot.prefix = static_cast<uint8_t>(*prefix);
    mark(slot.flags, IPADM_NO_ADDRESS, removes);
    if (isIpv6)
        mark(slot.flags, IPADM_NO_PREFIX, removes);
    else if (maskGoesWithAddress)
        mark(slot.flags, IPADM_NO_PREFIX, removes || slot.prefix == 0);
    return {!(slot == before), {}};
}

template <typename Table>
auto locate_gw_idx(Table& table, const AddressOwner& owner, int family)
{
    const auto found = std::find_if(table.gateways.begin(), table.gateways.end(), [&](const Gateway& gateway) {
        return gateway.id.ownerKind == owner.kind && gateway.id.owner == owner.number && gateway.id.family == family;
    });
    return found == table.gateways.end() ? nullptr : &*found;
}

std::optional<std::string> ipv4Gateway(const AddressTable& table, const AddressOwner& owner)
{
    const auto* gateway = locate_gw_idx(table, owner, AF_INET);
    if (!gateway)
        return std::nullopt;
    return gateway->isSet() ? getGatewayStr(*gateway) : "0.0.0.0";
}

SlotChange setIpv4Gateway(AddressTable& table, const std::string& text, const AddressOwner& owner)
{
    if (ipAdmAddrValid(text.c_str(), 0) == -1)
        return badAddress(text);
    auto* gateway = locate_gw_idx(table, owner, AF_INET);
    if (!gateway)
        return {false, format("Invalid Gateway specified: %s\n", text.c_str())};
    return setGatewayIpAddr(*gateway, text);
}

// ---- Plain texts

std::string textOrNone(AddressFormatter formatter, const LocalAddress* slot)
{
    const auto text = slot ? formatter(*slot) : std::nullopt;
    return text.value_or("none");
}

void readIpv4(const AddressTable& table, const AddressOwner& owner, int32_t cp, Ipv4Settings& out)
{
    const int32_t place = get_local_ifidx(table, owner);
    const auto* slot = place < 0 ? nullptr : &table.local[place];
    out.address = textOrNone(getLocalIPAddrStr, slot);
    out.mask = textOrNone(getLocalIPMaskStr, slot);
    out.gateway = getGWIPAddrStr(table, cp).value_or("none");
}

} // namespace

bool LocalAddress::belongsTo(ipAdmInterface interface, const AddressOwner& owner) const
{
    return id.interface == interface && id.ownerKind == owner.kind &&
           (owner.kind == IPADM_SWITCH || id.owner == owner.number);
}

AddressOrigin LocalAddress::origin(bool dhcp) const
{
    if (id.family == AF_INET)
        return dhcp ? DHCP_IPV4 : STATIC_IPV4;
    return flags & IPADM_STATELESS ? STATELESS_IPV6 : flags & IPADM_STATEFUL ? STATEFUL_IPV6 : STATIC_IPV6;
}

std::string_view LocalAddress::state() const
{
    return flags & IPADM_TENTATIVE ? "tentative" : flags & IPADM_DEPRECATED ? "deprecated" : "preferred";
}

bool LocalAddress::operator==(const LocalAddress& other) const
{
    return isSet() == other.isSet() && hasPrefix() == other.hasPrefix() &&
           (!isSet() || sameAddress(address, other.address, id.family)) && (!hasPrefix() || prefix == other.prefix);
}

AddressOrigin Gateway::origin(bool dhcp) const
{
    if (id.family == AF_INET)
        return dhcp ? DHCP_IPV4 : STATIC_IPV4;
    return flags & IPADM_STATELESS ? STATELESS_IPV6 : STATIC_IPV6;
}

bool Gateway::operator==(const Gateway& other) const
{
    const auto isStatic = [](const Gateway& gateway) { return gateway.flags & IPADM_STATIC_GATEWAY; };
    return isSet() == other.isSet() &&
           (!isSet() || (sameAddress(address, other.address, id.family) && isStatic(*this) == isStatic(other)));
}

int32_t getIPAddresses(AddressTable& out)
{
    PlatformTable arrays{};
    auto record = arrays.record(ipAdmLocalLimit, ipAdmGatewayLimit, 0);
    int status = ipAdmLocalAddrIdGet(record.localIds, &record.localCount);
    if (status == 0)
        status = ipAdmGwAddrIdGet(record.gwIds, &record.gwCount);
    if (status == 0)
        status = ipAdmIpAddrGet(&record);
    if (status != 0)
        return status;

    out = {};
    out.flags = record.flags;
    out.area40 = std::to_array(arrays.area40);
    out.area44 = std::to_array(arrays.area44);
    for (int32_t i = 0; i < std::min(record.localCount, ipAdmLocalLimit); ++i)
        out.local.push_back({arrays.localIds[i], arrays.localAddrs[i], arrays.localPrefixes[i], arrays.localFlags[i]});
    for (int32_t i = 0; i < std::min(record.gwCount, ipAdmGatewayLimit); ++i)
        out.gateways.push_back({arrays.gwIds[i], arrays.gwAddrs[i], arrays.gwFlags[i]});
    return 0;
}

int32_t get_local_ifidx(const AddressTable& table, const AddressOwner& owner, int32_t interface)
{
    const auto found = std::find_if(table.local.begin(), table.local.end(), [&](const LocalAddress& slot) {
        return slot.id.family == AF_INET && slot.belongsTo(IPADM_ETHERNET, owner) &&
               (owner.kind != IPADM_BLADE || slot.id.logicalSwitch == interface);
    });
    return found == table.local.end() ? -1 : static_cast<int32_t>(found - table.local.begin());
}

int32_t setIPAddresses(const AddressTable& table)
{
    PlatformTable arrays{};
    const auto localCount = std::min<size_t>(table.local.size(), ipAdmLocalLimit);
    for (size_t i = 0; i < localCount; ++i) {
        const auto& slot = table.local[i];
        arrays.localIds[i] = slot.id;
        arrays.localAddrs[i] = slot.address;
        arrays.localPrefixes[i] = slot.prefix;
        arrays.localFlags[i] = slot.flags;
    }
    const auto gwCount = std::min<size_t>(table.gateways.size(), ipAdmGatewayLimit);
    for (size_t i = 0; i < gwCount; ++i) {
        const auto& gateway = table.gateways[i];
        arrays.gwIds[i] = gateway.id;
        arrays.gwAddrs[i] = gateway.address;
        arrays.gwFlags[i] = gateway.flags;
    }
    std::ranges::copy(table.area40, arrays.area40);
    std::ranges::copy(table.area44, arrays.area44);
    const auto record = arrays.record(static_cast<int32_t>(localCount), static_cast<int32_t>(gwCount), table.flags);
    return ipAdmIpAddrSet(&record, 0, 0);
}

std::optional<std::string> getLocalIPAddrStr(const LocalAddress& slot)
{
    return slot.isSet() ? textOf(slot.address, slot.id.family) : "0.0.0.0";
}

std::optional<std::string> getLocalIPAddrStrEx(const LocalAddress& slot)
{
    auto text = slot.isSet() ? textOf(slot.address, slot.id.family) : zeroAddress(slot.id.family);
    if (slot.id.family == AF_INET6)
        text += '/' + std::to_string(slot.prefix);
    return text;
}

std::optional<std::string> getLocalIPMaskStr(const LocalAddress& slot)
{
    char mask[INET_ADDRSTRLEN] = "0.0.0.0";
    if (slot.id.family != AF_INET || (slot.hasPrefix() && ipAdmPrefixToMask(slot.prefix, mask, sizeof mask) != 0))
        return std::nullopt;
    return mask;
}

std::string getGatewayStr(const Gateway& gateway)
{
    return gateway.isSet() ? textOf(gateway.address, gateway.id.family) : "";
}

SlotChange setLocalIpAddr(LocalAddress& slot, const std::string& text)
{
    return writeAddress(slot, text, false);
}

SlotChange setLocalIpAddrEx(LocalAddress& slot, const std::string& text)
{
    return writeAddress(slot, text, true);
}

SlotChange setLocalIpMask(LocalAddress& slot, const std::string& mask)
{
    uint8_t prefix = 0;
    if (slot.id.family != AF_INET || ipAdmMaskValid(mask.c_str(), 0) == -1 ||
        (mask != "0.0.0.0" && ipAdmMaskToPrefix(mask.c_str(), &prefix) != 0))
        return {false, format("Bad IP Mask: %s\n", mask.c_str())};
    const LocalAddress before = slot;
    slot.prefix = prefix;
    mark(slot.flags, IPADM_NO_PREFIX, prefix == 0);
    return {!(slot == before), {}};
}

SlotChange setGatewayIpAddr(Gateway& gateway, const std::string& text)
{
    const auto address = parseAddress(text);
    if (!address || address->ss_family != gateway.id.family ||
        (address->ss_family == AF_INET && ipAdmAddrValid(text.c_str(), 0) == -1))
        return badAddress(text);
    const Gateway before = gateway;
    const bool removes = isZero(*address);
    gateway.address = *address;
    mark(gateway.flags, IPADM_NO_ADDRESS, removes);
    if (address->ss_family == AF_INET6 && !removes)
        mark(gateway.flags, IPADM_STATIC_GATEWAY, true);
    return {!(gateway == before), {}};
}

std::vector<std::string> getGWAddrInfo(const AddressTable& table, int32_t cp)
{
    std::vector<std::string> texts;
    for (const auto& gateway : table.gateways) {
        if (gateway.belongsTo(cp) && gateway.isSet())
            texts.push_back(getGatewayStr(gateway));
    }
    return texts;
}

std::optional<std::string> getGWIPAddrStr(const AddressTable& table, int32_t cp)
{
    return ipv4Gateway(table, {IPADM_CP, cp});
}

std::optional<std::string> getGWIPStr(const AddressTable& table, int32_t slot)
{
    return ipv4Gateway(table, {IPADM_BLADE, slot});
}

std::optional<std::string> getIpv6GWIPAddrStr(const AddressTable& table, int32_t cp)
{
    const auto* gateway = locate_gw_idx(table, {IPADM_CP, cp}, AF_INET6);
    if (!gateway || !gateway->isSet() || !(gateway->flags & IPADM_STATIC_GATEWAY))
        return std::nullopt;
    return getGatewayStr(*gateway);
}

SlotChange setGwIpAddr(AddressTable& table, const std::string& text, int32_t cp)
{
    return setIpv4Gateway(table, text, {IPADM_CP, cp});
}

SlotChange setGwIP(AddressTable& table, const std::string& text, int32_t slot)
{
    return setIpv4Gateway(table, text, {IPADM_BLADE, slot});
}

SlotChange setIpv6GwIpAddr(AddressTable& table, const std::string& text, int32_t cp)
{
    auto* gateway = locate_gw_idx(table, {IPADM_CP, cp}, AF_INET6);
    if (!gateway)
        return {};
    if (!text.empty())
        return setGatewayIpAddr(*gateway, text);
    const bool removes = gateway->isSet() && (gateway->flags & IPADM_STATIC_GATEWAY);
    if (removes)
        gateway->flags |= IPADM_NO_ADDRESS;
    return {removes, {}};
}

int32_t getSwitchIpAddress(SwitchIpv4Settings& out)
{
    AddressTable table;
    if (const int32_t status = getIPAddresses(table); status != 0)
        return status;
    readIpv4(table, {}, getThisCPNum(), out);
    const auto ofThisSwitch = [](const LocalAddress& slot) {
        return slot.id.family == AF_INET && slot.belongsTo(IPADM_IPFC) && slot.id.owner == getMySwitch();
    };
    const auto ipfc = std::find_if(table.local.begin(), table.local.end(), ofThisSwitch);
    const auto* slot = ipfc == table.local.end() ? nullptr : &*ipfc;
    out.ipfcAddress = textOrNone(getLocalIPAddrStr, slot);
    out.ipfcMask = textOrNone(getLocalIPMaskStr, slot);
    return 0;
}

int32_t getCpIpAddress(int32_t cp, Ipv4Settings& out)
{
    AddressTable table;
    if (const int32_t status = getIPAddresses(table); status != 0)
        return status;
    readIpv4(table, {IPADM_CP, cp}, cp, out);
    return 0;
}

Ipv6Settings ipv6Settings(const AddressTable& table, const AddressOwner& owner, int32_t cp, bool withAutoconfigured)
{
    const uint32_t skipped = withAutoconfigured ? IPADM_DEPRECATED : IPADM_STATELESS;
    Ipv6Settings settings;
    for (const auto& slot : table.local) {
        if (slot.isIpv6InUse() && slot.belongsTo(IPADM_ETHERNET, owner) && !(slot.flags & skipped))
            settings.addresses.push_back(*getLocalIPAddrStrEx(slot));
    }
    for (const auto& gateway : table.gateways) {
        if (gateway.belongsTo(cp) && gateway.isSet() && gateway.id.family == AF_INET6)
            settings.gateways.push_back(getGatewayStr(gateway));
    }
    return settings;
}

int32_t getCpIpAddressV6(int32_t cp, Ipv6Settings& out)
{
    AddressTable table;
    const int32_t status = getIPAddresses(table);
    if (status == 0)
        out = ipv6Settings(table, {IPADM_CP, cp}, cp, table.autoconfiguration());
    return status;
}

} // namespace mox
