// The management addresses of the presets.
#include <arpa/inet.h>

#include "tarix/standin/events.h"
#include "tarix/standin/presets.h"
#include "tarix/standin/mgmt/addresses.h"
#include "tarix/standin/chassis/processors.h"

namespace tarix {
namespace {

// The address lies at a different offset in each family's structure, so the family decides the
// cast. The rest, such as the port, stays zero.
sockaddr_storage address(int family, const char* text)
{
    sockaddr_storage stored{};
    stored.ss_family = family;
    if (family == AF_INET)
        inet_pton(family, text, &reinterpret_cast<sockaddr_in&>(stored).sin_addr);
    else
        inet_pton(family, text, &reinterpret_cast<sockaddr_in6&>(stored).sin6_addr);
    return stored;
}

constexpr uint32_t freeSlot = IPADM_NO_ADDRESS | IPADM_NO_PREFIX;

// Adds an IPv4 address, and empty slots for IPv6 addresses: two static ones and a stateless one.
void addAddresses(int ownerKind, int owner, const std::string& ipv4)
{
    auto& local = model().part<ManagementAddresses>().local;
    local.push_back({localId(IPADM_ETHERNET, 0, ownerKind, owner, AF_INET), address(AF_INET, ipv4.c_str()), 24, 0});
    const auto id = localId(IPADM_ETHERNET, 0, ownerKind, owner, AF_INET6);
    // The three IPv6 slots share one id, so only their position and the stateless flag tell them
    // apart.
    for (const uint32_t origin : {0u, 0u, uint32_t(IPADM_STATELESS)})
        local.push_back({id, address(AF_INET6, "::"), 0, origin | freeSlot});
}

// The IPv6 gateway is an empty slot too: it is marked as static but has no address yet.
void addGateways(int processor)
{
    auto& gateways = model().part<ManagementAddresses>().gateways;
    gateways.push_back({gatewayId(IPADM_CP, processor, AF_INET), address(AF_INET, "192.0.2.1"), 0});
    gateways.push_back(
        {gatewayId(IPADM_CP, processor, AF_INET6), address(AF_INET6, "::"), IPADM_STATIC_GATEWAY | IPADM_NO_ADDRESS});
}

const PresetShare share(Stage::Settings, [](Preset) {
    addAddresses(IPADM_SWITCH, 0, "192.0.2.20");
    for (const ControlProcessor& processor : model().part<HighAvailability>().processors) {
        const int number = processor.status.number;
        // The switch has 20 as its last number, so processor 0 gets 21 and processor 1 gets 22.
        addAddresses(IPADM_CP, number, "192.0.2." + std::to_string(21 + number));
        addGateways(number);
    }
    // These slots come after all Ethernet ones, and callers of the address service see this order.
    for (const auto& [number, one] : model().switches)
        addIpfcAddress(number);
});

const Listener<SwitchDeleted> dropIpfcAddress([](const SwitchDeleted& deleted) {
    // The interface must be compared as well: Ethernet slots carry logical switch 0 and would
    // otherwise vanish when a switch with that number is deleted.
    std::erase_if(model().part<ManagementAddresses>().local, [&](const auto& slot) {
        return slot.id.interface == IPADM_IPFC && slot.id.logicalSwitch == deleted.logicalSwitch.number;
    });
});

} // namespace

// Appends at the end, so the positions of the existing slots do not move.
void addIpfcAddress(int number)
{
    model().part<ManagementAddresses>().local.push_back(
        {localId(IPADM_IPFC, number, IPADM_SWITCH, number, AF_INET), address(AF_INET, "0.0.0.0"), 0, freeSlot});
}

} // namespace tarix
