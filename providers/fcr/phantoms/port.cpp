// Zorvant_PhantomPort: a port of a phantom domain, and what is attached to it.
#include "platform/application_error.h"
#include "platform/ports/ports.h"
#include "providers/fcr/phantoms/phantoms.h"
#include "tarix/trunk.h"

using namespace mox;
using namespace mox::fcr;

namespace {

constexpr char phantomPortClass[] = "Zorvant_PhantomPort";

struct PhantomPort : IswPhantomPort {
    IswPortKey key;
};
using PortGet = GetFrom<PhantomPort>;

// ---- Properties

constexpr Word<uint32_t> types[] = {
    {"L Port", PhantomPort::L_PORT},
    {"E Port", PhantomPort::E_PORT},
    {"G Port", PhantomPort::G_PORT},
};
constexpr Word<uint32_t> speeds[] = {
    {"Zero", PhantomPort::AUTO},
    {"1G", PhantomPort::SPEED_1G},
    {"2G", PhantomPort::SPEED_2G},
    {"4G", PhantomPort::SPEED_4G},
};
constexpr Word<uint32_t> statuses[] = {{"OK", PhantomPort::OFFLINE}, {"Faulty", PhantomPort::FAULTY}};
constexpr Word<uint32_t> states[] = {{"Online", PhantomPort::ONLINE}, {"Offline", PhantomPort::OFFLINE}};

void getTrunkMaster(PortGet& get)
{
    const int master = fportGetTMaster(switchHandle(), get.from.localPort);
    if (master < 0)
        return get.report(portFailure(master, "portGetTMaster failed"));
    get.value(master);
}

void getTrunkable(PortGet& get)
{
    const int answer = fportTrunkable(switchHandle(), get.from.localPort);
    if (answer < 0)
        return get.report(portFailure(answer, "Failed to get port capability"));
    get.value(answer != 0);
}

constexpr FillRule<PhantomPort> rules[] = {
    {PHANTOMPORT_SYSTEMCREATIONCLASSNAME, [](PortGet& get) { get.value(phantomSwitchClass); }},
    {PHANTOMPORT_SYSTEMNAME, [](PortGet& get) { get.value(wwnText(get.from.key.phantomWwn)); }},
    {PHANTOMPORT_CREATIONCLASSNAME, [](PortGet& get) { get.value(phantomPortClass); }},
    {PHANTOMPORT_DEVICEID, [](PortGet& get) { get.value(wwnText(get.from.key.portWwn)); }},
    {PHANTOMPORT_PERMANENTADDRESS, [](PortGet& get) { get.value(std::to_string(get.from.address)); }},
    {PHANTOMPORT_PORTNUMBER, [](PortGet& get) { get.value(get.from.localPort); }},
    {PHANTOMPORT_PORTTYPE, [](PortGet& get) { get.word(wordOfValue(types, get.from.type)); }},
    {PHANTOMPORT_SPEED, [](PortGet& get) { get.word(wordOfValue(speeds, get.from.speed)); }},
    {PHANTOMPORT_OPERATIONALSTATUS, [](PortGet& get) { get.value(wordOfValue(statuses, get.from.state, "Unknown")); }},
    {PHANTOMPORT_ENABLEDSTATE, [](PortGet& get) { get.value(wordOfValue(states, get.from.state, "Unknown")); }},
    {PHANTOMPORT_ISENABLED, [](PortGet& get) { get.value(get.from.state == PhantomPort::ONLINE); }},
    {PHANTOMPORT_AUTOSENSE, [](PortGet& get) { get.value(get.from.speed == PhantomPort::AUTO); }},
    {PHANTOMPORT_TRUNKED, [](PortGet& get) { get.value(hasKind(get.from.localPort, PortRecord::TRUNKED)); }},
    {PHANTOMPORT_TRUNKMASTER, getTrunkMaster},
    {PHANTOMPORT_ROUTE_COST, [](PortGet& get) { get.value(get.from.cost); }},
    {PHANTOMPORT_IS_TRUNKABLE, getTrunkable},
    {PHANTOMPORT_PID, [](PortGet& get) { get.value(get.from.address); }},
    {PHANTOMPORT_CLASSOFSERVICE, [](PortGet& get) { get.value(get.from.classOfService); }},
    {PHANTOMPORT_ISPRESENT, [](PortGet& get) { get.value(usablePort(get.from.localPort) != nullptr); }},
    {PHANTOMPORT_ISLPORTLOCKED, [](PortGet& get) { get.value(1); }},
    {PHANTOMPORT_ISGPORTLOCKED, [](PortGet& get) { get.value(true); }},
};

// The properties of the port behind an EX-port, except its address and number.
constexpr const MOX_PropertyDesc* furtherAttributes[] = {
    &ZORVANT_PHANTOMPORT_PORTTYPE_ID,
    &ZORVANT_PHANTOMPORT_SPEED_ID,
    &ZORVANT_PHANTOMPORT_OPERATIONALSTATUS_ID,
    &ZORVANT_PHANTOMPORT_ENABLEDSTATE_ID,
    &ZORVANT_PHANTOMPORT_ISENABLED_ID,
    &ZORVANT_PHANTOMPORT_AUTOSENSE_ID,
    &ZORVANT_PHANTOMPORT_TRUNKED_ID,
    &ZORVANT_PHANTOMPORT_TRUNKMASTER_ID,
    &ZORVANT_PHANTOMPORT_ROUTE_COST_ID,
    &ZORVANT_PHANTOMPORT_IS_TRUNKABLE_ID,
    &ZORVANT_PHANTOMPORT_PID_ID,
    &ZORVANT_PHANTOMPORT_CLASSOFSERVICE_ID,
    &ZORVANT_PHANTOMPORT_ISPRESENT_ID,
    &ZORVANT_PHANTOMPORT_ISLPORTLOCKED_ID,
};

// ---- Keys

Wwn requiredWwn(const ObjectRequest& request, const MOX_PropertyDesc& key, const char* missing, const char* invalid)
{
    const auto wwn = scanWwn(request.requiredText(key, missing));
    if (!wwn || mox_isWWNZero(wwn->data()))
        refuseProperty(request, key, libraryError(MOX_INVALID_PARAMETER, invalid));
    return *wwn;
}

Wwn requiredPortWwn(const ObjectRequest& request)
{
    return requiredWwn(request, ZORVANT_PHANTOMPORT_DEVICEID_ID, missingDeviceId, "invalid DEVICEID property");
}

PhantomPort readPort(const ObjectRequest& request, const uint8_t* phantomWwn, const uint8_t* portWwn)
{
    PhantomPort port{};
    memcpy(port.key.phantomWwn, phantomWwn, sizeof(Wwn));
    memcpy(port.key.portWwn, portWwn, sizeof(Wwn));
    checkRouter(request, isw_get_GPort4(&port.key, &port));
    return port;
}

// ---- Associations

enum class Attached { Switch, PhantomSwitch, Device };

constexpr Word<Attached> associations[] = {
    {"ConnectedSwitch", Attached::Switch},
    {"ConnectedPhantomSwitch", Attached::PhantomSwitch},
    {"ConnectedPhantomDevice", Attached::Device},
};

bool leadsTo(const PhantomPort& port, Attached kind)
{
    if (kind == Attached::Device)
        return port.type == PhantomPort::L_PORT;
    const bool isLink = port.type == PhantomPort::E_PORT;
    return kind == Attached::Switch ? isLink || port.localPort != 0 : isLink && port.localPort != 0;
}

InstancePtr mox_CreatePhantomDeviceObjects(MOX_Session* session, const IswAttachedPort& attached, Detail detail)
{
    constexpr int16_t devicePortType = 18;
    auto device = newObject(session, switchWwn().data(), ZORVANT_PHANTOMDEVICE_ID);
    set(session, *device, ZORVANT_PHANTOMDEVICE_DEVICEID_ID, wwnText(attached.wwn));
    if (detail == Detail::Whole) {
        set(session, *device, ZORVANT_PHANTOMDEVICE_PORTWWN_ID, wwnText(attached.portWwn));
        set(session, *device, ZORVANT_PHANTOMDEVICE_PORTNUM_ID, attached.port);
        set(session, *device, ZORVANT_PHANTOMDEVICE_PORTTYPE_ID, devicePortType);
    }
    return device;
}

// Lists what is attached to a port. For switches, the objects have only their keys.
MOX_Result listAttached(const ObjectRequest& request, const uint8_t* targetWwn, std::optional<Attached> kind,
                        Detail detail, MOX_InstanceList* out)
{
    *out = nullptr;
    const Wwn portWwn = requiredPortWwn(request);
    const Wwn phantom = requiredSystem(request, ZORVANT_PHANTOMPORT_SYSTEMNAME_ID);
    const auto port = readPort(request, phantom.data(), portWwn.data());
    if (!kind)
        request.refuse(MOX_NOT_SUPPORTED, noSuchAssociation);
    if (!leadsTo(port, *kind))
        return success();

    const Listing<IswAttachedPort> others(isw_get_attached_port_names_2, &port.key);
    checkRouter(request, others.status);
    InstanceList list;
    for (const auto& other : others) {
        if (kind == Attached::Switch)
            list.add(switchKey(request.session, targetWwn, other.wwn));
        else if (kind == Attached::PhantomSwitch)
            list.add(mox_CreatePhantomObjectKeys(request.session, targetWwn, other.wwn));
        else
            list.add(mox_CreatePhantomDeviceObjects(request.session, other, detail));
    }
    *out = list.release();
    return success();
}

} // namespace

