// Zorvant_PhantomPortModule: a range of a phantom domain's ports. Also the associations from that domain to its modules
// and ports.
#include "platform/text/numbers.h"
#include "providers/fcr/phantoms/phantoms.h"

using namespace mox;
using namespace mox::fcr;

namespace {

constexpr char moduleClass[] = "Zorvant_PhantomPortModule";
constexpr uint16_t fixedState = 6;
constexpr uint16_t fixedStatus = 1;

struct Module {
    Wwn phantom;
    uint32_t number;
    uint32_t size = 0;                  // the number of ports, according to the router
    std::vector<IswListedPort> ports{}; // the ports that the router lists
};

void getPortList(GetFrom<Module>& get)
{
    std::vector<std::string> wwns;
    for (const auto& port : get.from.ports)
        wwns.push_back(wwnText(port.wwn));
    get.texts(wwns);
}

constexpr FillRule<Module> rules[] = {
    {PHANTOMPORTMODULE_SYSTEMCREATIONCLASSNAME, [](auto& get) { get.value(phantomSwitchClass); }},
    {PHANTOMPORTMODULE_SYSTEMNAME, [](auto& get) { get.value(wwnText(get.from.phantom.data())); }},
    {PHANTOMPORTMODULE_CREATIONCLASSNAME, [](auto& get) { get.value(moduleClass); }},
    {PHANTOMPORTMODULE_DEVICEID, [](auto& get) { get.value(std::to_string(get.from.number)); }},
    {PHANTOMPORTMODULE_MODULENUMBER, [](auto& get) { get.value(get.from.number); }},
    {PHANTOMPORTMODULE_NUMPORTS, [](auto& get) { get.value(get.from.size); }},
    {PHANTOMPORTMODULE_PORTLIST, getPortList},
    {PHANTOMPORTMODULE_STATE, [](auto& get) { get.value(fixedState); }},
    {PHANTOMPORTMODULE_STATUS, [](auto& get) { get.value(fixedStatus); }},
};

uint32_t moduleCount(const IswModules& table)
{
    return filledPart(table.modules, table.count).size();
}

Module namedModule(const ObjectRequest& request)
{
    constexpr const MOX_PropertyDesc& numberKey = ZORVANT_PHANTOMPORTMODULE_DEVICEID_ID;
    const auto number = parseNumber<uint32_t>(request.requiredText(numberKey, missingDeviceId));
    const Wwn phantom = requiredSystem(request, ZORVANT_PHANTOMPORTMODULE_SYSTEMNAME_ID);
    IswModules table{};
    checkRouter(request, isw_get_GModule(phantom.data(), &table));
    const Listing<IswListedPort> ports(isw_get_Gpl, phantom.data());
    checkRouter(request, ports.status);
    if (!number || *number >= moduleCount(table))
        refuseProperty(request, numberKey, libraryError(MOX_INVALID_PARAMETER, "invalid parameter deviceid"));

    const auto& range = table.modules[*number];
    Module named{phantom, *number, range.end > range.first ? range.end - range.first : 0};
    for (size_t i = range.first; i < std::min<size_t>(range.end, ports.size()); ++i)
        named.ports.push_back(ports.begin()[i]);
    return named;
}

InstancePtr mox_CreatePhantomPortModuleObjectKeys(MOX_Session* session, const Wwn& phantom, uint32_t number)
{
    auto key = newObject(session, switchWwn().data(), ZORVANT_PHANTOMPORTMODULE_ID);
    set(session, *key, ZORVANT_PHANTOMPORTMODULE_SYSTEMCREATIONCLASSNAME_ID, phantomSwitchClass);
    set(session, *key, ZORVANT_PHANTOMPORTMODULE_SYSTEMNAME_ID, wwnText(phantom.data()));
    set(session, *key, ZORVANT_PHANTOMPORTMODULE_CREATIONCLASSNAME_ID, moduleClass);
    set(session, *key, ZORVANT_PHANTOMPORTMODULE_DEVICEID_ID, std::to_string(number));
    return key;
}

MOX_InstanceList portKeys(MOX_Session* session, const Wwn& phantom, std::span<const IswListedPort> ports)
{
    InstanceList keys;
    for (const auto& port : ports)
        keys.add(phantomPortKey(session, phantom.data(), port.wwn));
    return keys.release();
}

void checkPhantomRead(const ObjectRequest& request, int status)
{
    if (status == ISW_NOT_RUNNING)
        request.refuse(MOX_NOT_SUPPORTED, "not supported");
    if (status != 0)
        request.refuse(routerError(status, "invalid key properties"));
}

} // namespace

MOX_Result mox::mox_GetPhantomPortModuleInstance(MOX_Session* session, const uint8_t*, MOX_Instance* instance)
{
    return fillFrom(session, *instance, namedModule({session, *instance, MOX_OP_GET}), rules);
}

MOX_Result mox::mox_EnumeratePhantomPortModuleInstanceKeys(MOX_Session* session, const MOX_ClassId* id,
                                                           const uint8_t* targetWwn, MOX_InstanceList* out)
{
    return refuseEnumeration(session, id, targetWwn, out);
}

MOX_Result mox::mox_EnumeratePhantomPortModuleAssociatedInstanceKeys(MOX_Session* session, const uint8_t*,
                                                                     const MOX_ClassId* associated,
                                                                     MOX_Instance* instance, MOX_InstanceList* out)
{
    *out = nullptr;
    const ObjectRequest request(session, *instance, MOX_OP_ENUMERATE_ASSOCIATED_INSTANCE_KEYS);
    if (!matchesWord(associated->name, "PhantomPort", Match::AnyCase))
        request.refuse(MOX_NOT_SUPPORTED, noSuchAssociation);
    const Module named = namedModule(request);
    *out = portKeys(session, named.phantom, named.ports);
    return success();
}

MOX_Result mox::mox_EnumeratePhantomSwitchAssociatedInstanceKeys(MOX_Session* session, const uint8_t*,
                                                                 const MOX_ClassId* associated, MOX_Instance* instance,
                                                                 MOX_InstanceList* out)
{
    *out = nullptr;
    const ObjectRequest request(session, *instance, MOX_OP_ENUMERATE_ASSOCIATED_INSTANCE_KEYS);
    const auto* name = find(*instance, ZORVANT_PHANTOMSWITCH_NAME_ID);
    if (!name)
        request.refuse(MOX_MISSING_KEY, "missing NAME property");
    Wwn phantom{};
    mox_string_to_wwn(name->value.string, phantom.data());

    if (matchesWord(associated->name, "PhantomPortModule", Match::AnyCase)) {
        IswModules table{};
        checkPhantomRead(request, isw_get_GModule(phantom.data(), &table));
        InstanceList keys;
        for (uint32_t number = 0; number < moduleCount(table); ++number)
            keys.add(mox_CreatePhantomPortModuleObjectKeys(session, phantom, number));
        *out = keys.release();
    } else if (matchesWord(associated->name, "PhantomPort", Match::AnyCase)) {
        const Listing<IswListedPort> ports(isw_get_Gpl, phantom.data());
        checkPhantomRead(request, ports.status);
        *out = portKeys(session, phantom, {ports.begin(), ports.end()});
    } else {
        request.refuse(MOX_NOT_SUPPORTED, "Operation not supported");
    }
    return success();
}
