// Zorvant_Switch: its domain name and DNS servers. The platform has one record for both.
#include <cctype>

#include "core/kit/list_values.h"
#include "platform/allocated.h"
#include "platform/application_error.h"
#include "platform/text/addresses.h"
#include "platform/text/values.h"
#include "providers/switch/classes.h"
#include "providers/switch/switch.h"
#include "tarix/dns.h"

namespace mox {

namespace {

// Returns 0, or the platform's status if nothing is configured. A failed read gives the same status, so it is repeated:
// a change would erase what is stored.
int readRecord(NameServers& record)
{
    return domNsGet(&record) == 0 ? 0 : domNsGet(&record);
}

void store(SwitchSet& set, const NameServers& record, const char* failureText)
{
    if (const int status = domNsSet(&record))
        set.report(applicationError(status, failureText));
}

// ---- Domain name

void getDomainName(SwitchGet& get)
{
    NameServers record{};
    if (const int status = readRecord(record))
        return get.report(applicationError(status, "Domain Name is not set", MOX_WARNING));
    get.value(textOfField(record.domain));
}

// Returns why a REST session may not set the name, or NULL if it may.
const char* domainNameFault(std::string_view name)
{
    if (!name.empty() && (name.size() < 4 || name.size() > 63))
        return "Invalid domain name size";
    const auto isForbidden = [](unsigned char c) { return c == ' ' || iscntrl(c); };
    return std::any_of(name.begin(), name.end(), isForbidden) ? "Invalid domain name" : nullptr;
}

void setDomainName(SwitchSet& set)
{
    const auto name = set.text();
    NameServers record{};
    if (const int status = readRecord(record)) {
        if (!set.isRest())
            set.report(applicationError(status, "Domain name retrieval failed"));
        else if (!name.empty())
            set.reportInvalid("Need to configure at least one DNS server IP before domain name");
        return;
    }
    if (const char* fault = set.isRest() ? domainNameFault(name) : nullptr)
        return set.reportInvalid(fault);
    constexpr char notStored[] = "Invalid domain name specified";
    if (!copyText(record.domain, name))
        return set.reportInvalid(notStored);
    record.stored = 1;
    store(set, record, notStored);
}

// ---- DNS servers

void getServers(SwitchGet& get)
{
    NameServers record{};
    if (const int status = readRecord(record))
        return get.report(applicationError(status, "DNS Servers are not set", MOX_WARNING));
    std::vector<std::string> servers;
    for (const auto& server : record.servers) {
        if (*server)
            servers.emplace_back(textOfField(server));
    }
    get.texts(servers);
}

void resetServers(SwitchSet& set, const NameServers& record)
{
    if (*record.domain)
        set.reportInvalid("domain-name has to be empty for clearing the DNS-servers");
    else if (domNsReset() != 0)
        set.reportInvalid("domNsReset() failed");
}

bool areServers(SwitchSet& set, const std::vector<std::string>& servers)
{
    const auto wrong = std::find_if_not(servers.begin(), servers.end(),
                                        [](const std::string& server) { return mox_validate_ip(server.c_str()); });
    if (servers.size() > std::size(NameServers{}.servers))
        set.reportInvalid("invalid parameter");
    else if (wrong != servers.end())
        set.reportInvalid("invalid parameter", static_cast<int32_t>(wrong - servers.begin()));
    else if (servers.size() == 2 && servers[0] == servers[1])
        set.reportInvalid("Both DNS server IP addresses are same!", 1);
    else
        return true;
    return false;
}

void setServers(SwitchSet& set)
{
    const auto servers = listedTexts(*set.property);
    NameServers record{};
    if (const int status = readRecord(record)) {
        if (!set.isRest() && servers.empty())
            return set.report(applicationError(status, "domNsGet failed"));
        record = {};
    }
    // In plain sessions, a list without items is handled below, and clears only the servers.
    if (servers.empty() && (set.isRest() || !set.texts().empty()))
        return resetServers(set, record);
    if (!areServers(set, servers))
        return;
    for (size_t i = 0; i < std::size(record.servers); ++i)
        copyText(record.servers[i], i < servers.size() ? servers[i] : "");
    if (!servers.empty())
        record.stored = 1;
    store(set, record, "domNsSet() failed");
}

// ---- Domain name and DNS servers together

// A domain name needs a server, and the last servers cannot be removed while there is a name. So if a request has both,
// they are applied in the order that works, and not in that of the request.
void setBoth(SwitchSet& set)
{
    if (std::exchange(set.nameServersDone, true))
        return;
    auto* name = find(set.instance, ZORVANT_SWITCH_DOMAINNAME_ID);
    auto* servers = find(set.instance, ZORVANT_SWITCH_DNSSERVERADDRESSLIST_ID);
    const bool nameFirst = servers && isEmptyList(*servers);
    for (const bool isName : {nameFirst, !nameFirst}) {
        set.property = isName ? name : servers;
        if (set.property)
            isName ? setDomainName(set) : setServers(set);
    }
}

constexpr SwitchRule rules[] = {
    {SWITCH_DOMAINNAME, getDomainName, setBoth},
    {SWITCH_DNSSERVERADDRESSLIST, getServers, setBoth},
};

} // namespace

const SwitchRules switchNameServerRules = rules;

} // namespace mox