void fcr::checkRouter(const ObjectRequest& request, int status)
{
    if (status != 0)
        request.refuse(mox_get_fcr_errstr(status));
}

Wwn fcr::requiredSystem(const ObjectRequest& request, const MOX_PropertyDesc& key)
{
    const char* missing = request.opcode == MOX_OP_GET ? "missing SYSTEMNAME property" : "missing SYSTEM property";
    return requiredWwn(request, key, missing, "invalid SYSTEMNAME property");
}

MOX_Result fcr::refuseEnumeration(MOX_Session* session, const MOX_ClassId* id, const uint8_t* targetWwn,
                                  MOX_InstanceList* out)
{
    return ListBuilder(session, id, targetWwn, out).error(libraryError(MOX_NOT_SUPPORTED, "method not supported"));
}

InstancePtr fcr::phantomPortKey(MOX_Session* session, const uint8_t phantomWwn[8], const uint8_t portWwn[8])
{
    auto port = newObject(session, switchWwn().data(), ZORVANT_PHANTOMPORT_ID);
    set(session, *port, ZORVANT_PHANTOMPORT_SYSTEMCREATIONCLASSNAME_ID, phantomSwitchClass);
    set(session, *port, ZORVANT_PHANTOMPORT_SYSTEMNAME_ID, wwnText(phantomWwn));
    set(session, *port, ZORVANT_PHANTOMPORT_CREATIONCLASSNAME_ID, phantomPortClass);
    set(session, *port, ZORVANT_PHANTOMPORT_DEVICEID_ID, wwnText(portWwn));
    return port;
}

