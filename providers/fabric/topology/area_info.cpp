// Zorvant_AreaInfo: the area and the index of each port of the logical switch, as two lists in the same order.
#include "core/kit/enumeration.h"
#include "platform/ports/ports.h"
#include "providers/fabric/topology/classes.h"
#include "tarix/name_server.h"
#include "tarix/trunk.h"

namespace mox {
namespace {

void getForEachPort(PropertyGet& get, int64_t (*valueOf)(int32_t port))
{
    const auto* members = portMap();
    const auto most = static_cast<size_t>(userPortLimit());
    std::vector<int64_t> values;
    for (int32_t port = 0; members && port < fcPortLimit && values.size() < most; ++port)
        if (members->fc[port] & PortMap::MEMBER)
            values.push_back(valueOf(port));
    get.integers(values);
}

int64_t areaOf(int32_t port)
{
    const auto* record = usablePort(port);
    return record ? record->area : fportGetArea(switchHandle(), port);
}

int64_t indexOf(int32_t port)
{
    return getIndexFromBoundPort(port, 0);
}

constexpr PropertyRule<> rules[] = {
    {AREAINFO_CREATIONCLASSNAME, [](PropertyGet& get) { get.value("Zorvant_AreaInfo"); }},
    {AREAINFO_AREAIDLIST, [](PropertyGet& get) { getForEachPort(get, areaOf); }},
    {AREAINFO_INDEXIDLIST, [](PropertyGet& get) { getForEachPort(get, indexOf); }},
};

} // namespace

MOX_Result mox_GetAreaInfoInstance(MOX_Session* session, const uint8_t*, MOX_Instance* instance)
{
    PropertyGet get(session, *instance);
    return getProperties(get, rules);
}

MOX_Result mox_EnumerateAreaInfoInstanceKeys(MOX_Session* session, const MOX_ClassId* id, const uint8_t* targetWwn,
                                             MOX_InstanceList* out)
{
    ListBuilder list(session, id, targetWwn, out);
    set(session, list.addBare(), ZORVANT_AREAINFO_CREATIONCLASSNAME_ID, "Zorvant_Switch");
    return list.finish(IfNone::NoEntries);
}

} // namespace mox
