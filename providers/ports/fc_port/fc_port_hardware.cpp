// Zorvant_SwitchFCPort: where the port is, what its hardware can do, and what is plugged into it.
#include "platform/ports/port_speeds.h"
#include "platform/text/values.h"
#include "providers/ports/fc_port/fc_port.h"
#include "tarix/em.h"
#include "tarix/gbic.h"

namespace mox {

namespace {

using Texts = std::vector<std::string>;

// ---- Place

struct Blade : std::optional<EmInventory> {
    explicit Blade(FcPortGet& get)
    {
        EmInventory found{};
        if (get.place().slot != -1 && em_GetOneInventory(EM_CLASS_BLADE, get.place().slot, &found) == 0)
            emplace(found);
    }
};

void getBladeType(FcPortGet& get)
{
    constexpr int32_t extensionBlade = 186;
    const auto& blade = get.shared<Blade>();
    if (!blade)
        return get.value(-1);
    get.value(!get.isRest() && getBladeId(blade->bladeType) == extensionBlade ? int32_t{EM_AP_BLADE} : blade->type);
}

void getLocation(FcPortGet& get)
{
    const auto& place = get.place();
    get.value(format("%d/%c/%d", place.slot, 'A' + place.subslot, place.port));
}

// ---- Capabilities

Texts possibleTypes(FcPortGet& get)
{
    constexpr int32_t bladeForLinks = 11;
    if (get.isA(PortRecord::LOGICAL))
        return {"E Port"};
    if (get.capabilities().has(PortCapability::speed10))
        return {"E Port", "U Port"};
    const auto& blade = get.shared<Blade>();
    if (blade && blade->type == bladeForLinks)
        return {"E Port", "G Port", "U Port"};
    if (!blade && get.isFcoe())
        return {"F Port", "G Port"};
    return {"L Port", "E Port", "F Port", "EX Port", "U Port", "G Port", "LB Port"};
}

void getPossibleStates(FcPortGet& get)
{
    get.texts(get.isFcoe() ? Texts{"Online", "Offline"} : Texts{"Online", "Offline", "Testing", "Faulty"});
}

template <PortBits capability>
void getCapability(FcPortGet& get)
{
    if (get.hasCapabilities())
        get.value(get.capabilities().has(capability));
}

// Bit 1 of the value means that the switch supports the feature, and bit 0 that this port has it.
template <PortBits capability>
void getFeatureLevel(FcPortGet& get)
{
    if (get.knowsCapabilities())
        get.value(2 + get.capabilities().has(capability));
}

void getIsPhysical(FcPortGet& get)
{
    if (!get.hasExPortConfig())
        return;
    const int isLogical = fportLogicalPort(get.handle, get.port);
    if (isLogical == -1)
        return get.report(portFailure(isLogical, "portLogicalPort failed"));
    get.value(isLogical == 0);
}

// ---- Module

// The port's lane in a module with several links. All are -1 for a module with one link.
struct Lane {
    explicit Lane(const FcPortGet& get)
    {
        enum Identifier { Qsfp = 12, QsfpPlus = 13, Qsfp28 = 17, DoubleDensitySfp = 26 }; // SFF-8024
        constexpr size_t laneByte = 36;
        MediaRecord media{};
        if (gbicSerialId(get.port, &media) == 0)
            return;
        const uint8_t identifier = media.identification[0];
        const uint8_t lane = media.identification[laneByte];
        if (identifier == Qsfp || identifier == QsfpPlus || identifier == Qsfp28) {
            qsfpUnit = unit = lane >> 2 & 0xf;
            channel = lane & 3;
        } else if (identifier == DoubleDensitySfp) {
            unit = lane >> 1 & 0x47;
            channel = lane & 1;
        }
    }

    int32_t qsfpUnit = -1;
    int32_t unit = -1;
    int32_t channel = -1;
};

void getModule(FcPortGet& get)
{
    constexpr size_t longest = 255;
    get.value(cutText(getPortMod(get.port), longest));
}

constexpr FcPortRule rules[] = {
    {SWITCHFCPORT_ISCREDITSHARINGCAPABLE, getCapability<PortCapability::creditSharing>},
    {SWITCHFCPORT_SUPPORTEDPORTTYPES, [](FcPortGet& get) { get.texts(possibleTypes(get)); }},
    {SWITCHFCPORT_SUPPORTEDPORTSTATES, getPossibleStates},
    {SWITCHFCPORT_LOCATION, getLocation},
    {SWITCHFCPORT_ISBBCREDISTCAPABLE, getCapability<PortCapability::bufferCredits>},
    {SWITCHFCPORT_BLADETYPE, getBladeType},
    {SWITCHFCPORT_ISPHYSICAL, getIsPhysical},
    {SWITCHFCPORT_SUPPORTEDBROADCASTRESET,
     [](FcPortGet& get) {
         if (get.knowsCapabilities())
             get.value(get.capabilities().has(PortCapability::broadcastReset));
     }},
    {SWITCHFCPORT_NPIVCAPABILITY, getFeatureLevel<PortCapability::npiv>},
    {SWITCHFCPORT_RATELIMITCAPABILITY, getFeatureLevel<PortCapability::rateLimit>},
    {SWITCHFCPORT_QOSCAPABILITY, getFeatureLevel<PortCapability::qos>},
    {SWITCHFCPORT_PORTCAPABILITY,
     [](FcPortGet& get) { get.value(getPortCapSupported(get.capabilities().words, get.port)); }},
    {SWITCHFCPORT_PORTMOD, getModule},
    {SWITCHFCPORT_QSFPUNITNUMBER, [](FcPortGet& get) { get.value(get.shared<Lane>().qsfpUnit); }},
    {SWITCHFCPORT_SFPUNITNUMBER, [](FcPortGet& get) { get.value(get.shared<Lane>().unit); }},
    {SWITCHFCPORT_CHANNELINDEX, [](FcPortGet& get) { get.value(get.shared<Lane>().channel); }},
};

} // namespace

const FcPortRules fcPortHardwareRules = rules;

} // namespace mox
