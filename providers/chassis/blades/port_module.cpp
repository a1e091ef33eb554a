// Zorvant_PortModule: the blades with FC ports, identified by their slots.
#include <mox/api.h>
#include <mox/keys.h>

#include "core/cache/partition.h"
#include "core/kit/enumeration.h"
#include "core/kit/required.h"
#include "platform/ports/ports.h"
#include "platform/switch/switch_records.h"
#include "platform/text/numbers.h"
#include "platform/text/words.h"
#include "providers/chassis/blades/classes.h"
#include "providers/chassis/hardware.h"
#include "tarix/ad.h"
#include "tarix/blades.h"
#include "tarix/chassis.h"
#include "tarix/ls.h"
#include "tarix/port.h"
#include "tarix/trunk.h"

using namespace mox;

namespace {

constexpr char invalidDeviceId[] = "invalid value for DEVICEID property";

// Returns the slot that the key names. Refuses anything but the number of a slot with a blade.
int32_t namedSlot(const ObjectRequest& request)
{
    const auto text = requiredKeyText(request, ZORVANT_PORTMODULE_DEVICEID_ID, "missing DEVICEID property");
    const auto slot = parseNumber(text, 0);
    if (!slot || mox_switch_check_valid_slot(*slot) != 0)
        refuseObject(request, MOX_INVALID_PARAMETER, invalidDeviceId);
    return *slot;
}

bool carriesPorts(int32_t slot)
{
    constexpr int32_t portBlades[] = {EM_SW_BLADE, 4, 5, EM_AP_BLADE, EM_CORE_BLADE};
    EmInventory blade{};
    return em_GetOneInventory(EM_CLASS_BLADE, slot, &blade) == 0 && blade.state != EM_VACANT &&
           std::ranges::count(portBlades, blade.type);
}

// Returns the slot for a Set. Refuses slots that the class does not list, since they hold control processors.
int32_t namedModule(const ObjectRequest& request)
{
    const int32_t slot = namedSlot(request);
    if (isSlotBased() != 0 && !carriesPorts(slot))
        refuseObject(request, MOX_INVALID_PARAMETER, invalidDeviceId);
    return slot;
}

void mox_CreatePortModuleObjectKeys(MOX_Session* session, MOX_Instance& module, const uint8_t* targetWwn, int32_t slot)
{
    set(session, module, ZORVANT_PORTMODULE_SYSTEMCREATIONCLASSNAME_ID, "Zorvant_Switch");
    set(session, module, ZORVANT_PORTMODULE_SYSTEMNAME_ID, wwnText(targetWwn));
    set(session, module, ZORVANT_PORTMODULE_CREATIONCLASSNAME_ID, "Zorvant_PortModule");
    set(session, module, ZORVANT_PORTMODULE_DEVICEID_ID, std::to_string(slot));
}

// Returns the ports of a blade that are in the current logical switch.
std::vector<int32_t> presentPorts(int32_t slot, int32_t count)
{
    std::vector<int32_t> ports;
    const PortMap* map = portMap();
    for (int32_t i = 0; map && i < count; ++i)
        if (const int port = fchassisUserPortNumber(slot, 0, i);
            port >= 0 && port < fcPortLimit && map->fc[port] & PortMap::MEMBER)
            ports.push_back(port);
    return ports;
}

// Returns the WWNs of the ports, without those that cannot be read. Fails if this leaves none.
std::vector<Wwn> wwnsOf(const std::vector<int32_t>& ports)
{
    std::vector<Wwn> wwns;
    for (const int32_t port : ports)
        if (const Wwn wwn = portWwn(port); wwn != Wwn{})
            wwns.push_back(wwn);
    if (wwns.empty() && !ports.empty())
        fail(MOX_NOT_FOUND, "Could not get port WWN");
    return wwns;
}

// ---- Get

struct ModuleGet : PropertyGet {
    using PropertyGet::PropertyGet;

