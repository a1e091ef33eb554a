// The management addresses of the switch, of each control processor (CP), and of the IP-over-FC (IPFC) interface of
// each logical switch.
#pragma once

#include <array>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "tarix/ipadm.h"

namespace mox {

// Where an address comes from. A property shows or replaces addresses of one or more origins.
enum AddressOrigin : uint32_t {
    STATIC_IPV4 = 0x1,
    STATIC_IPV6 = 0x4,
    DHCP_IPV4 = 0x8,
    STATEFUL_IPV6 = 0x10, // DHCPv6
    STATELESS_IPV6 = 0x20,

    STATIC_ADDRESSES = STATIC_IPV4 | STATIC_IPV6,
    STATEFUL_ADDRESSES = DHCP_IPV4 | STATEFUL_IPV6,
};

// The owner of an address. The number is that of a CP or of a blade's slot; the switch has none.
struct AddressOwner {
    int32_t kind = IPADM_SWITCH; // ipAdmOwner
    int32_t number = 0;
};

struct LocalAddress {
    ipAdmLocalAddrId id{};
    sockaddr_storage address{};
    uint8_t prefix = 0; // length; IPv4 shows it as a mask
    uint32_t flags = 0; // ipAdmFlag

    bool isSet() const { return !(flags & IPADM_NO_ADDRESS); }
    bool hasPrefix() const { return !(flags & IPADM_NO_PREFIX); }
    bool isIpv6InUse() const { return id.family == AF_INET6 && isSet() && hasPrefix(); }
    bool belongsTo(ipAdmInterface, const AddressOwner& = {}) const;
    AddressOrigin origin(bool dhcp) const;
    std::string_view state() const;             // of an IPv6 address: "tentative", "deprecated" or "preferred"
    bool operator==(const LocalAddress&) const; // compares the values, not the identity
};

struct Gateway {
    ipAdmGwAddrId id{};
    sockaddr_storage address{};
    uint32_t flags = 0;

    bool isSet() const { return !(flags & IPADM_NO_ADDRESS); }
    bool belongsTo(int32_t cp) const { return id.ownerKind == IPADM_CP && id.owner == cp; }
    AddressOrigin origin(bool dhcp) const;
    bool operator==(const Gateway&) const;
};

// Slots for addresses, whether they are set or not. The platform decides on their identities and their order.
struct AddressTable {
    std::vector<LocalAddress> local;
    std::vector<Gateway> gateways;
    uint32_t flags = 0; // ipAdmAddrTable::Flag
    // Data of the platform that go back to it as they are.
    std::array<uint8_t, sizeof(ipAdmAddrTable::Area40)> area40{};
    std::array<uint8_t, sizeof(ipAdmAddrTable::Area44)> area44{};

    bool dhcp() const { return flags & ipAdmAddrTable::DHCP; }
    bool autoconfiguration() const { return flags & ipAdmAddrTable::AUTOCONFIGURATION; }
    bool operator==(const AddressTable&) const = default;
};

// These return 0 or the platform's status.
[[nodiscard]] int32_t getIPAddresses(AddressTable&);
[[nodiscard]] int32_t setIPAddresses(const AddressTable&);

// Returns the position of an owner's IPv4 slot among the local ones, or -1. Blades have the Ethernet interfaces 0
// and 1.
int32_t get_local_ifidx(const AddressTable&, const AddressOwner&, int32_t interface = 0);

// ---- One slot

// These return nothing when the slot has no such value.
using AddressFormatter = std::optional<std::string> (*)(const LocalAddress&);
std::optional<std::string> getLocalIPAddrStr(const LocalAddress&);   // "0.0.0.0" when not set
std::optional<std::string> getLocalIPAddrStrEx(const LocalAddress&); // IPv6 with its prefix length
std::optional<std::string> getLocalIPMaskStr(const LocalAddress&);   // of IPv4 addresses
std::string getGatewayStr(const Gateway&);                           // empty when not set

// The outcome of writing a value: whether the slot has changed, or why the value was refused.
struct SlotChange {
    bool changed = false;
    std::string refusal;

    bool refused() const { return !refusal.empty(); }
};
using AddressWriter = SlotChange (*)(LocalAddress&, const std::string& text);
// IPv6 addresses are given with a prefix length. The zero address clears the slot.
SlotChange setLocalIpAddr(LocalAddress&, const std::string& text);   // an IPv4 slot keeps its mask
SlotChange setLocalIpAddrEx(LocalAddress&, const std::string& text); // clearing an IPv4 slot also clears its mask
SlotChange setLocalIpMask(LocalAddress&, const std::string& mask);
SlotChange setGatewayIpAddr(Gateway&, const std::string& text);

// ---- Gateways of a CP

std::vector<std::string> getGWAddrInfo(const AddressTable&, int32_t cp);        // those that are set
std::optional<std::string> getGWIPAddrStr(const AddressTable&, int32_t cp);     // IPv4; "0.0.0.0" when not set
std::optional<std::string> getIpv6GWIPAddrStr(const AddressTable&, int32_t cp); // static

SlotChange setGwIpAddr(AddressTable&, const std::string& text, int32_t cp);     // IPv4; "0.0.0.0" removes it
SlotChange setIpv6GwIpAddr(AddressTable&, const std::string& text, int32_t cp); // static; "" removes it

// ---- The IPv4 gateway of a blade, by its slot. These work like those for a CP

std::optional<std::string> getGWIPStr(const AddressTable&, int32_t slot);
SlotChange setGwIP(AddressTable&, const std::string& text, int32_t slot);

// ---- Addresses as plain texts. These read the table themselves, and return 0 or the platform's status

struct Ipv4Settings { // "none" where there is no slot
    std::string address;
    std::string mask;
    std::string gateway;
};
struct SwitchIpv4Settings : Ipv4Settings {
    std::string ipfcAddress;
    std::string ipfcMask;
};
int32_t getSwitchIpAddress(SwitchIpv4Settings&); // of the current logical switch
int32_t getCpIpAddress(int32_t cp, Ipv4Settings&);

struct Ipv6Settings {
    std::vector<std::string> addresses; // with their prefix lengths
    std::vector<std::string> gateways;
};
int32_t getCpIpAddressV6(int32_t cp, Ipv6Settings&);

// Reads the addresses from a table, with the gateways of this CP. With autoconfigured addresses, deprecated ones are
// left out.
Ipv6Settings ipv6Settings(const AddressTable&, const AddressOwner&, int32_t cp, bool withAutoconfigured);

} // namespace mox