MOX_Result mox_CreatePhantomPortObjectKeys(MOX_Session* session, const uint8_t phantomWwn[8], const uint8_t portWwn[8],
                                           MOX_Instance** out)
{
    return guarded([&] {
        requireArguments(session && phantomWwn && portWwn && out, "Input NULL");
        *out = phantomPortKey(session, phantomWwn, portWwn).release();
        return success();
    });
}

MOX_Result mox_AddPhantomPortAttributes(MOX_Session* session, const uint8_t phantomWwn[8], const uint8_t portWwn[8],
                                        MOX_Instance** object)
{
    return guarded([&] {
        requireArguments(session && phantomWwn && portWwn && object && *object, "Input NULL");
        MOX_Instance& instance = **object;
        const auto port = readPort({session, instance, MOX_OP_GET}, phantomWwn, portWwn);
        set(session, instance, ZORVANT_PHANTOMPORT_PERMANENTADDRESS_ID, std::to_string(port.address));

        int32_t outputPort = 0;
        checkRouter({session, instance, MOX_OP_ENUMERATE_INSTANCE_KEYS},
                    isw_get_output_port(getPortByPWWN(portWwn), &outputPort));
        auto& number = property(session, instance, ZORVANT_PHANTOMPORT_PORTNUMBER_ID);
        for (const auto* attribute : furtherAttributes)
            property(session, instance, *attribute);
        check(fillFrom(session, instance, port, rules));
        setInteger(number, outputPort); // a Get shows the local port here
        return success();
    });
}

MOX_Result mox::mox_GetPhantomPortInstance(MOX_Session* session, const uint8_t*, MOX_Instance* instance)
{
    const ObjectRequest request(session, *instance, MOX_OP_GET);
    const Wwn phantom = requiredSystem(request, ZORVANT_PHANTOMPORT_SYSTEMNAME_ID);
    const Wwn portWwn = requiredPortWwn(request);
    return fillFrom(session, *instance, readPort(request, phantom.data(), portWwn.data()), rules);
}

MOX_Result mox::mox_EnumeratePhantomPortInstanceKeys(MOX_Session* session, const MOX_ClassId* id,
                                                     const uint8_t* targetWwn, MOX_InstanceList* out)
{
    return refuseEnumeration(session, id, targetWwn, out);
}

MOX_Result mox::mox_EnumeratePhantomPortAssociatedInstanceKeys(MOX_Session* session, const uint8_t* targetWwn,
                                                               const MOX_ClassId* associated, MOX_Instance* instance,
                                                               MOX_InstanceList* out)
{
    return listAttached({session, *instance, MOX_OP_ENUMERATE_ASSOCIATED_INSTANCE_KEYS}, targetWwn,
                        valueOfWord(associations, associated->name, Match::LeadingAnyCase), Detail::Keys, out);
}

MOX_Result mox::mox_EnumeratePhantomPortAssociatedInstances(MOX_Session* session, const uint8_t* targetWwn,
                                                            const MOX_ClassId* associated, MOX_Instance* instance,
                                                            MOX_InstanceList* out)
{
    const ObjectRequest request(session, *instance, MOX_OP_ENUMERATE_ASSOCIATED_INSTANCE_KEYS);
    const auto kind = valueOfWord(associations, associated->name, Match::LeadingAnyCase);
    if (!kind)
        request.refuse(MOX_NOT_SUPPORTED, noSuchAssociation);
    if (kind == Attached::Device)
        return listAttached(request, targetWwn, kind, Detail::Whole, out);
    // A switch of another fabric may be unreadable. That does not fail the call.
    const auto result = mox_DefaultEnumerateAssociatedInstances(session, targetWwn, associated, instance, out);
    return result.code == MOX_NO_RESOURCES ? result : success();
}