    const int32_t domain = fgetMyDomain(switchHandle()) & 0xff;
    const int32_t slot = namedSlot(*this);
    const int32_t portCount = fswitchPortsOnBlade(switchHandle(), slot);
    const uint8_t* targetWwn = nullptr;
    EmInventory blade{};
    int32_t bladeStatus = 0;
    std::optional<size_t> listed; // number of ports that PortList has shown
};

// Returns the ports that the caller may see. Without virtual fabrics, the Admin Domain can hide some.
std::vector<int32_t> visiblePorts(const ModuleGet& get)
{
    auto ports = presentPorts(get.slot, get.portCount);
    const SwitchRecord* record = switchRecord();
    if (std::ranges::any_of(ports, [&](int32_t port) { return !record || port >= record->userPorts; }))
        refuseObject(get, MOX_INVALID_PORT, "invalid port number.");
    if (!VF_ENABLED())
        std::erase_if(
            ports, [&](int32_t port) { return ad_get_area_access(get.domain, getIndexFromBoundPort(port, 0)) <= 0; });
    return ports;
}

void getPortCount(ModuleGet& get)
{
    if (get.listed)
        get.value(*get.listed);
    else if (get.portCount <= 0)
        get.value(-1);
    else
        get.value(visiblePorts(get).size());
}

void getPortList(ModuleGet& get)
{
    get.listed = 0;
    if (get.portCount <= 0)
        return;
    std::vector<std::string> names;
    for (const auto& wwn : wwnsOf(visiblePorts(get)))
        names.push_back(wwnText(wwn.data()));
    get.texts(names);
    get.listed = names.size();
}

enum ModuleState : int32_t { UNKNOWN, SWITCHED_OFF, VACANT, POWERED_OFF, POWERED_ON, STARTING, SWITCHED_ON };
enum ModuleStatus : int32_t { NO_STATUS, FAULTY, HEALTHY };

struct States {
    int32_t fruState;
    int32_t state;
    int32_t status;
};

States statesOf(int32_t fruState)
{
    constexpr States known[] = {
        {EM_VACANT, VACANT, NO_STATUS}, {EM_INSERTED, POWERED_OFF, HEALTHY}, {4, POWERED_ON, HEALTHY},
        {8, STARTING, HEALTHY},         {EM_ON, SWITCHED_ON, HEALTHY},       {EM_DISABLED, SWITCHED_OFF, HEALTHY},
    };
    if (fruState & EM_FAULTY)
        return {fruState, SWITCHED_OFF, FAULTY};
    const auto* row = std::ranges::find(known, fruState, &States::fruState);
    return row == std::end(known) ? States{fruState, UNKNOWN, NO_STATUS} : *row;
}

template <int32_t States::*which>
void getState(ModuleGet& get)
{
    if (get.bladeStatus == 0)
        return get.value(statesOf(get.blade.state).*which);
    get.report(monitorError(get.bladeStatus, "em_GetOneInventory failed"));
    get.stop();
}

// ---- Set

struct ModuleSet : PropertySet {
    using PropertySet::PropertySet;

    const int32_t slot = namedModule(*this);
};

void setState(ModuleSet& set)
{
    constexpr struct {
        ModuleState state;
        int (*change)(int logicalSwitch, int slot);
    } changes[] = {{SWITCHED_OFF, em_SlotOff},
                   {POWERED_OFF, em_SlotPowerOff},
                   {POWERED_ON, em_SlotPowerOn},
                   {SWITCHED_ON, em_SlotOn}};
    for (const auto& [state, change] : changes) {
        if (state != set.integer())
            continue;
        if (const int status = change(getMySwitch(), set.slot))
            set.report(monitorError(status, "em function failed"));
        return;
    }
    set.reportInvalid("invalid value for STATE property");
}

constexpr PropertyRule<ModuleGet, ModuleSet> rules[] = {
    {PORTMODULE_SYSTEMCREATIONCLASSNAME, [](ModuleGet& get) { get.value("Zorvant_Switch"); }},
    {PORTMODULE_SYSTEMNAME, [](ModuleGet& get) { get.value(wwnText(get.targetWwn)); }},
    {PORTMODULE_CREATIONCLASSNAME, [](ModuleGet& get) { get.value("Zorvant_PortModule"); }},
    {PORTMODULE_MODULENUMBER, [](ModuleGet& get) { get.value(get.slot); }},
    {PORTMODULE_NUMPORTS, getPortCount},
    {PORTMODULE_PORTLIST, getPortList},
    {PORTMODULE_FRUSTATE, getState<&States::fruState>},
    {PORTMODULE_STATE, getState<&States::state>, setState},
    {PORTMODULE_STATUS, getState<&States::status>},
};

} // namespace

