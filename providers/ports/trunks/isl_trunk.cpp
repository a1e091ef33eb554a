// Zorvant_Trunk: the trunks between switches, numbered from 0.
#include "core/kit/enumeration.h"
#include "providers/ports/trunks/classes.h"
#include "providers/ports/trunks/trunk_load.h"

using namespace mox;

namespace {

class IslTrunkGet : public TrunkGet {
public:
    using TrunkGet::TrunkGet;

    int32_t id = 0;
    Wwn master{}; // stays zero, like the load, when there is no such trunk
};

void getMembers(IslTrunkGet& get)
{
    if (const auto members = mox_GetTrunkMembers(get.id))
        get.texts(wwnTexts(*members));
    else
        get.report(noTrunkMembers);
}

constexpr PropertyRule<IslTrunkGet> rules[] = {
    {TRUNK_SYSTEMCREATIONCLASSNAME, [](IslTrunkGet& get) { get.value(switchClassName); }},
    {TRUNK_SYSTEMNAME, [](IslTrunkGet& get) { get.value(systemName()); }},
    {TRUNK_CREATIONCLASSNAME, [](IslTrunkGet& get) { get.value("Zorvant_Trunk"); }},
    {TRUNK_MASTER, [](IslTrunkGet& get) { get.value(wwnText(get.master.data())); }},
    {TRUNK_MEMBERS, getMembers},
    {TRUNK_TOTALBANDWIDTH, getBandwidth},
    {TRUNK_TX_PERCENTAGE, getLoad<&TrunkPerfRecord::txPercentage>},
    {TRUNK_RX_PERCENTAGE, getLoad<&TrunkPerfRecord::rxPercentage>},
    {TRUNK_TX_THROUGHPUT, getLoad<&TrunkPerfRecord::txThroughput>},
    {TRUNK_RX_THROUGHPUT, getLoad<&TrunkPerfRecord::rxThroughput>},
    {TRUNK_TX_THROUGHPUTCOUNT, getLoad<&TrunkPerfRecord::txThroughput>},
    {TRUNK_RX_THROUGHPUTCOUNT, getLoad<&TrunkPerfRecord::rxThroughput>},
};

} // namespace

MOX_Result mox::mox_GetTrunkInstance(MOX_Session* session, const uint8_t*, MOX_Instance* instance)
{
    IslTrunkGet get(session, *instance);
    const auto id = requiredKeyInteger(get, ZORVANT_TRUNK_ID_ID, "missing TRUNK_ID property");
    get.id = static_cast<int32_t>(id);
    if (const auto master = mox_GetTrunkMaster(get.id)) {
        get.master = *master;
        if (fabPortPerformance(getPortByPWWN(master->data()), &get.load) != 0)
            refuseObject(get, MOX_FAILED, "missing port performance details");
    }
    return getProperties(get, rules);
}

MOX_Result mox::mox_EnumerateTrunkInstanceKeys(MOX_Session* session, const MOX_ClassId* id, const uint8_t*,
                                               MOX_InstanceList* out)
{
    const auto owner = switchWwn();
    ListBuilder list(session, id, owner.data(), out);
    for (const int32_t trunk : mox_GetTrunkList()) {
        auto& object = list.addBare();
        setSystemKeys(session, object, systemName(owner));
        set(session, object, ZORVANT_TRUNK_ID_ID, trunk);
    }
    return list.finish(IfNone::NoEntries);
}
