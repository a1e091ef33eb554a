// Zorvant_Switch: its clock servers and syslog servers.
#include "core/kit/list_values.h"
#include "platform/application_error.h"
#include "platform/switch/clock.h"
#include "platform/text/comma_lists.h"
#include "platform/text/numbers.h"
#include "platform/text/values.h"
#include "platform/allocated.h"
#include "providers/switch/classes.h"
#include "providers/switch/switch.h"
#include "tarix/syslogd.h"
#include "tarix/ts.h"

namespace mox {

namespace {

// ---- Clock servers

mox_obj_err_t clockError(int status, const char* text)
{
    return platformError(status, text, MOX_ERROR, MOX_AREA_TIME_SERVER);
}

constexpr char ownClock[] = "LOCL";

struct ClockServers {
    std::string active; // the switch's own clock while no server answers
    std::vector<std::string> configured;
};

// Returns the platform's status.
int readClockServers(ClockServers& servers)
{
    std::string list;
    int status = askClockText(tsGetClockServer, servers.active);
    if (status == 0)
        status = askClockText(tsGetClockServerList, list);
    servers.configured = splitList(list, ";");
    return status;
}

// Lists the clock servers, beginning with the active one.
void getClockServers(SwitchGet& get)
{
    ClockServers now;
    if (const int status = readClockServers(now))
        return get.report(clockError(status, "tsGetClockServer failed"));
    auto& servers = now.configured;
    if (!now.active.empty()) {
        std::erase(servers, now.active);
        servers.insert(servers.begin(), now.active);
    }
    get.texts(servers);
}

void setClockServers(SwitchSet& set)
{
    auto servers = listedTexts(*set.property);
    if (servers.empty())
        return;
    if (servers.size() > 1 && servers[0] == ownClock) // as a Get shows it while no server answers
        servers.erase(servers.begin());
    const auto list = joinListWithin(servers, tsServerListLimit, ";");
    if (const int status = list ? tsSetClockServer(list->c_str()) : -1)
        set.report(clockError(status, "tsSetClockServer failed"));
}

// ---- Syslog servers

struct SyslogServer {
    std::string address;
    int32_t port = 0;
    int32_t secure = 0;
    std::optional<int32_t> facility{}; // one for all servers: the last one in the list applies
};
using SyslogList = std::vector<SyslogServer>;

struct RefusedServer {
    std::string address;
    int status;
};

std::optional<SyslogList> readSyslogServers(PropertyTurn& turn)
{
    SyslogServers record{};
    if (const int status = syslogdIpGetNew(&record)) {
        turn.report(applicationError(status, "syslogdIpGet failed"));
        return std::nullopt;
    }
    SyslogList servers;
    for (int i = 0; i < std::min(record.count, syslogServerLimit); ++i)
        servers.push_back({std::string(textOfField(record.address[i])), record.port[i], record.secure[i]});
    return servers;
}

std::optional<int> readFacility(SwitchGet& get)
{
    const int facility = syslogdFacilityGet();
    if (facility >= 0)
        return facility;
    get.report(applicationError(facility, "syslogFacilityGet failed"));
    return std::nullopt;
}

void getSyslogAddresses(SwitchGet& get)
{
    const auto servers = readSyslogServers(get);
    if (!servers)
        return;
    std::vector<std::string> addresses;
    for (const auto& server : *servers)
        addresses.push_back(server.address);
    get.texts(addresses);
}

std::string valueOf(const SyslogServer& server, int facility)
{
    return format("%d,%d,%d", server.port, server.secure, facility);
}

void getSyslogServers(SwitchGet& get)
{
    const auto servers = readSyslogServers(get);
    const auto facility = servers ? readFacility(get) : std::nullopt;
    if (!facility)
        return;
    std::vector<MapEntry> entries;
    for (const auto& server : *servers)
        entries.push_back({server.address, valueOf(server, *facility)});
    get.maps(entries);
}

std::vector<RefusedServer> addServers(const SyslogList& servers)
{
    std::vector<RefusedServer> refused;
    for (const auto& server : servers)
        if (const int status = syslogdIpAdd(server.address.c_str(), server.port, server.secure))
            refused.push_back({server.address, status});
    return refused;
}

// Replaces the list of servers. If the new list is too long, or none of it is accepted, the former servers and their
// facility stay.
std::vector<RefusedServer> replaceServers(SwitchSet& set, const SyslogList& former, const SyslogList& servers)
{
    if (servers.size() > syslogServerLimit)
        return {{servers[syslogServerLimit].address, SYSLOG_TOO_MANY}};
    if (const int status = syslogdIpClear(); status < 0 && !former.empty()) {
        set.report(applicationError(status, "syslogdIpClear failed"));
        return {};
    }
    auto refused = addServers(servers);
    if (!refused.empty() && refused.size() == servers.size()) {
        addServers(former);
        return refused;
    }
    for (const auto& server : servers)
        if (const int status = server.facility ? syslogdFacilitySet(*server.facility) : 0)
            set.report(applicationError(status, "syslog set facility failed"));
    return refused;
}

// Servers that are in the list already keep their port, and whether they are secure.
void setSyslogAddresses(SwitchSet& set)
{
    const auto former = readSyslogServers(set);
    if (!former)
        return;
    SyslogList servers;
    for (const auto& address : listedTexts(*set.property)) {
        const auto known = std::ranges::find(*former, address, &SyslogServer::address);
        servers.push_back(known == former->end() ? SyslogServer{address} : *known);
    }
    for (const auto& refused : replaceServers(set, *former, servers))
        set.report(applicationError(refused.status, "syslogdIpAdd failed"));
}

// Reads a server whose value is "port,secure,facility". Missing numbers are 0.
std::optional<SyslogServer> parseServer(const MOX_ValueMapEntry& entry)
{
    const auto given = splitList(textOfEntry(entry), ",", EmptyItems::Keep);
    int32_t numbers[3] = {};
    for (size_t i = 0; i < std::min(given.size(), std::size(numbers)); ++i) {
        const auto text = trimbuffer(given[i]);
        const auto number = text.empty() ? 0 : parseNumber(text);
        if (!number)
            return std::nullopt;
        numbers[i] = *number;
    }
    return SyslogServer{std::string(idOfEntry(entry)), numbers[0], numbers[1], numbers[2]};
}

// If a server is refused, the Set fails, but only after all other changes have been made.
void setSyslogServers(SwitchSet& set)
{
    constexpr size_t longestMessage = 255;
    SyslogList servers;
    for (const auto& entry : set.maps()) {
        const auto server = parseServer(entry);
        if (!server)
            return set.reportInvalid("invalid parameter");
        if (!server->address.empty() || !textOfEntry(entry).empty())
            servers.push_back(*server);
    }
    const auto former = readSyslogServers(set);
    if (!former)
        return;
    std::string message;
    for (const auto& [address, status] : replaceServers(set, *former, servers))
        message += message.empty() ? format("Failed to add syslog server %s Error Code: %d", address.c_str(), status)
                                   : format(",%s  Error Code: %d", address.c_str(), status);
    if (!message.empty())
        set.result = failure(-1, cutText(message, longestMessage));
}

void getFacility(SwitchGet& get)
{
    if (const auto facility = readFacility(get))
        get.value(*facility);
}

void setFacility(SwitchSet& set)
{
    if (const int status = syslogdFacilitySet(static_cast<int>(set.integer())))
        set.report(applicationError(status, "syslog set error failed"));
}

constexpr SwitchRule rules[] = {
    {SWITCH_SNTPADDRESSLIST, getClockServers, setClockServers},
    {SWITCH_SYSLOGADDRESSLIST, getSyslogAddresses, setSyslogAddresses},
    {SWITCH_SYSLOGSERVERINFO, getSyslogServers, setSyslogServers},
    {SWITCH_SYSLOGERRORLEVEL, getFacility, setFacility},
};

} // namespace

const SwitchRules switchServerRules = rules;

} // namespace mox