MOX_Result mox::mox_GetPortModuleInstance(MOX_Session* session, const uint8_t* targetWwn, MOX_Instance* instance)
{
    ModuleGet get(session, *instance);
    get.targetWwn = targetWwn;
    const int status = em_GetOneInventory(EM_CLASS_BLADE, get.slot, &get.blade);
    if (status == EM_NO_SUCH_UNIT)
        refuseObject(get, MOX_INVALID_PARAMETER, "incorrect DEVICEID property");
    get.bladeStatus = status == EM_NOT_PRESENT ? 0 : status;
    return getProperties(get, rules);
}

MOX_Result mox::mox_SetPortModuleInstance(MOX_Session* session, MOX_Instance* instance, const uint8_t*)
{
    ModuleSet set(session, *instance);
    return setProperties(set, rules);
}

MOX_Result mox::mox_EnumeratePortModuleInstanceKeys(MOX_Session* session, const MOX_ClassId* id,
                                                    const uint8_t* targetWwn, MOX_InstanceList* out)
{
    ListBuilder list(session, id, targetWwn, out);
    SystemModule* system = currentPartition().sysmodHandle;
    int slots = 0;
    if (const int status = sysCfgGetNumOfSlots(system, &slots))
        return list.error(applicationError(status, "Could not get list of slots"));
    if (!sysCfgIsSlotBased(system)) {
        mox_CreatePortModuleObjectKeys(session, list.addBare(), targetWwn, 0);
        return list.finish(IfNone::NoEntries);
    }
    for (int32_t slot = 0; slot <= slots; ++slot)
        if (carriesPorts(slot))
            mox_CreatePortModuleObjectKeys(session, list.addBare(), targetWwn, slot);
    return list.finish(IfNone::NoEntries);
}

MOX_Result mox::mox_EnumeratePortModuleAssociatedInstanceKeys(MOX_Session* session, const uint8_t* targetWwn,
                                                              const MOX_ClassId* associated, MOX_Instance* instance,
                                                              MOX_InstanceList* out)
{
    *out = nullptr;
    if (!matchesWord(associated->name, "Port_In_PortModule", Match::LeadingAnyCase))
        return failure(MOX_INVALID_PARAMETER, "Unrecognized association name unspecified");

    const int32_t slot = namedSlot(ObjectRequest(session, *instance, MOX_OP_ENUMERATE_ASSOCIATED_INSTANCE_KEYS));
    const int32_t count = fswitchPortsOnBlade(switchHandle(), slot);
    if (count < 1)
        return success();
    InstanceList ports;
    for (const auto& wwn : wwnsOf(presentPorts(slot, count))) {
        MOX_Instance* keys = nullptr;
        const auto result = mox_CreatePortObjectKeys(session, targetWwn, wwn.data(), &keys);
        ports.add(InstancePtr(keys));
        check(result);
    }
    *out = ports.release();
    return success();
}

MOX_Result mox::mox_EnumeratePortModuleAssociatedInstances(MOX_Session* session, const uint8_t* targetWwn,
                                                           const MOX_ClassId* associated, MOX_Instance* instance,
                                                           MOX_InstanceList* out)
{
    return mox_DefaultEnumerateAssociatedInstances(session, targetWwn, associated, instance, out);
}
