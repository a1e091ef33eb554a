// Shows general data of the dashboard, such as its start time and the fenced ports, and clears the dashboard.
#include "providers/monitoring/dashboards/classes.h"

#include "core/kit/enumeration.h"
#include "platform/text/values.h"
#include "providers/common/flag_answer.h"
#include "providers/monitoring/dashboards/dashboard.h"
#include "tarix/platform_kinds.h"

namespace mox {
namespace {

// Fills the single object with general dashboard data, and clears the dashboard when a client
// writes to it. Reading goes through an InfoGet, which fetches the fired rules on construction;
// the rule table then sends each property to its getter. Some getters use that fetched data, while
// others ask the congestion table, the hardware or the monitoring daemon on their own. The port
// lists have two forms, entries for REST sessions and one text for the rest.
constexpr char apiFailed[] = "Dashboard API failed";

struct InfoGet : PropertyGet {
    InfoGet(MOX_Session* session, MOX_Instance& instance) : PropertyGet(session, instance)
    {
        // data has a default initializer, so it is already fetched when this body runs. Without it
        // the whole object is refused, even if just the port lists were wanted. The getters can
        // therefore use data without a check.
        if (!data)
            refuse(monitoringRefusal(apiFailed));
    }

    const Allocated<dbRuleData> data = fetchFiredRules().record;
};

void mox_fillCongDbStartTime(InfoGet& get)
{
    const auto [table, error] = fetchCongestion();
    if (!table)
        return get.isRest() ? get.unsupported() : addObjectError(get.session, get.instance, error);
    // Searches from the end of the table, so the start time is that of the last reportable port.
    // Without such a port the time is 0.
    const auto last = std::find_if(std::rbegin(table->ports), std::rend(table->ports), isReportable);
    get.value(mox_TimeToRFC3339(last != std::rend(table->ports) ? last->started : 0));
}

// In a plain session, an earlier Get may have turned the property into a text.
void startPortList(InfoGet& get)
{
    held(*get.property).setType(mox_ptype_valuemap_array);
}

// Shows ports: as a list in REST sessions, else as the text of the monitoring daemon.
template <auto readList, auto readText>
void getPorts(InfoGet& get)
{
    startPortList(get);
    if (get.isRest()) {
        MemberKeys* list = nullptr;
        const int code = readList(&list, HW_ALL_PORTS);
        // Takes ownership before the code is checked, so that a list handed out along with an
        // error is freed as well.
        const Allocated<MemberKeys> owner(list);
        if (code != 0)
            return get.unsupported();
        // With no ports, the property keeps the list type set above and gets no entries.
        if (!list || list->count == 0)
            return;
        std::vector<MapEntry> entries;
        for (const auto& port : filledPart(list->keys, list->count))
            entries.push_back({"port", keyText(port.key)});
        return get.maps(entries);
    }
    char* answer = nullptr;
    const int code = readText(&answer);
    const auto text = takeText(answer);
    if (code != 0)
        return get.stop(failure(code, "", get.descriptor().index));
    get.valueAs(mox_ptype_string, text.value_or("None"));
}

void getQuarantinedPorts(InfoGet& get)
{
    startPortList(get);
    if (!get.isRest())
        return get.valueAs(mox_ptype_string, textFrom<512>(sddqShow));
    const auto ports = newRecord<QuarantinedPorts>();
    mdGetSddqData(ports.get());
    std::vector<MapEntry> entries;
    for (const auto& name : filledPart(ports->names, ports->count))
        entries.push_back({"port", std::string(textOfField(name))});
    // As in getPorts, an empty result leaves the property without entries.
    if (!entries.empty())
        get.maps(entries);
}

void mox_fillFencedCkts(InfoGet& get)
{
    // Without FCIP support there are no circuits to ask for, so one entry says "N/A" and the
    // hardware is not queried.
    if (!isSystemXFCIPCapable())
        return get.maps(std::array{MapEntry{"circuit", "N/A"}});
    const auto circuits = newRecord<FencedCircuits>();
    if (const int code = hwGetFencedCkts(circuits.get()))
        return showUnread(get, monitoringRefusal(apiFailed, code));
    std::vector<MapEntry> entries;
    for (const auto& key : filledPart(circuits->keys, circuits->count))
        entries.push_back({"circuit", keyText(key)});
    get.maps(entries);
}

void getPidFlows(InfoGet& get)
{
    std::vector<MapEntry> entries;
    for (const auto& [pid, count] : get.data->pidFlows) {
        // Flows with a count of 0 are left out. A pid of 0x010200 with a count of 3 is shown as
        // "0x010200(3)".
        if (count != 0)
            entries.push_back({"pid", format("0x%06x(%u)", pid, count)});
    }
    get.maps(entries);
}

void clearDashboard(PropertySet& set)
{
    // Only the value 1 clears the data. Other values do nothing and report no error.
    if (set.integer() == 1 && dbClearData(DB_ALL_DATA) != 0)
        set.reportOperation(monitoringRefusal(apiFailed));
}

constexpr PropertyRule<InfoGet> rules[] = {
    {DASHBOARDINFOPARAMS_DBSTARTTIME, [](InfoGet& get) { get.value(mox_TimeToRFC3339(get.data->started)); }},
    {DASHBOARDINFOPARAMS_CONGDBSTARTTIME, mox_fillCongDbStartTime},
    {DASHBOARDINFOPARAMS_FENCEDPORTS, getPorts<hwGetFencedPorts, mdGetFencedPorts>},
    {DASHBOARDINFOPARAMS_DECOMMISSIONEDPORTS, getPorts<hwGetDecommissionedPorts, mdGetDecommissionedPorts>},
    {DASHBOARDINFOPARAMS_QUARANTINEDPORTS, getQuarantinedPorts},
    {DASHBOARDINFOPARAMS_FENCEDCIRCUITS, mox_fillFencedCkts},
    {DASHBOARDINFOPARAMS_PIDITFLOWS, getPidFlows},
    {DASHBOARDINFOPARAMS_CLEARDASHBOARDDATA, leaveOut, clearDashboard},
};

} // namespace

MOX_Result mox_DashboardInfoParamsInstance(MOX_Session* session, const uint8_t*, MOX_Instance* instance)
{
    InfoGet get(session, *instance);
    return getProperties(get, rules);
}

MOX_Result mox_EnumDashboardInfoParamsInstance(MOX_Session* session, const MOX_ClassId* id, const uint8_t* targetWwn,
                                               MOX_InstanceList* out)
{
    return enumerateOne(session, id, targetWwn, out, [&](MOX_Instance& object) {
        InfoGet get(session, object);
        // A failure is reported on the operation with the code of the result, whereas the Get
        // above returns the result itself.
        if (const auto result = getProperties(get, rules); failed(result)) // the object shows what it has so far
            get.reportOperation(monitoringRefusal(apiFailed, result.code));
    });
}

MOX_Result mox_SetDashboard(MOX_Session* session, MOX_Instance* instance, const uint8_t*)
{
    PropertySet set(session, *instance);
    return setProperties(set, rules);
}

} // namespace mox
