// The management Ethernet interfaces of the control processors, and the method that clears their errors.
#include <algorithm>
#include <atomic>
#include <optional>
#include <vector>

#include "core/kit/as_read.h"
#include "core/kit/enumeration.h"
#include "core/kit/list_values.h"
#include "core/kit/required.h"
#include "core/requests/extrinsic.h"
#include "platform/ethernet_request.h"
#include "platform/text/words.h"
#include "providers/common/flag_answer.h"
#include "providers/mgmt/interfaces/classes.h"
#include "providers/mgmt/interfaces/interface_command.h"
#include "tarix/chassis.h"
#include "tarix/ham.h"
#include "tarix/ipadm.h"

namespace mox {
namespace {

constexpr char bond[] = "bond0";
constexpr char onlyCp0[] = "Valid value of cp-name for fixed-port switch is only cp0";

// Lets only one call at a time do something. A second call does not wait: it fails with the given text.
class OneAtATime {
public:
    OneAtATime(std::atomic_flag& busy, const char* refusal) : busy(busy)
    {
        constexpr int32_t inProgress = 0x50000;
        if (busy.test_and_set())
            fail(inProgress, refusal);
    }
    ~OneAtATime() { busy.clear(); }
    OneAtATime(const OneAtATime&) = delete;
    OneAtATime& operator=(const OneAtATime&) = delete;

private:
    std::atomic_flag& busy;
};

std::atomic_flag reading, changing, resetting;

std::vector<ManagementInterface> interfaces()
{
    if (!ipAdmIsSlotBased())
        return {{"cp0", "eth0"}};
    return {{"cp0", "eth0"}, {"cp0", "eth3"}, {"cp0", bond}, {"cp1", "eth0"}, {"cp1", "eth3"}, {"cp1", bond}};
}

// Reads the name of a processor or interface. In a Get, characters beyond the given length are ignored.
std::string nameIn(const ObjectRequest& request, const MOX_PropertyDesc& descriptor, size_t length, const char* missing)
{
    const auto text = requiredKeyText(request, descriptor, missing);
    return std::string(request.opcode == MOX_OP_GET ? text.substr(0, length) : text);
}

void require(const ObjectRequest& request, bool holds, const char* otherwise)
{
    if (!holds)
        refuseObject(request, MOX_INVALID_PARAMETER, otherwise);
}

ManagementInterface mox_ValidateManagementEthernetInterfaceInstance(const ObjectRequest& request)
{
    const ManagementInterface named{
        nameIn(request, ZORVANT_MGMTETHERNETINTERFACE_CPNAME_ID, 3, "Missing key property cp-name"),
        nameIn(request, ZORVANT_MGMTETHERNETINTERFACE_INTERFACENAME_ID, 5, "Missing key property interface-name")};
    if (!ipAdmIsSlotBased()) {
        require(request, named.cp == "cp0", onlyCp0);
        require(request, named.name == "eth0", "Valid value of interface-name for fixed-port switch is only eth0");
    }
    require(request, request.opcode != MOX_OP_SET || named.name != bond,
            "bond0 interface in chassis cannot be configured");
    const auto isNamed = [&](const auto& one) { return one.cp == named.cp && one.name == named.name; };
    require(request, std::ranges::any_of(interfaces(), isNamed),
            "Invalid keys. Use cp0 or cp1 host with eth0, eth3 or bond0 interface.");
    return locate(request, named);
}

// ---- LLDP

bool itsCpIsDown(const ManagementInterface& interface)
{
    constexpr int absent = HAM_HEARTBEAT | HAM_SYNCHRONIZED | HAM_STANDBY_UP;
    return !interface.isOnThisCp && (ham_get_state() & (absent | HAM_STANDBY_PRESENT)) == absent;
}

EthernetReply askLldp(const ManagementInterface& interface, const EthernetMessage& message, const RecordWriter& request,
                      size_t replyRoom)
{
    return interface.isOnThisCp ? askEthernetService(message, request)
                                : askStandbyEthernetService(message, request, replyRoom);
}

std::optional<bool> mox_getLLDPEnabledState(const ManagementInterface& interface)
{
    constexpr auto query = EthernetMessages::managementQuery;
    constexpr size_t disabledByte = 72;
    const auto reply = askLldp(interface, query, query.record().i32(4).text(interface.name, 64), 666);
    if (reply.status != 0 || reply.data.size() <= disabledByte)
        return std::nullopt;
    return !(reply.data[disabledByte] & 1);
}

void mox_setLLDPEnabledState(const ObjectRequest& request, const ManagementInterface& interface, bool enable)
{
    constexpr EthernetMessage change{UCID_INTERFACES, 116, 516};
    require(request, interface.name != bond, "Error: LLDP configuration is applicable only on eth0 or eth3");
    const ObjectRequest asGet(request.session, request.instance, MOX_OP_GET);
    if (itsCpIsDown(interface))
        asGet.refuse(MOX_NOT_FOUND, "Error: Input CP is not up");
    const uint32_t action = enable ? 0x40 : 1;
    auto record = change.record();
    record.at(4).u32(action).at(16).u32(action).at(92).text(interface.name, 10).at(160).u16(!enable);
    if (askLldp(interface, change, record, 4).status != 0)
        asGet.refuse(MOX_NOT_FOUND, "Error: Interface is not up for LLDP configuration");
}

// ---- Get

struct Get : PropertyGet {
    using PropertyGet::PropertyGet;

