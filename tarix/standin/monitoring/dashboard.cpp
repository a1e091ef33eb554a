// The dashboard: rules that fired, congestion, history, and ports that were fenced or quarantined.
#include "tarix/standin/ethernet/interfaces.h"
#include "tarix/standin/fabric/fabric.h"
#include "tarix/standin/monitoring/calls.h"
#include "tarix/standin/monitoring/observations.h"

using namespace tarix;
using namespace tarix::md;

namespace {

constexpr time_t hour = 3600;
constexpr time_t day = 24 * hour;
constexpr int bitsInWord = 32;

// What an MdValue holds here.
struct CountedValue {
    uint64_t number;
    char unit[24];
};

Dashboard& dashboard()
{
    return here<Dashboard>();
}

bool isInView(time_t fired, int view, time_t start)
{
    tm local{};
    localtime_r(&fired, &local);
    return view == DB_DAY ? fired >= start && fired < start + day : view != DB_HOUR || local.tm_hour * hour == start;
}

// Appends an item if there is room. The count goes up in any case, as in the monitoring daemon.
template <class Item, size_t room>
void append(Item (&items)[room], uint32_t& count, const Item& item)
{
    if (count < room)
        items[count] = item;
    count++;
}

int listKeys(const std::set<int>& ports, MemberKeys** out)
{
    MemberKeys& list = *(*out = allocate<MemberKeys>());
    list.count = 0;
    for (const int port : ports)
        list.keys[list.count++].key = keyOfPort(port);
    return 0;
}

std::string portNames(const std::set<int>& ports)
{
    Names names;
    for (const int port : ports)
        names.push_back(interfaceOf(model().ports.at(port)));
    return joinList(names);
}

int listNames(const std::set<int>& ports, char** out)
{
    *out = ports.empty() ? nullptr : strdup(portNames(ports).c_str());
    return 0;
}

} // namespace

MemberKey tarix::keyOfPort(int port)
{
    const Port& found = model().ports.at(port);
    return {MD_PORTS, uint32_t(port), uint32_t(found.slot), uint32_t(found.portInSlot)};
}

MdValue tarix::valueOf(uint64_t number, const char* unit)
{
    CountedValue value{number, {}};
    put(value.unit, unit);
    return std::bit_cast<MdValue>(value);
}

EnvironmentDetails tarix::allHealthy()
{
    using Details = EnvironmentDetails;
    auto details = usedMemory<Details>();
    for (const auto component :
         {&Details::powerSupplies, &Details::fans, &Details::wwnCards, &Details::temperatureSensors,
          &Details::r5TemperatureSensors, &Details::highAvailability, &Details::controlProcessors, &Details::coreBlades,
          &Details::blades, &Details::flash, &Details::marginalPorts, &Details::faultyPorts, &Details::missingSfps,
          &Details::errorPorts, &Details::marginalSfps, &Details::expiredCertificates, &Details::airflow})
        details.*component = 3;
    return details;
}

void gmMemberKeyToString(const MemberKey* key, char* text, int size)
{
    snprintf(text, size, "%u/%s%u", key->slot, key->type == MD_GE_PORTS ? "ge" : "", key->portInSlot);
}

void msFormatGenericDataIntoString(const MdValue* value, char* text, int size, int)
{
    const auto counted = std::bit_cast<CountedValue>(*value);
    snprintf(text, size, "%s%s", std::to_string(counted.number).c_str(), counted.unit);
}

int dbRuleDataGet(int view, const DashboardTime* time, dbRuleData** out)
{
    return answer(__func__, [&] {
        dbRuleData& data = *(*out = allocate<dbRuleData>());
        data.started = dashboard().started;
        memset(data.pidFlows, 0, sizeof data.pidFlows);
        memset(data.triggered, 0, sizeof data.triggered);
        for (auto& category : data.categories)
            category.ruleCount = 0;
        size_t pids = 0;
        for (const auto& [pid, count] : dashboard().flowsOfPid)
            if (pids < std::size(data.pidFlows))
                data.pidFlows[pids++] = {pid, count};
        for (const auto& [number, rule] : dashboard().firedRules) {
            if (!isInView(rule.lastFired, view, time->start))
                continue;
            auto& category = data.categories[number];
            data.triggered[category.ruleCount % 2][number] += rule.repetitions;
            append(category.rules, category.ruleCount, rule);
        }
        return 0;
    });
}

int dbClearData(int)
{
    return answer(__func__, [] {
        dashboard().firedRules.clear();
        dashboard().congestion.clear();
        dashboard().history.clear();
        return 0;
    });
}

