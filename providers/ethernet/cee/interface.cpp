// Zorvant_CEEPhysicalInterface: reading the Ethernet ports.
#include "providers/ethernet/cee/interface.h"

#include <mox/ethernet.h>

#include "platform/log.h"
#include "platform/ports/ports.h"
#include "providers/common/flag_answer.h"
#include "providers/ethernet/cee/classes.h"
#include "providers/ethernet/fcoe/fcoe.h"
#include "tarix/fcoe_config.h"
#include "tarix/port_state.h"

namespace mox {

namespace {

struct LldpSettings {
    bool isEnabled;
    bool speaksCee; // false: it uses the DCBX version before CEE
    bool choosesVersion;
    std::string profile;
    uint8_t fcoePriorities;
    uint32_t fcoeVlan; // 0: FCoE is not advertised
};

std::optional<LldpSettings> mox_getCeePortIfConfig(const std::string& interface)
{
    constexpr uint8_t lldpDisabled = 0x1, cee = 2;
    const auto reply = queryLldp(LldpQuery::Interface, interface);
    auto record = reply.reader();
    const LldpSettings settings{
        .isEnabled = !(record.at(72).u8() & lldpDisabled),
        .speaksCee = record.at(74).u8() == cee,
        .choosesVersion = record.u8() != 0,
        .profile = record.at(92).text(32),
        .fcoePriorities = record.at(134).u8(),
        .fcoeVlan = record.at(654).u32(),
    };
    return reply.status == 0 && record.ok() ? std::optional(settings) : std::nullopt;
}

std::string prioritiesText(uint8_t priorities)
{
    char text[128]{};
    get_fcoe_prio_bmap(text, sizeof text, priorities, 0);
    return std::string(textOfField(text));
}

struct InterfaceGet : PropertyGet {
    using PropertyGet::PropertyGet;

    // Whether the property applies. If not, REST replies omit it, and plain replies leave its value as it is.
    bool onlyIf(bool applies)
    {
        if (!applies && isRest())
            unsupported();
        return applies;
    }