    void listOrNothing(const char* id, const std::vector<std::string>& items)
    {
        items.empty() ? unsupported() : maps(entriesNamed(id, items));
    }

    const ManagementInterface interface = mox_ValidateManagementEthernetInterfaceInstance(*this);
    const EthernetParams state = mox_RunEthifShowCommandProcessResponse(*this, interface);
};

template <auto field>
void show(Get& get)
{
    get.value(get.state.*field);
}

template <auto field>
void showIfKnown(Get& get)
{
    (get.state.*field).empty() ? get.unsupported() : show<field>(get);
}

void getFlags(Get& get)
{
    if (!get.state.flags.empty())
        get.maps(entriesNamed("flag", get.state.flags));
}

void getLldp(Get& get)
{
    if (!get.state.linkUp || get.interface.name == bond || itsCpIsDown(get.interface))
        return get.unsupported();
    if (const auto enabled = mox_getLLDPEnabledState(get.interface))
        get.value(*enabled);
    else
        showUnread(get, libraryError(MOX_NOT_FOUND, "Error: The state of LLDP could not be read"));
}

// ---- Set

constexpr int undetermined = 0;
constexpr Word<> speeds[] = {
    {"10BASE-T", 10}, {"100BASE-TX", 100}, {"1000BASE-T", 1000}, {"undetermined", undetermined}};
constexpr char invalidSpeed[] =
    "Invalid value passed for speed. Allowed values are only 10BASE-T, 100BASE-TX and 1000BASE-T.";

struct Set : PropertySet {
    using PropertySet::PropertySet;

