// Zorvant_SwitchFCPort: the keys, the enumerations, and the table that gathers the rules of all files.
#include "providers/ports/fc_port/fc_port.h"

#include <cstdlib>

#include <mox/agents.h>
#include <mox/keys.h>

#include "providers/ports/fc_port/classes.h"
#include "providers/ports/port_keys.h"
#include "tarix/md.h"

using namespace mox;

namespace {

// Properties without a rule of their own: options that an operation reads itself, and leftovers from earlier versions
// of the class.
constexpr FcPortRule steeringRules[] = {
    {SWITCHFCPORT_EEMONITOR, keepAsGiven},
    {SWITCHFCPORT_INCLUDEPORTTYPE, keepAsGiven, keepAsGiven},
    {SWITCHFCPORT_FORCE, keepAsGiven, keepAsGiven},
    {SWITCHFCPORT_PORTBUFFERS, keepAsGiven},
    {SWITCHFCPORT_WWN, keepAsGiven},
};

void setKeys(MOX_Session* session, MOX_Instance& port, const std::string& system, const uint8_t* wwn)
{
    set(session, port, ZORVANT_SWITCHFCPORT_SYSTEMCREATIONCLASSNAME_ID, switchClassName);
    set(session, port, ZORVANT_SWITCHFCPORT_SYSTEMNAME_ID, system);
    set(session, port, ZORVANT_SWITCHFCPORT_CREATIONCLASSNAME_ID, "Zorvant_SwitchFCPort");
    set(session, port, ZORVANT_SWITCHFCPORT_DEVICEID_ID, wwnText(wwn));
}

// Returns what is wrong with the keys that name the object's port, or NULL.
const char* mox_ValidateFCPortKeys(const MOX_Session& session, const MOX_Instance& instance)
{
    const bool isRest = isRestObject(session, instance);
    if (const auto deviceId = findText(instance, ZORVANT_SWITCHFCPORT_DEVICEID_ID)) {
        if (isRest)
            return instance.restOperation < 1 ? nullptr : "missing key resource";
        return deviceId->empty() ? "DEVICEID property is empty" : nullptr;
    }
    const auto slotPort = findText(instance, ZORVANT_SWITCHFCPORT_SLOTPORT_ID);
    if (!slotPort)
        return "missing key property";
    if (slotPort->empty())
        return isRest ? "key resource is empty" : "SLOTPORT property is empty";
    if (!process_slotport_str(*slotPort))
        return isRest ? "key resource is in incorrect format" : "SLOTPORT incorrect format";
    return nullptr;
}

// The platform's listing of ports for a selected enumeration. IncludePortType in the template object chooses it.
int32_t listingFor(const MOX_Instance& selection)
{
    return findInteger(selection, ZORVANT_SWITCHFCPORT_INCLUDEPORTTYPE_ID) == 1 ? PORTS_TYPED : PORTS_USER;
}

} // namespace

const FcPortRuleTable& mox::fcPortRules()
{
    static const FcPortRuleTable rules{
        steeringRules,       fcPortIdentityRules,  fcPortStateRules,   fcPortSpeedRules,   fcPortModeRules,
        fcPortLinkRules,     fcPortDistanceRules,  fcPortRouterRules,  fcPortBitRules,     fcPortFeatureRules,
        fcPortHardwareRules, fcPortAddressRules,   fcPortTrafficRules, fcPortFencingRules, fcPortEncryptionRules,
        fcPortHealthRules,   fcPortNeighbourRules, fcPortBufferRules};
    return rules;
}

std::optional<int32_t> mox::findFcPort(MOX_Session* session, MOX_Instance& instance)
{
    if (const char* fault = mox_ValidateFCPortKeys(*session, instance)) {
        addObjectError(session, instance, libraryError(MOX_MISSING_KEY, fault));
        return std::nullopt;
    }
    return namedPort(instance, {ZORVANT_SWITCHFCPORT_DEVICEID_ID, ZORVANT_SWITCHFCPORT_SLOTPORT_ID});
}

MOX_Result mox_CreatePortObjectKeys(MOX_Session* session, const uint8_t switchWwn[8], const uint8_t portWwn[8],
                                    MOX_Instance** out)
{
    if (!session || !switchWwn || !portWwn || !out)
        return failure(MOX_INVALID_PARAMETER);
    return guarded([&] {
        Wwn owner;
        std::copy_n(switchWwn, owner.size(), owner.begin());
        auto port = newObject(session, switchWwn, ZORVANT_SWITCHFCPORT_ID);
        setKeys(session, *port, systemName(owner), portWwn);
        *out = port.release();
        return success();
    });
}

int32_t getFPIState(PortLatencies** out)
{
    if (*out)
        return -1;
    *out = static_cast<PortLatencies*>(calloc(1, sizeof(PortLatencies)));
    return *out ? md_get_ports_latency(*out) : -1;
}

MOX_Result mox::mox_EnumerateSwitchFCPortInstanceKeys(MOX_Session* session, const MOX_ClassId*, const uint8_t*,
                                                      MOX_InstanceList* out)
{
    InstanceList ports;
    const auto owner = switchWwn();
    for (const auto& wwn : mox_GetFilteredPortList(session, PORTS_ALL)) {
        MOX_Instance* port = nullptr;
        check(mox_CreatePortObjectKeys(session, owner.data(), wwn.data(), &port));
        ports.add(InstancePtr(port));
    }
    *out = ports.release();
    return success();
}

MOX_Result mox::mox_GetSwitchFCPortInstance(MOX_Session* session, const uint8_t*, MOX_Instance* instance)
{
    FcPortReading reading{.ofAllPorts = false};
    if (const auto port = findFcPort(session, *instance))
        mox_getport(reading, session, *instance, *port);
    return success();
}

MOX_Result mox::mox_EnumerateSelectedFCPortInstances(MOX_Session* session, const MOX_ClassId* id,
                                                     const uint8_t* targetWwn, MOX_InstanceList* out,
                                                     MOX_Instance* selection)
{
    FcPortReading reading{.ofAllPorts = true};
    const auto system = systemName();
    InstanceList ports;
    for (const int32_t number : listedPorts(session, listingFor(*selection))) {
        auto port = newObject(session, targetWwn, *id);
        setKeys(session, *port, system, portWwn(number).data());
        for (const auto& selected : selection->properties)
            property(session, *port, *selected->id);
        mox_getport(reading, session, *port, number);
        ports.add(std::move(port));
    }
    *out = ports.release();
    return success();
}

MOX_Result mox::mox_EnumerateSwitchFCPortInstances(MOX_Session* session, const MOX_ClassId* id,
                                                   const uint8_t* targetWwn, MOX_InstanceList* out)
{
    FcPortReading reading{.ofAllPorts = true};
    const auto ports = listedPorts(session, PORTS_ALL);
    const auto system = systemName();
    RowWriter rows(session, targetWwn, *id, out);
    for (const int32_t port : ports) {
        auto& row = rows.next();
        // The row has its keys even if the port cannot be read.
        setKeys(session, row, system, portWwn(port).data());
        set(session, row, ZORVANT_SWITCHFCPORT_SLOTPORT_ID, slotPortOf(port));
        mox_getport(reading, session, row, port);
        rows.write();
    }
    rows.finish();
    return success();
}
