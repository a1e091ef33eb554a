// The switch's management addresses as one object. Only REST sessions read and change it.
#include <sys/stat.h>
#include <unistd.h>

#include <chrono>

#include "core/kit/as_read.h"
#include "core/kit/enumeration.h"
#include "platform/events.h"
#include "platform/system/files.h"
#include "platform/system/paths.h"
#include "platform/system/settle.h"
#include "providers/common/management_address_properties.h"
#include "providers/mgmt/interfaces/classes.h"

namespace mox {
namespace {

using namespace std::chrono_literals;

constexpr char dynamicDnsMarker[] = "/etc/dhclientv6/.ipadm_ipv6_ddns_file";
constexpr uint32_t dynamicDnsEvent = 0x860008;
constexpr int32_t dynamicDnsFailure = 0x11;

bool readTable(const ObjectRequest& request, AddressTable& table)
{
    return readAddresses(request, table, "Could not get IP addresses");
}

bool writeTable(const ObjectRequest& request, const AddressTable& table, const char* failureFormat)
{
    const int32_t status = setIPAddresses(table);
    if (status != 0) {
        const auto text = format(failureFormat, ipadm_error_to_string(status));
        request.reportOperation(platformError(status, text.substr(0, 255), MOX_ERROR, MOX_AREA_IP_ADMIN));
    }
    return status == 0;
}

bool usesDynamicDns()
{
    return access(path(dynamicDnsMarker).c_str(), R_OK) == 0;
}

bool markDynamicDns(bool on)
{
    return on ? writeFile(dynamicDnsMarker, "", 0744) : removeFile(dynamicDnsMarker);
}

struct Get : PropertyGet {
    using PropertyGet::PropertyGet;
    AddressTable table;
};

template <uint32_t origins>
void getAddresses(Get& get)
{
    mox_get_ip_address_ex(get, get.table, {}, origins);
}

template <uint32_t origins>
void getGateways(Get& get)
{
    mox_get_gateway_ex(get, get.table, origins);
}

template <AddressOrigin origin>
void getMask(Get& get)
{
    mox_get_subnet_mask(get, get.table, origin);
}

template <uint32_t flag>
void getFlag(Get& get)
{
    get.value((get.table.flags & flag) != 0);
}

void setAddresses(PropertySet& set)
{
    if (AddressTable table; readTable(set, table) && mox_set_ip_address_ex(set, table, {IPADM_SWITCH, getMySwitch()}))
        writeTable(set, table, "Setting of IP Addresses failed : %s");
}

void setGateways(PropertySet& set)
{
    if (AddressTable table; readTable(set, table) && mox_set_gateway(set, table))
        writeTable(set, table, "Setting of IP Gateways failed : %s");
}

void setMask(PropertySet& set)
{
    if (AddressTable table; readTable(set, table) && mox_set_subnet_mask(set, table))
        writeTable(set, table, "Setting of subnet mask failed : %s");
}

template <uint32_t flag>
void setFlag(PropertySet& set)
{
    AddressTable table;
    if (!readTable(set, table) || ((table.flags & flag) != 0) == (set.integer() == 1))
        return;
    table.flags ^= flag;
    if (writeTable(set, table, "Setting of IP Addresses failed : %s"))
        letSettle(10s);
}

void setDynamicDns(PropertySet& set)
{
    const bool on = set.integer() == 1;
    if (on == usesDynamicDns())
        return;
    if (AddressTable table; getIPAddresses(table) != 0)
        fail(dynamicDnsFailure, "Error: Could not get IP addresses.");
    if (!markDynamicDns(on))
        fail(dynamicDnsFailure, "Error: DDNS failed.");
    if (ipAdmUpdateDNS(on ? IPADM_DDNS_ON : IPADM_DDNS_OFF) != 0) {
        bestEffort(markDynamicDns(!on)); // otherwise a repeated request would find nothing to change
        fail(dynamicDnsFailure, "Update DDNS state failed.");
    }
    raiseEvent(dynamicDnsEvent, on ? "Enabled" : "Disabled");
    letSettle(2s);
}

using Flag = ipAdmAddrTable::Flag;

constexpr PropertyRule<Get> rules[] = {
    {MANAGEMENTIPINTERFACE_STATICIPADDRESS, getAddresses<STATIC_ADDRESSES>, setAddresses},
    {MANAGEMENTIPINTERFACE_STATEFULIPADDRESS, getAddresses<STATEFUL_ADDRESSES>},
    {MANAGEMENTIPINTERFACE_STATELESSIPADDRESS, getAddresses<STATELESS_IPV6>},
    {MANAGEMENTIPINTERFACE_STATICIPGATEWAY, getGateways<STATIC_ADDRESSES>, setGateways},
    {MANAGEMENTIPINTERFACE_STATELESSIPGATEWAY, getGateways<STATELESS_IPV6>},
    {MANAGEMENTIPINTERFACE_DHCPGATEWAY, getGateways<DHCP_IPV4>},
    {MANAGEMENTIPINTERFACE_STATICSUBNETMASK, getMask<STATIC_IPV4>, setMask},
    {MANAGEMENTIPINTERFACE_DHCPSUBNETMASK, getMask<DHCP_IPV4>},
    {MANAGEMENTIPINTERFACE_DHCPENABLED, getFlag<Flag::DHCP>, setFlag<Flag::DHCP>},
    {MANAGEMENTIPINTERFACE_DDNSENABLED, [](Get& get) { get.value(usesDynamicDns()); }, setDynamicDns},
    {MANAGEMENTIPINTERFACE_DHCPV6ENABLED, getFlag<Flag::DHCPV6>, setFlag<Flag::DHCPV6>},
    {MANAGEMENTIPINTERFACE_IPV6AUTOENABLED, getFlag<Flag::AUTOCONFIGURATION>, setFlag<Flag::AUTOCONFIGURATION>},
};

} // namespace
} // namespace mox

MOX_Result mox::mox_GetManagementIPInterfaceInstance(MOX_Session* session, const uint8_t*, MOX_Instance* instance)
{
    Get get(session, *instance);
    readTable(get, get.table);
    return get.isRest() ? getProperties(get, rules) : success();
}

MOX_Result mox::mox_EnumerateManagementIPInterfaceInstances(MOX_Session* session, const MOX_ClassId* id,
                                                            const uint8_t* targetWwn, MOX_InstanceList* out)
{
    return enumerateOne(session, id, targetWwn, out, mox_GetManagementIPInterfaceInstance);
}

MOX_Result mox::mox_SetManagementIPInterfaceInstance(MOX_Session* session, MOX_Instance* instance, const uint8_t*)
{
    PropertySet set(session, *instance);
    if (!set.isRest())
        return success();
    // DHCP replaces the static values. Its last ones become static when it is turned off.
    const auto& dhcp = ZORVANT_MANAGEMENTIPINTERFACE_DHCPENABLED_ID;
    const auto winner = findInteger(*instance, dhcp) == 1 ? Setting::WhatDecides : Setting::ThisSetting;
    const WithoutValuesAsRead edited(set, {{{&ZORVANT_MANAGEMENTIPINTERFACE_STATICIPADDRESS_ID}, {&dhcp}, winner},
                                           {{&ZORVANT_MANAGEMENTIPINTERFACE_STATICIPGATEWAY_ID}, {&dhcp}, winner},
                                           {{&ZORVANT_MANAGEMENTIPINTERFACE_STATICSUBNETMASK_ID}, {&dhcp}, winner}});
    return setProperties(set, rules);
}