    const ManagementInterface interface = mox_ValidateManagementEthernetInterfaceInstance(*this);
    std::optional<bool> autoNegotiate;
    std::optional<int> speed;
};

void requireAdjustableLink(const Set& set)
{
    constexpr int modelsWithFixedLink[] = {0xbd, 0xbe, 0xbf, 0xc8, 0xc9};
    if (std::ranges::count(modelsWithFixedLink, sysconModel()))
        refuseObject(set, MOX_NOT_ON_PLATFORM,
                     "Configuration of speed and auto-negotiate attributes is not supported in this platform.");
}

void setAutoNegotiate(Set& set)
{
    requireAdjustableLink(set);
    set.autoNegotiate = set.integer() == 1;
}

void setSpeed(Set& set)
{
    constexpr int gigabitOnlyBoard = 0xb0;
    requireAdjustableLink(set);
    set.speed = valueOfWord(speeds, set.text());
    require(set, set.speed.has_value(), invalidSpeed);
    require(set, get_swbd() != gigabitOnlyBoard || set.speed == 1000,
            "Speed value allowed for morvane and quillet platforms is only 1000BASE-T.");
}

void applyLinkMode(const Set& set)
{
    if (set.autoNegotiate == false) {
        require(set, set.speed.has_value(), "speed must be specified if auto-negotiate is false");
        require(set, set.speed != 1000, "Invalid \"speed\", supports only 10|100 value on \"auto-negotiate\" off.");
    }
    require(set, set.autoNegotiate || !set.speed, "Unknown or invalid value for auto-negotiate");

    if (set.speed == undetermined) { // allowed only if it repeats what a Get shows
        const auto now = mox_RunEthifShowCommandProcessResponse(set, set.interface);
        require(set, now.speed == "undetermined" && set.autoNegotiate == now.autoNegotiate, invalidSpeed);
    } else if (set.autoNegotiate) {
        mox_RunEthifSetCommandProcessResponse(set, set.interface, *set.autoNegotiate, set.speed.value_or(0));
    }
}

using P = EthernetParams;

constexpr PropertyRule<Get, Set> rules[] = {
    {MGMTETHERNETINTERFACE_AUTONEGOTIATE, show<&P::autoNegotiate>, setAutoNegotiate},
    {MGMTETHERNETINTERFACE_SPEED, show<&P::speed>, setSpeed},
    {MGMTETHERNETINTERFACE_DUPLEX, show<&P::duplex>},
    {MGMTETHERNETINTERFACE_CONNECTIONESTABLISHEDSTATUS, show<&P::linkUp>},
    {MGMTETHERNETINTERFACE_ETHERNETMACADDRESS, show<&P::macAddress>},
    {MGMTETHERNETINTERFACE_ACTIVEINTERFACE, showIfKnown<&P::activeInterface>},
    {MGMTETHERNETINTERFACE_SLAVEINTERFACE,
     [](Get& get) { get.listOrNothing("interface", get.state.standbyInterfaces); }},
    {MGMTETHERNETINTERFACE_INETADDRESS, showIfKnown<&P::inetAddress>},
    {MGMTETHERNETINTERFACE_BROADCASTADDRESS, showIfKnown<&P::broadcastAddress>},
    {MGMTETHERNETINTERFACE_SUBNETMASK, showIfKnown<&P::subnetMask>},
    {MGMTETHERNETINTERFACE_GLOBALINET6ADDRESSES,
     [](Get& get) { get.listOrNothing("global-inet6-address", get.state.globalInet6); }},
    {MGMTETHERNETINTERFACE_LINKINET6ADDRESS, showIfKnown<&P::linkInet6Address>},
    {MGMTETHERNETINTERFACE_FLAGS, getFlags},
    {MGMTETHERNETINTERFACE_MTU, show<&P::mtu>},
    {MGMTETHERNETINTERFACE_METRIC, show<&P::metric>},
    {MGMTETHERNETINTERFACE_RXPACKETS, show<&P::rxPackets>},
    {MGMTETHERNETINTERFACE_RXERRORS, show<&P::rxErrors>},
    {MGMTETHERNETINTERFACE_RXDROPPED, show<&P::rxDropped>},
    {MGMTETHERNETINTERFACE_RXOVERRUNS, show<&P::rxOverruns>},
    {MGMTETHERNETINTERFACE_RXFRAME, show<&P::rxFrame>},
    {MGMTETHERNETINTERFACE_RXBYTES, show<&P::rxBytes>},
    {MGMTETHERNETINTERFACE_TXPACKETS, show<&P::txPackets>},
    {MGMTETHERNETINTERFACE_TXERRORS, show<&P::txErrors>},
    {MGMTETHERNETINTERFACE_TXDROPPED, show<&P::txDropped>},
    {MGMTETHERNETINTERFACE_TXOVERRUNS, show<&P::txOverruns>},
    {MGMTETHERNETINTERFACE_TXCARRIER, show<&P::txCarrier>},
    {MGMTETHERNETINTERFACE_TXCOLLISIONS, show<&P::collisions>},
    {MGMTETHERNETINTERFACE_TXQUEUELENGTH, show<&P::txQueueLength>},
    {MGMTETHERNETINTERFACE_TXBYTES, show<&P::txBytes>},
    {MGMTETHERNETINTERFACE_STARTMEMORYADDRESS, showIfKnown<&P::memoryStart>},
    {MGMTETHERNETINTERFACE_ENDMEMORYADDRESS, showIfKnown<&P::memoryEnd>},
    {MGMTETHERNETINTERFACE_LLDPENABLED, getLldp,
     [](Set& set) { mox_setLLDPEnabledState(set, set.interface, set.integer() != 0); }},
};

// ---- Clearing the errors

ManagementInterface mox_ValidateManagementEthernetInterfaceOperationParams(const ObjectRequest& request)
{
    const ManagementInterface named{
        nameIn(request, ZORVANT_MGMTETHIFPARAMS_CPNAME_ID, 10, "Missing property cp-name"),
        nameIn(request, ZORVANT_MGMTETHIFPARAMS_PHYSICALINTERFACE_ID, 4, "Missing property physical-interface")};
    require(request, nameIn(request, ZORVANT_MGMTETHIFPARAMS_ACTION_ID, 15, "Missing property action") == "reset-error",
            "Invalid value passed for action. Supported action is reset-error");
    if (!ipAdmIsSlotBased()) {
        require(request, named.cp == "cp0", onlyCp0);
        require(request, named.name == "eth0", "Valid value of physical-interface for fixed-port switch is only eth0");
    }
    require(request, named.cp == "cp0" || named.cp == "cp1", "Valid values of cp-name in chassis are only cp0 and cp1");
    require(request, named.name == "eth0" || named.name == "eth3",
            "Valid values of physical-interface in chassis are only eth0 and eth3");
    return locate(request, named);
}

void mox_ResetError(const ObjectRequest& request, const ManagementInterface& interface)
{
    const auto output = mox_FormEthifCommand(*request.session, interface, {"--reseterror", interface.name}).run(511);
    if (!output)
        request.refuse(MOX_NOT_FOUND, ethifFailure);
    if (*output != format("Statistics cleared for %s\n", interface.name.c_str()))
        request.refuse(MOX_NOT_FOUND,
                       format("Failed to reset error statistics of management ethernet interface %s in %s",
                              interface.name.c_str(), interface.cp.c_str()));
}

} // namespace
} // namespace mox

