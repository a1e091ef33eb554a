#include "tarix/switch.h"

#include <cctype>
#include <cstdio>
#include <cstring>

#include "tarix/fabric.h"
#include "tarix/standin/call.h"
#include "tarix/standin/fabric/fabric.h"

using namespace tarix;

namespace {

void copy(const Wwn& from, uint8_t* to)
{
    memcpy(to, from.data(), from.size());
}

} // namespace

int getMySwitch()
{
    return environment().logicalSwitch;
}

void setMySwitch(int logicalSwitch)
{
    const Call call(__func__);
    if (!call.fails && findSwitch(logicalSwitch))
        environment().logicalSwitch = logicalSwitch;
}

void fgetNodeName(SwitchHandle handle, uint8_t wwn[8])
{
    const Call call(__func__);
    if (const LogicalSwitch* asked = findSwitch(handle); asked && !call.fails)
        copy(asked->wwn, wwn);
}

int fgetMyDomain(SwitchHandle handle)
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    const LogicalSwitch* asked = findSwitch(handle);
    return asked ? model().records.switches[asked->number].domain : -1;
}

void fgetDomainLst(SwitchHandle handle, uint8_t list[256])
{
    const Call call(__func__);
    const LogicalSwitch* asked = findSwitch(handle);
    if (call.fails || !asked || !asked->enabled)
        return;
    list[0] = 0;
    std::set<int> domains{model().records.switches[asked->number].domain};
    for (const auto& [domain, other] : asked->part<Fabric>().switches)
        domains.insert(domain);
    for (const int domain : domains)
        list[++list[0]] = domain;
}

int ffabFabricName(SwitchHandle handle, uint8_t wwn[8])
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    const LogicalSwitch* asked = findSwitch(handle);
    return asked ? ffabGetWwn(handle, model().records.switches[asked->number].principalDomain, wwn) : -1;
}

int ffabGetWwn(SwitchHandle handle, int domain, uint8_t wwn[8])
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    const LogicalSwitch* asked = findSwitch(handle);
    if (!asked)
        return -1;
    if (domain == model().records.switches[asked->number].domain) {
        copy(asked->wwn, wwn);
        return 0;
    }
    const auto other = asked->part<Fabric>().switches.find(domain);
    if (other == asked->part<Fabric>().switches.end())
        return -1;
    copy(other->second.wwn, wwn);
    return 0;
}

int fabGetElementID(const SwitchRecord* record, int domain)
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    constexpr int domainControllers = 0xfffc00;
    return record && domain > 0 && domain < record->domainLimit ? domainControllers | domain : -1;
}

void wwnfmt_r(const uint8_t wwn[8], char* text, int size)
{
    snprintf(text, size, "%02x:%02x:%02x:%02x:%02x:%02x:%02x:%02x", wwn[0], wwn[1], wwn[2], wwn[3], wwn[4], wwn[5],
             wwn[6], wwn[7]);
}

int wwnscanf(const char* text, uint8_t wwn[8])
{
    constexpr size_t length = 23;
    if (!text || strlen(text) != length)
        return -1;
    for (size_t i = 0; i < length; i++)
        if (i % 3 == 2 ? text[i] != ':' : !isxdigit(static_cast<unsigned char>(text[i])))
            return -1;
    for (int i = 0; i < 8; i++)
        wwn[i] = strtoul(text + 3 * i, nullptr, 16);
    return 1; // a real switch may also answer 0
}
