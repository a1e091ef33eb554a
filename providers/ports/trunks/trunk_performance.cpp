// Zorvant_TrunkPerformance: the load of each trunk group, for each direction and in total.
#include "core/kit/enumeration.h"
#include "providers/ports/trunks/classes.h"
#include "providers/ports/trunks/trunk_groups.h"

using namespace mox;

namespace {

// The port comes from the load, so readGroup must have filled that first. EX is tested before E: a
// port that counts as both is shown as an EX-Port.
void getPortType(TrunkGet& get)
{
    const int32_t port = get.load.trunkPort;
    get.value(hasKind(port, PortRecord::EX_PORT)  ? "EX-Port"
              : hasKind(port, PortRecord::E_PORT) ? "E-Port"
              : hasKind(port, PortRecord::F_PORT) ? "F-Port"
                                                  : "Unknown");
}

// The text keeps two decimals, so 37.5 becomes "37.50". The parameter's type admits only the
// record's double fields.
template <double TrunkPerfRecord::*field>
void getPercentage(TrunkGet& get)
{
    get.value(format("%.2lf", get.load.*field));
}

void getWholeThroughput(TrunkGet& get)
{
    get.value(get.load.txThroughput + get.load.rxThroughput);
}

// Both directions share one bandwidth and one capacity, which the TXRX rows double. Bandwidth is
// doubled before answerBandwidth cuts it to 16 bits: 40000 becomes 80000, of which clients get
// 14464.
constexpr PropertyRule<TrunkGet> rules[] = {
    {TRUNKPERFORMANCE_PORTTYPE, getPortType},
    {TRUNKPERFORMANCE_TX_BANDWIDTH, getBandwidth},
    {TRUNKPERFORMANCE_TX_CAPACITY, getLoad<&TrunkPerfRecord::capacity>},
    {TRUNKPERFORMANCE_TX_THROUGHPUT, getLoad<&TrunkPerfRecord::txThroughput>},
    {TRUNKPERFORMANCE_TX_UTILIZATION, getLoad<&TrunkPerfRecord::txThroughput>},
    {TRUNKPERFORMANCE_TX_PERCENTAGE, getPercentage<&TrunkPerfRecord::txPercentage>},
    {TRUNKPERFORMANCE_RX_BANDWIDTH, getBandwidth},
    {TRUNKPERFORMANCE_RX_CAPACITY, getLoad<&TrunkPerfRecord::capacity>},
    {TRUNKPERFORMANCE_RX_THROUGHPUT, getLoad<&TrunkPerfRecord::rxThroughput>},
    {TRUNKPERFORMANCE_RX_UTILIZATION, getLoad<&TrunkPerfRecord::rxThroughput>},
    {TRUNKPERFORMANCE_RX_PERCENTAGE, getPercentage<&TrunkPerfRecord::rxPercentage>},
    {TRUNKPERFORMANCE_TXRX_BANDWIDTH, [](TrunkGet& get) { answerBandwidth(get, 2 * get.load.bandwidth); }},
    {TRUNKPERFORMANCE_TXRX_CAPACITY, [](TrunkGet& get) { get.value(2 * get.load.capacity); }},
    {TRUNKPERFORMANCE_TXRX_THROUGHPUT, getWholeThroughput},
    {TRUNKPERFORMANCE_TXRX_UTILIZATION, getWholeThroughput},
    {TRUNKPERFORMANCE_TXRX_PERCENTAGE, getPercentage<&TrunkPerfRecord::txrxPercentage>},
};

constexpr const auto& groupKey = ZORVANT_TRUNKPERFORMANCE_TRUNKINDEX_ID;

} // namespace

MOX_Result mox::mox_GetTrunkPerformanceInstance(MOX_Session* session, const uint8_t*, MOX_Instance* instance)
{
    TrunkGet get(session, *instance);
    // The load must be read before getProperties, whose rules take their values from it.
    if (!readGroup(get, groupKey, requiredGroup(get, groupKey, "missing TRUNK_INDEX property")))
        refuseProperty(get, groupKey, noSuchGroup);
    // A group can have a master and still no members. It is refused with the same -9 as a missing
    // group; only the text differs.
    if (membersIn(get.load).empty())
        refuseProperty(get, groupKey, trunkError(-9, "No Trunking Links."));
    return getProperties(get, rules);
}

MOX_Result mox::mox_EnumerateTrunkPerformanceInstanceKeys(MOX_Session* session, const MOX_ClassId* id, const uint8_t*,
                                                          MOX_InstanceList* out)
{
    ListBuilder list(session, id, out);
    // The platform counts trunks from 0 and the key from 1; readGroup takes the 1 off again. Loads
    // are not read here, so a listed group may still be refused by a Get because it has no
    // members.
    for (const int32_t trunk : mox_GetUnifiedTrunkList())
        set(session, list.addBare(), groupKey, trunk + 1);
    return list.finish(IfNone::AddEmptyList);
}
