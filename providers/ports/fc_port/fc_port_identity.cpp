// Zorvant_SwitchFCPort: the port's names, number and type.
#include "platform/ports/slot_port_text.h"
#include "platform/switch/switch_records.h"
#include "platform/switch/system_name.h"
#include "providers/ports/fc_port/classes.h"
#include "providers/ports/fc_port/fc_port.h"
#include "tarix/chassis.h"
#include "tarix/port_state.h"

namespace mox {

namespace {

struct TypeName {
    int32_t code;
    const char* name;
};
constexpr TypeName unknownPort{0, "unknown-port"};
constexpr TypeName ePort{7, "e-port"};
constexpr TypeName gPort{10, "g-port"};
constexpr TypeName universalPort{11, "universal-port"};
constexpr TypeName fPort{15, "f-port"};
constexpr TypeName lPort{16, "l-port"};
constexpr TypeName fcoePort{17, "fcoe-port"};
constexpr TypeName exPort{19, "ex-port"};
constexpr TypeName dPort{20, "d-port"};
constexpr TypeName simPort{21, "sim-port"};
constexpr TypeName afPort{22, "af-port"};
constexpr TypeName aePort{23, "ae-port"};
constexpr TypeName vePort{25, "ve-port"};
constexpr TypeName ethernetPort{26, "ethernet-port"};
constexpr TypeName encryptionPort{28, "encryption-support-port"};
constexpr TypeName flexPort{29, "flex-port"};
constexpr TypeName nPort{30, "n-port"};
constexpr TypeName mirrorPort{31, "mirror-port"};
constexpr TypeName iclPort{32, "icl-port"};
constexpr TypeName channelPort{33, "fc-lag-port"};
constexpr TypeName loopbackPort{0x8000, "loopback-port"};

TypeName unlessDiagnostic(FcPortGet& get, TypeName type)
{
    return get.isDport() ? dPort : type;
}

TypeName typeOfActivePort(FcPortGet& get)
{
    if (get.isA(PortRecord::L_PORT))
        return lPort;
    if (isFPort(get.record))
        return unlessDiagnostic(get, fPort);
    if (get.isA(PortRecord::EX_PORT))
        return exPort;
    const bool isLoopback = fportLoopback(get.handle, get.port) != 0;
    if (get.isA(PortRecord::E_PORT)) {
        if (isLoopback)
            return loopbackPort;
        return get.record.attributes & PortRecord::EXTENSION ? vePort : unlessDiagnostic(get, ePort);
    }
    if (get.isA(PortRecord::G_PORT))
        return gPort;
    if (isLoopback)
        return unlessDiagnostic(get, loopbackPort);
    if (get.capabilities().has(PortCapability::flexPort))
        return flexPort;
    return get.isA(PortRecord::U_PORT) ? universalPort : unknownPort;
}

TypeName getPortType(FcPortGet& get)
{
    if (get.shared<PortChannel>().isMember)
        return channelPort;
    if (get.settings().has(PortConfig::analytics))
        return afPort;
    if (get.isA(PortRecord::AE_PORT))
        return aePort;
    if (get.isFcoe())
        return fcoePort;
    if (get.isVePort())
        return vePort;
    if (get.isA(PortRecord::ETHERNET))
        return ethernetPort;
    if (get.settings().has(PortConfig::sim) && portCfgBmIsSIMPortOnline(get.port))
        return simPort;
    if (get.settings().has(PortConfig::mirror))
        return mirrorPort;
    if (get.isIcl())
        return iclPort;
    if (get.reading.inAccessGateway && get.settings().has(PortConfig::nport))
        return nPort;
    if (get.record.flags & PortRecord::ACTIVE)
        return typeOfActivePort(get);
    return unlessDiagnostic(get, get.isA(PortRecord::ENCRYPTION_RESERVED) ? encryptionPort : universalPort);
}

struct PortType : TypeName {
    explicit PortType(FcPortGet& get) : TypeName(getPortType(get)) {}
};

template <auto TypeName::*part>
void showPortType(FcPortGet& get)
{
    if (get.knowsSettings())
        get.value(get.shared<PortType>().*part);
}

struct OwnerName {
    explicit OwnerName(const FcPortReading&) : wwn(systemName()) {}
    const std::string wwn;
};

void getDeviceId(FcPortGet& get)
{
    // A client without REST that names the port by this key gets the text back as it was sent.
    if (get.isRest() || textOf(*get.property).empty())
        get.value(wwnText(get.wwn().data()));
}

void getSlotPort(FcPortGet& get)
{
    get.value(slotPortText({get.place().slot, get.place().port}));
}

void getIclInterconnectStatus(FcPortGet& get)
{
    if (get.isRest())
        get.valueAs(mox_ptype_boolean_v2, fportICLPort(get.handle, get.port) > 0);
}

// ---- Changes of the type

void setProtocol(FcPortSet& set, bool isFibreChannel)
{
    char text[640] = "";
    if (const int code = fportFlexPort(set.handle, set.port, isFibreChannel, text, sizeof text))
        set.report(portFailure(code, text));
}

void setAnalytics(FcPortSet& set, bool on)
{
    constexpr int boardWithAnalytics = 157;
    if (sysconHwBoardModel() != boardWithAnalytics)
        return set.report(libraryError(-1, "Analytics port is not supported on this platform"));
    if (on && portCfgIsAnyPortAnalyticsPort())
        return set.report(libraryError(-1, "Only one analytics port is supported"));
    if (const int code = portCfgMirrorPort(set.port, on, on))
        set.report(portAnswer(set.port, code));
}

// REST clients cannot change the type.
void setPortType(FcPortSet& set)
{
    enum { NoAnalytics = 0, Analytics = 1, Ethernet = 26, FibreChannel = 27 };
    if (set.isRest())
        return;
    switch (set.integer()) {
    case NoAnalytics:
    case Analytics:
        return setAnalytics(set, set.integer() == Analytics);
    case Ethernet:
    case FibreChannel:
        return setProtocol(set, set.integer() == FibreChannel);
    default:
        set.report(libraryError(-1, "Invalid value for port type"));
    }
}

constexpr FcPortRule rules[] = {
    {SWITCHFCPORT_SYSTEMCREATIONCLASSNAME, [](FcPortGet& get) { get.value(switchClassName); }},
    {SWITCHFCPORT_SYSTEMNAME, [](FcPortGet& get) { get.value(get.sharedByAll<OwnerName>().wwn); }},
    {SWITCHFCPORT_CREATIONCLASSNAME, [](FcPortGet& get) { get.value("Zorvant_SwitchFCPort"); }},
    {SWITCHFCPORT_DEVICEID, getDeviceId},
    {SWITCHFCPORT_SLOTPORT, getSlotPort},
    {SWITCHFCPORT_PERMANENTADDRESS, [](FcPortGet& get) { get.value(wwnText(get.wwn().data())); }},
    {SWITCHFCPORT_PORTNUMBER, [](FcPortGet& get) { get.value(get.port); }},
    {SWITCHFCPORT_PORTTYPE, showPortType<&TypeName::code>, setPortType},
    {SWITCHFCPORT_PORTTYPESTR, showPortType<&TypeName::name>},
    {SWITCHFCPORT_ICLINTERCONNECTSTATUS, getIclInterconnectStatus},
};

} // namespace

const FcPortRules fcPortIdentityRules = rules;

} // namespace mox