int getCongData(congData* out, int)
{
    return answer(__func__, [&] {
        leaveUnset(*out);
        for (auto& port : out->ports)
            port.inUse = false;
        std::ranges::copy(dashboard().congestion, out->ports);
        return 0;
    });
}

int getCongMaxState(const CongestionSample* sample)
{
    int state = FRAME_LOSS_STATE;
    while (state < NO_CONGESTION && sample->count(CongestionState(state)) == 0)
        state++;
    return state;
}

int getOversubState(const CongestionSample* sample)
{
    return sample->frequency() ? OVERSUBSCRIPTION : NO_OVERSUBSCRIPTION;
}

int dbGetPortData(int, const DashboardTime*, PortHistory* out, int)
{
    return answer(__func__, [&] {
        leaveUnset(*out);
        for (auto& record : out->days) {
            const auto clear = [](auto& section) { section.day = section.count = 0; };
            std::ranges::for_each(record.frontEnd, clear);
            std::ranges::for_each(record.backEnd, clear);
        }
        for (const CountedOnDay& counted : dashboard().history) {
            const auto add = [&](auto& sections) {
                for (auto& section : sections)
                    section.day = time(nullptr) - counted.day * day;
                append(sections[counted.counter].entries, sections[counted.counter].count, counted.entry);
            };
            auto& record = out->days[counted.day];
            counted.entry.key.type == MD_BACK_END_PORTS ? add(record.backEnd) : add(record.frontEnd);
        }
        return 0;
    });
}

int get_env_details(EnvironmentDetails* out)
{
    return answer(__func__, [&] {
        *out = model().part<ComponentHealth>().details;
        return 0;
    });
}

int hwGetFencedPorts(MemberKeys** out, int)
{
    return answer(__func__, [&] { return listKeys(dashboard().fencedPorts, out); });
}

int hwGetDecommissionedPorts(MemberKeys** out, int)
{
    return answer(__func__, [&] { return listKeys(dashboard().decommissionedPorts, out); });
}

int hwGetFencedCkts(FencedCircuits* out)
{
    return answer(__func__, [&] {
        leaveUnset(*out);
        out->count = 0;
        for (const MemberKey& key : dashboard().fencedCircuits)
            append(out->keys, out->count, key);
        return 0;
    });
}

int mdGetFencedPorts(char** text)
{
    return answer(__func__, [&] { return listNames(dashboard().fencedPorts, text); });
}

int mdGetDecommissionedPorts(char** text)
{
    return answer(__func__, [&] { return listNames(dashboard().decommissionedPorts, text); });
}

void mdGetSddqData(QuarantinedPorts* out)
{
    run(__func__, [&] {
        out->count = 0;
        for (const int port : dashboard().quarantinedPorts)
            put(out->names[out->count++], interfaceOf(model().ports.at(port)));
    });
}

void sddqShow(char* text, int size)
{
    run(__func__, [&] {
        snprintf(text, size, "%s", unlessEmpty(portNames(dashboard().quarantinedPorts)).value_or("None").c_str());
    });
}

int getQuarantGrpBmp(uint32_t** quarantined, uint32_t** releasable, int* bits)
{
    return answer(__func__, [&] {
        *bits = fcPortLimit;
        for (uint32_t** words : {quarantined, releasable}) {
            *words = static_cast<uint32_t*>(calloc((fcPortLimit + bitsInWord - 1) / bitsInWord, sizeof **words));
            for (const int port : dashboard().quarantinedPorts)
                (*words)[port / bitsInWord] |= 1u << port % bitsInWord;
        }
        return 0;
    });
}

int sddqClear(const uint32_t* ports, const uint32_t*, int bits, int force)
{
    return answer(__func__, [&] {
        const auto isNamed = [&](int port) { return port < bits && ports[port / bitsInWord] >> port % bitsInWord & 1; };
        return std::erase_if(dashboard().quarantinedPorts, isNamed) || force ? MD_QUARANTINE_RELEASED
                                                                             : MD_NOT_QUARANTINED;
    });
}

int nsGetAllAVQDeviceFourTuples(AVQDeviceRecord** out)
{
    return answer(__func__, [&] {
        std::vector<AVQDeviceRecord> records;
        for (const Device& device : here<Fabric>().devices) {
            if (!dashboard().quarantinedPorts.contains(device.port))
                continue;
            records.push_back({.portId = device.portId, .userPort = uint32_t(device.port)});
            std::ranges::copy(device.portWwn, records.back().portWwn);
            std::ranges::copy(device.nodeWwn, records.back().nodeWwn);
        }
        std::ranges::copy(dashboard().remoteQuarantined, std::back_inserter(records));
        return handOutAll(records, out);
    });
}
