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
    for (const int port : ports)
        append(list.keys, list.count, keyOfPort(port));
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

void gmMemberKeyToString(const MemberKey* key, char* text, int size)
{
    snprintf(text, size, "%u/%s%u", key->slot, key->type == MD_GE_PORTS ? "ge" : "", key->portInSlot);
}

void msFormatGenericDataIntoString(const MdValue* value, char* text, int size, int)
{
    snprintf(text, size, "%s%s", std::to_string(value->number).c_str(), value->unit);
}

int dbRuleDataGet(int view, const DashboardTime* time, dbRuleData** out)
{
    return answer(__func__, [&] {
        dbRuleData& data = *(*out = allocate<dbRuleData>());
        data.started = dashboard().started;
        size_t pids = 0;
        for (const auto& [pid, count] : dashboard().flowsOfPid)
            if (pids < std::size(data.pidFlows))
                data.pidFlows[pids++] = {pid, count};
        for (const auto& [number, rule] : dashboard().firedRules) {
            if (!isInView(rule.lastFired, view, time->start))
                continue;
            auto& category = data.categories[number];
            category.triggered[category.ruleCount % 2] += rule.repetitions;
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
        std::ranges::copy(dashboard().congestion, out->ports);
        return 0;
    });
}

int getCongMaxState(const CongestionSample* sample)
{
    if (sample->isPaused)
        return MONITORING_PAUSED;
    return int(std::ranges::find_if(sample->counts, [](uint8_t count) { return count > 0; }) - sample->counts);
}

int getOversubState(const CongestionSample* sample)
{
    return sample->isPaused ? MONITORING_PAUSED : sample->frequency ? OVERSUBSCRIPTION : NO_OVERSUBSCRIPTION;
}

int dbGetPortData(int, const DashboardTime*, PortHistory* out, int)
{
    return answer(__func__, [&] {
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

int hwGetFencedCkts(MemberKeys* out)
{
    return answer(__func__, [&] {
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

int mdGetSddqData(QuarantinedPorts* out)
{
    return answer(__func__, [&] {
        out->count = 0;
        for (const int port : dashboard().quarantinedPorts)
            put(out->names[out->count++], interfaceOf(model().ports.at(port)));
        return 0;
    });
}

int sddqShow(char* text, int size)
{
    return answer(__func__, [&] {
        snprintf(text, size, "%s", unlessEmpty(portNames(dashboard().quarantinedPorts)).value_or("None").c_str());
        return 0;
    });
}

int getQuarantGrpBmp(uint32_t** quarantined, uint32_t** releasable, int* bits)
{
    return answer(__func__, [&] {
        *bits = fcPortLimit;
        for (uint32_t** words : {quarantined, releasable}) {
            *words = allocate<uint32_t>((fcPortLimit + bitsInWord - 1) / bitsInWord);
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
