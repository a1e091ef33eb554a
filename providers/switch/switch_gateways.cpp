// Zorvant_Switch: the gateways of this control processor, and IPv6 autoconfiguration.
#include <arpa/inet.h>

#include "core/kit/list_values.h"
#include "core/kit/repeated_set.h"
#include "platform/application_error.h"
#include "providers/common/flag_answer.h"
#include "providers/common/management_address_properties.h"
#include "providers/switch/classes.h"
#include "providers/switch/switch.h"
#include "tarix/ham.h"

namespace mox {

namespace {

void getGateways(SwitchGet& get)
{
    mox_get_gateway(get, get.addresses, getThisCPNum());
}

void getStaticGateways(SwitchGet& get)
{
    const int processor = getThisCPNum();
    if (processor < 0)
        return showUnread(get, applicationError(processor, "Could not get Gateway list"));
    std::vector<std::string> gateways;
    for (const auto& gateway : {getGWIPAddrStr(get.addresses, processor), getIpv6GWIPAddrStr(get.addresses, processor)})
        if (gateway)
            gateways.push_back(*gateway);
    get.maps(entriesNamed("ip-static-gateway", gateways));
}

// The gateways to set. An empty address removes the gateway.
struct GatewayPair {
    std::string ipv4;
    std::string ipv6;
};

// Sorts the gateways of a list by IP version. Returns why the list is refused, or NULL.
const char* sortByFamily(const std::vector<std::string>& gateways, GatewayPair& pair)
{
    if (gateways.size() > 2)
        return "More than two gateways not allowed";
    for (const auto& gateway : gateways) {
        in6_addr address;
        const bool isIpv4 = inet_pton(AF_INET, gateway.c_str(), &address) == 1;
        if (!isIpv4 && inet_pton(AF_INET6, gateway.c_str(), &address) != 1)
            return "Not a valid ipaddress";
        if (!std::exchange(isIpv4 ? pair.ipv4 : pair.ipv6, gateway).empty())
            return isIpv4 ? "Only one ipv4 gateway allowed" : "Only one ipv6 gateway allowed";
    }
    if (!pair.ipv4.empty() && ipAdmAddrValid(pair.ipv4.c_str(), 0) == -1)
        return "ipAdmAddrValid verification failed";
    return nullptr;
}

void setStaticGateways(SwitchSet& set)
{
    GatewayPair wanted;
    if (const char* refusal = sortByFamily(listedTexts(*set.property), wanted))
        return set.reportInvalid(refusal);
    const int processor = getThisCPNum();
    const std::string gateway = wanted.ipv4.empty() ? "0.0.0.0" : wanted.ipv4;
    // Beside an edited Gateway, perhaps only the IPv6 gateway of the list was edited.
    const bool isFormer = gateway == getGWIPAddrStr(set.formerAddresses, processor);
    const bool keepsIpv4 = gaveWayBefore(set.instance, set.descriptor(), 0)
                               .value_or(isFormer && find(set.instance, ZORVANT_SWITCH_GATEWAY_ID));
    noteWhetherGivesWay(set.instance, set.descriptor(), keepsIpv4, 0);
    const auto ipv4 = keepsIpv4 ? SlotChange() : setGwIpAddr(set.addresses, gateway, processor);
    if (ipv4.refused())
        set.report(applicationError(-1, "Could not set ipv4 GW IpAddr"));
    const auto ipv6 = setIpv6GwIpAddr(set.addresses, wanted.ipv6, processor);
    if (ipv6.refused())
        set.reportInvalid("Not a valid ipaddress");
    set.addressesChanged |= ipv4.changed || ipv6.changed;
}

template <Ipv6Info wanted>
void getIpv6List(SwitchGet& get)
{
    if (get.addresses.autoconfiguration())
        mox_get_ipv6_address_info(get, get.addresses, wanted);
    else
        get.texts({});
}

void setAutoconfiguration(SwitchSet& set)
{
    if (set.integer() != 0 && set.integer() != 1)
        return set.reportInvalid("invalid parameter");
    constexpr uint32_t bit = ipAdmAddrTable::AUTOCONFIGURATION;
    auto& flags = set.addresses.flags;
    flags = set.integer() == 1 ? flags | bit : flags & ~bit;
    set.addressesChanged = true;
}

constexpr SwitchRule rules[] = {
    {SWITCH_GATEWAYLIST, getGateways},
    {SWITCH_STATICGATEWAYLIST, getStaticGateways, setStaticGateways},
    {SWITCH_OUTBANDIPV6ADDRESSLIST, getIpv6List<Ipv6Info::Addresses>},
    {SWITCH_OUTBANDIPV6ADDRESSSTATELIST, getIpv6List<Ipv6Info::States>},
    {SWITCH_OUTBANDIPV6ADDRESSCONFIGUREDSTATELIST, getIpv6List<Ipv6Info::Origins>},
    {SWITCH_AUTOCONF, [](SwitchGet& get) { get.value(get.addresses.autoconfiguration()); }, setAutoconfiguration},
};

} // namespace

const SwitchRules switchGatewayRules = rules;

} // namespace mox