MOX_Result mox::mox_EnumerateManagementEthernetInterfaceInstanceKeys(MOX_Session* session, const MOX_ClassId* id,
                                                                     const uint8_t* targetWwn, MOX_InstanceList* out)
{
    ListBuilder list(session, id, targetWwn, out);
    for (const auto& interface : interfaces()) {
        auto& keys = list.addBare();
        set(session, keys, ZORVANT_MGMTETHERNETINTERFACE_CPNAME_ID, interface.cp);
        set(session, keys, ZORVANT_MGMTETHERNETINTERFACE_INTERFACENAME_ID, interface.name);
    }
    return list.finish(IfNone::NoEntries);
}

MOX_Result mox::mox_GetManagementEthernetInterfaceInstance(MOX_Session* session, const uint8_t*, MOX_Instance* instance)
{
    const OneAtATime alone(reading,
                           "Management ethernet interface configuration read operation is already in progress.");
    Get get(session, *instance);
    return getProperties(get, rules);
}

MOX_Result mox::mox_SetManagementEthernetInterfaceInstance(MOX_Session* session, MOX_Instance* instance, const uint8_t*)
{
    const OneAtATime alone(changing, "Configuration of management ethernet interface is already in progress.");
    Set set(session, *instance);
    // Both values are one order, which restarts the link. Beside LLDP they are none as long as neither was edited.
    constexpr Setting linkMode[] = {&ZORVANT_MGMTETHERNETINTERFACE_AUTONEGOTIATE_ID,
                                    &ZORVANT_MGMTETHERNETINTERFACE_SPEED_ID};
    const auto isEdited = [&](const Setting& value) {
        return find(*instance, *value.forms[0]) && !isAsRead(set, *value.forms[0]);
    };
    const bool isOrder =
        !find(*instance, ZORVANT_MGMTETHERNETINTERFACE_LLDPENABLED_ID) || std::ranges::any_of(linkMode, isEdited);
    const WithoutValuesAsRead edited(set, std::span(linkMode, isOrder ? 0 : std::size(linkMode)));
    check(setProperties(set, rules));
    applyLinkMode(set);
    return success();
}

MOX_Result mox::mox_ManagementEthernetInterfaceOperation(MOX_Session* session, const uint8_t*, MOX_Operation* operation)
{
    const auto input = firstInput(session, operation, "Zorvant_MgmtEthifParams");
    if (!input.object)
        return input.result;
    const OneAtATime alone(resetting, "Management ethernet interface reset error operation is already in progress.");
    const ObjectRequest request(session, *input.object, MOX_OP_SET);
    mox_ResetError(request, mox_ValidateManagementEthernetInterfaceOperationParams(request));
    return success();
}
