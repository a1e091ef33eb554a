#include "tarix/ad.h"

#include <algorithm>
#include <cstdio>
#include <cstring>

#include "tarix/standin/call.h"
#include "tarix/standin/fabric/fabric.h"
#include "tarix/switch.h"

using namespace tarix;

namespace {

const std::map<int, AdminDomain>& domains(int source)
{
    // Admin Domains exist only without virtual fabrics.
    const Fabric& fabric = model().switches.at(0).part<Fabric>();
    return source == AD_DEFINED ? fabric.definedDomains : fabric.effectiveDomains;
}

} // namespace

int adFeatureActive()
{
    const Call call(__func__);
    return call.fails ? call.code : !domains(AD_EFFECTIVE).empty();
}

int adGetAdList(uint8_t list[257], int source)
{
    const Call call(__func__);
    list[0] = 0;
    if (call.fails)
        return call.code;
    for (const auto& [number, domain] : domains(source))
        list[++list[0]] = number;
    return 0;
}

int adGetNameFromNum(int number, int source, char name[64])
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    const auto found = domains(source).find(number);
    if (found == domains(source).end())
        return -1;
    snprintf(name, 64, "%s", found->second.name.c_str());
    return 0;
}

void ad_morph_sw_wwn(const uint8_t wwn[8], uint8_t seen[8], int, int)
{
    // The physical fabric and Admin Domain 0 see every switch as it is, the others with their number in it.
    memmove(seen, wwn, 8);
    const int domain = environment().adminDomain;
    if (domain > 0 && domain < 255)
        seen[1] = domain;
}

int ad_get_switch_access_ng(const uint8_t wwn[8])
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    // The physical fabric and Admin Domain 0 control every switch, the others their members.
    const int number = environment().adminDomain;
    if (number <= 0 || number >= 255)
        return AD_CONTROL;
    char text[24];
    const auto domain = domains(AD_EFFECTIVE).find(number);
    const auto& members = domain == domains(AD_EFFECTIVE).end() ? std::vector<std::string>{} : domain->second.members;
    return std::count(members.begin(), members.end(), wwnfmt_r(wwn, text, sizeof text)) > 0 ? AD_CONTROL : 0;
}

int ad_has_port_ctrl_by_area(int domain, int index)
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    const int number = environment().adminDomain;
    if (number <= 0 || number >= 255)
        return 1;
    const auto found = domains(AD_EFFECTIVE).find(number);
    if (found == domains(AD_EFFECTIVE).end())
        return 0;
    const auto& members = found->second.members;
    return std::count(members.begin(), members.end(), std::to_string(domain) + ',' + std::to_string(index)) > 0;
}

int ad_get_area_access(int, int)
{
    const Call call(__func__);
    return call.fails ? call.code : AD_CONTROL;
}