    SlotPort at;
    int32_t port = -1;
    std::string name;
    const PortRecord* record = nullptr;
    std::optional<std::array<uint32_t, 5>> configuration; // no value when the port service fails
    int provision = 0;
    std::optional<UcidMembership> membership;
    std::optional<LldpSettings> lldp; // read when a property first needs it
};

void showUnreadable(InterfaceGet& get)
{
    showUnread(get, libraryError(MOX_NOT_FOUND, "Error retrieving port attributes"));
}

template <auto InterfaceGet::*part, auto rule>
void from(InterfaceGet& get)
{
    if (get.*part)
        rule(get, *(get.*part));
    else
        showUnreadable(get);
}

void getIndex(InterfaceGet& get)
{
    const MapEntry entries[] = {{"ifId", std::to_string(get.record->interfaceId)}, {"ifName", get.name}};
    get.maps(entries);
}

void getOperationalStatus(InterfaceGet& get)
{
    constexpr Word<uint8_t> states[] = {{"Online", PortRecord::ONLINE},
                                        {"Online", PortRecord::TESTING},
                                        {"Offline", PortRecord::OFFLINE},
                                        {"Faulty", PortRecord::FAULTY}};
    get.value(wordOfValue(states, get.record->state, "Unknown"));
}

using Configuration = std::array<uint32_t, 5>;

void getSpeed(InterfaceGet& get, const Configuration& configuration)
{
    const auto code = static_cast<EthernetSpeed>(EthernetConfig::speed.numberIn(configuration.data()));
    const auto* speed = std::ranges::find(interfaceSpeeds, code, &InterfaceSpeed::code);
    get.value(speed != std::end(interfaceSpeeds) ? speed->gigabits : 0);
}

void getMacAddress(InterfaceGet& get)
{
    char text[33];
    get.value(dce_macprint(get.record->mac, text));
}

void getPersistentlyEnabled(InterfaceGet& get, const Configuration& configuration)
{
    get.value(EthernetConfig::persistentlyDisabled.numberIn(configuration.data()) == 0);
}

void getBreakout(InterfaceGet& get, const Configuration& configuration)
{
    get.value(EthernetConfig::breakout.numberIn(configuration.data()) == 1);
}

template <uint32_t ifEnabled, uint32_t ifDisabled>
void getEnabled(InterfaceGet& get)
{
    const int isDisabled = fportDisabled(switchHandle(), get.port);
    if (isDisabled < 0)
        showUnreadable(get);
    else
        get.value(isDisabled ? ifDisabled : ifEnabled);
}

template <void (*rule)(InterfaceGet&)>
void withFcoe(InterfaceGet& get)
{
    if (get.onlyIf(get.provision > 0))
        rule(get);
}

void getFcoeEnabled(InterfaceGet& get)
{
    if (get.provision < 0)
        showUnreadable(get);
    else
        get.value(get.provision > 0);
}

void getFcoeMode(InterfaceGet& get)
{
    get.value(get.provision == FCOE_UCS_MODE ? "ucs" : "default");
}

void getFabricMap(InterfaceGet& get)
{
    get.value("default");
}

void getForwarders(InterfaceGet& get)
{
    mox_FillFcoeFcfMacForInterface(get, get.name);
}

void getLogins(InterfaceGet& get)
{
    mox_FillFcoeLoginForInterface(get, get.name);
}

void getChannel(InterfaceGet& get)
{
    if (!get.isRest()) {
        if (const auto channel = channelOfInterface(get.name))
            get.value(*channel);
    } else if (get.onlyIf(get.membership.has_value())) {
        get.value(textOfField(get.membership->channel));
    }
}

void getMemberPriority(InterfaceGet& get)
{
    if (get.onlyIf(get.membership.has_value()))
        get.value(get.membership->priority);
}

void getMemberTimeout(InterfaceGet& get)
{
    if (get.onlyIf(get.membership.has_value()))
        get.value(get.membership->shortTimeout ? "short" : "long");
}

template <void (*rule)(InterfaceGet&, const LldpSettings&)>
void withLldp(InterfaceGet& get)
{
    if (!get.lldp)
        get.lldp = mox_getCeePortIfConfig(get.name);
    if (get.lldp)
        rule(get, *get.lldp);
    else
        showUnreadable(get);
}

void getProfile(InterfaceGet& get, const LldpSettings& lldp)
{
    lldp.profile.empty() && get.isRest() ? get.unsupported() : get.value(lldp.profile);
}

void getLldpState(InterfaceGet& get, const LldpSettings& lldp)
{
    get.value(lldp.isEnabled);
}

// The number of the DCBX version: 1 for CEE, 2 for the version before it, and 3 or 4 if the interface chose it
// automatically.
void getDcbxNumber(InterfaceGet& get, const LldpSettings& lldp)
{
    get.value((lldp.speaksCee ? 1 : 2) + (lldp.choosesVersion ? 2 : 0));
}

void getDcbxVersion(InterfaceGet& get, const LldpSettings& lldp)
{
    get.value(lldp.choosesVersion ? "auto" : lldp.speaksCee ? "cee" : "precee");
}

void getAdvertisesFcoe(InterfaceGet& get, const LldpSettings& lldp)
{
    get.value(lldp.fcoeVlan != 0);
}

void getFcoePriority(InterfaceGet& get, const LldpSettings& lldp)
{
    lldp.fcoeVlan ? get.value(strtol(prioritiesText(lldp.fcoePriorities).c_str(), nullptr, 10)) : get.unsupported();
}

void getFcoeVlan(InterfaceGet& get, const LldpSettings& lldp)
{
    lldp.fcoeVlan ? get.value(lldp.fcoeVlan) : get.unsupported();
}

void getPriorityBits(InterfaceGet& get)
{
    const auto reply = queryLldp(LldpQuery::Global, get.name);
    auto record = reply.reader();
    const uint8_t priorities = record.at(5).u8();
    if (reply.status == 0 && record.ok())
        get.value(prioritiesText(priorities));
    else
        showUnreadable(get);
}

using Get = InterfaceGet;

constexpr PropertyRule<Get> rules[] = {
    {CEEPHYSICALINTERFACE_INDEX, getIndex},
    {CEEPHYSICALINTERFACE_SLOTPORT, [](Get& get) { get.value(slotPortText(get.at)); }},
    {CEEPHYSICALINTERFACE_PORTSTATUS, [](Get& get) { get.value(get.record->state == PortRecord::ONLINE); }},
    {CEEPHYSICALINTERFACE_OPERATIONALSTATUS, getOperationalStatus},
    {CEEPHYSICALINTERFACE_SPEED, from<&Get::configuration, getSpeed>},
    {CEEPHYSICALINTERFACE_MACADDRESS, getMacAddress},
    {CEEPHYSICALINTERFACE_PORTSTATE, getEnabled<PORT_STATE_ENABLED, PORT_STATE_DISABLED>},
    {CEEPHYSICALINTERFACE_ENABLEDSTATE, getEnabled<true, false>},
    {CEEPHYSICALINTERFACE_PERSISTENTENABLEDSTATE, from<&Get::configuration, getPersistentlyEnabled>},
    {CEEPHYSICALINTERFACE_BREAKOUTENABLED, from<&Get::configuration, getBreakout>},
    {CEEPHYSICALINTERFACE_FCOEENABLE, getFcoeEnabled},
    {CEEPHYSICALINTERFACE_FCOEMODE, withFcoe<getFcoeMode>},
    {CEEPHYSICALINTERFACE_FCOEFABRICMAPNAME, withFcoe<getFabricMap>},
    {CEEPHYSICALINTERFACE_FCOEFCFMACADDRESS, withFcoe<getForwarders>},
    {CEEPHYSICALINTERFACE_FCOELOGIN, withFcoe<getLogins>},
    {CEEPHYSICALINTERFACE_LAGNAME, getChannel},
    {CEEPHYSICALINTERFACE_LAGMBRPRIORITY, getMemberPriority},
    {CEEPHYSICALINTERFACE_LAGMBRTIMEOUT, getMemberTimeout},
    {CEEPHYSICALINTERFACE_LLDPPROFILE, withLldp<getProfile>},
    {CEEPHYSICALINTERFACE_LLDPSTATUS, withLldp<getLldpState>},
    {CEEPHYSICALINTERFACE_LLDPDCBXVER, withLldp<getDcbxNumber>},
    {CEEPHYSICALINTERFACE_LLDPDCBXVERSION, withLldp<getDcbxVersion>},
    {CEEPHYSICALINTERFACE_LLDPFCOEENABLED, withLldp<getAdvertisesFcoe>},
    {CEEPHYSICALINTERFACE_LLDPFCOEPRIORITY, withLldp<getFcoePriority>},
    {CEEPHYSICALINTERFACE_LLDPFCOEVLAN, withLldp<getFcoeVlan>},
    {CEEPHYSICALINTERFACE_FCOEPRIORITYBITS, getPriorityBits},
    {CEEPHYSICALINTERFACE_FCOEPROVISION, [](Get& get) { get.value(get.provision); }},
};

MOX_Result MOX_FillCEEPhyInterface(MOX_Session* session, MOX_Instance& instance, const SlotPort& at)
{
    InterfaceGet get(session, instance);
    get.at = at;
    get.port = userPortOf(at);
    if (get.isRest())
        requireUserPort(get, get.port);
    get.record = usablePort(get.port);
    if (!get.record)
        return success();
    if (const int code = portcfg_get(get.port, get.configuration.emplace().data(), 0)) {
        MOX_LOG(Info, "portCfgCheck is failed rval :%d", code);
        get.configuration.reset();
    }
    get.name = interfaceNameOf(get, at);
    get.provision = ucid_get_fcoe_provision_for_intf(get.name.c_str());
    UcidMembership membership{};
    if (get_lacp_port_channel_info_for_the_eth_port(get.name.c_str(), &membership) == ucidIsMember)
        get.membership = membership;
    if (get.provision < 0 && !get.isRest())
        get.refuse(-1, "failed to get fcoe-enable info");
    return getProperties(get, rules);
}

} // namespace

std::string interfaceNameOf(const ObjectRequest& request, const SlotPort& at)
{
    char* name = nullptr;
    const int code = get_ifname(slotPortText(at).c_str(), &name);
    const Allocated<char> owner(name);
    if (code != 0 || !name)
        request.refuse(code ? code : -1, "invalid slot/port");
    return name;
}

void requireUserPort(const ObjectRequest& request, int32_t port)
{
    if (!isUserPort(port))
        refuseObject(request, MOX_INVALID_PORT, "invalid port number.");
}

MOX_Result mox_GetCEEPhysicalInterfaceInstance(MOX_Session* session, const uint8_t*, MOX_Instance* instance)
{
    const ObjectRequest request(session, *instance, MOX_OP_GET);
    const auto at = process_slotport_str(
        request.requiredText(ZORVANT_CEEPHYSICALINTERFACE_SLOTPORT_ID, "Missing key property: name"));
    if (!hasKind(userPortOf(at), PortRecord::ETHERNET))
        request.refuse(MOX_MISSING_KEY, "Error: Not a ethernet port");
    if (failed(guarded([&] { return MOX_FillCEEPhyInterface(session, *instance, *at); })))
        request.refuse(MOX_MISSING_KEY, "Failed get instance method");
    return success();
}

MOX_Result mox_EnumerateCEEPhysicalInterfaceInstances(MOX_Session* session, const MOX_ClassId*, const uint8_t*,
                                                      MOX_InstanceList* out)
{
    ListBuilder list(session, &ZORVANT_CEEPHYSICALINTERFACE_ID, out);
    const auto ports = ethernetPorts();
    if (!ports)
        return list.error(portsNotListed());
    for (const auto& [port, at] : *ports) {
        uint32_t configuration[4]{};
        if (fportGetCfgBm(switchHandle(), port, configuration) >= 0)
            list.add([&, at = at](MOX_Instance& object) { return MOX_FillCEEPhyInterface(session, object, at); });
    }
    if (list.size() == 0 && !ports->empty())
        return list.error(portsNotListed());
    return list.finish(IfNone::NoEntries);
}

} // namespace mox
