// Zorvant_Switch: its management addresses. All changes are made in one table, which is written after the last
// property.
#include "platform/application_error.h"
#include "platform/switch/features.h"
#include "platform/switch/switch_records.h"
#include "providers/common/management_address_properties.h"
#include "providers/switch/classes.h"
#include "providers/switch/switch.h"
#include "tarix/ham.h"

namespace mox {

namespace {

// ---- Lists of all addresses or masks of an interface

template <ipAdmInterface interface, AddressFormatter format>
void getList(SwitchGet& get)
{
    mox_get_ip_address(get, get.addresses, interface, format);
}

template <ipAdmInterface interface, AddressWriter write, bool replace = false>
void setList(SwitchSet& set)
{
    set.addressesChanged |= mox_set_ip_address(set, set.addresses, interface, write, replace);
}

// ---- The IPv4 subnet mask

void getMask(SwitchGet& get)
{
    const auto& table = get.addresses;
    const int32_t place = get_local_ifidx(table, {});
    if (place < 0)
        return get.stop(failure(MOX_NOT_FOUND, "Could not get IP address", place));
    if (const auto mask = getLocalIPMaskStr(table.local[place]))
        get.value(*mask);
}

void setMask(SwitchSet& set)
{
    const std::string mask(set.text());
    if (ipAdmMaskValid(mask.c_str(), 0) == -1)
        return set.reportInvalid("ipAdmMaskValid verification failed");
    const int32_t place = get_local_ifidx(set.addresses, {});
    if (place < 0)
        return set.reportInvalid("Could not locate switch ip interface");
    const auto written = setLocalIpMask(set.addresses.local[place], mask);
    if (written.refused())
        return set.reportInvalid("Could not set IP mask for swith ip interface");
    set.addressesChanged |= written.changed;
}

// ---- The IPFC interface of the logical switch: for REST sessions, and not in Access Gateway mode

template <void (*read)(PropertyGet&, const AddressTable&, int32_t)>
void getIpfc(SwitchGet& get)
{
    if (!get.isRest())
        return;
    if (inAccessGatewayMode())
        return get.unsupported();
    read(get, get.addresses, getMySwitch());
}

void setIpfc(SwitchSet& set, bool (*write)(PropertySet&, AddressTable&, int32_t), const char* notInAccessGateway,
             const char* failure)
{
    if (!set.isRest())
        return;
    if (inAccessGatewayMode())
        return addObjectError(set.session, set.instance, libraryError(MOX_INVALID_PARAMETER, notInAccessGateway));
    if (!set.addressesRead)
        set.addressesRead = readAddresses(set, set.addresses, "Could not get IP addresses");
    if (write(set, set.addresses, getMySwitch()))
        set.ipfcFailure = failure;
}

void setIpfcAddress(SwitchSet& set)
{
    setIpfc(set, mox_set_ipfc_address, "IPFC address is not supported in AG mode.",
            "Setting of IPFC Address failed : ");
}

void setIpfcMask(SwitchSet& set)
{
    setIpfc(set, mox_set_ipfc_subnet_mask, "IPFC subnet mask is not supported in AG mode.",
            "Setting of IPFC subnet mask failed : ");
}

// ---- DHCP and the default gateway

void setDhcp(SwitchSet& set)
{
    if (set.integer() != 0 && set.integer() != 1)
        return set.reportInvalid("invalid parameter");
    auto& flags = set.addresses.flags;
    flags = set.integer() == 1 ? flags | ipAdmAddrTable::DHCP : flags & ~ipAdmAddrTable::DHCP;
    set.addressesChanged = true;
}

void getGateway(SwitchGet& get)
{
    const auto gateway = getGWIPAddrStr(get.addresses, getThisCPNum());
    if (!gateway)
        get.report(applicationError(-1, "Could not get Local address"));
    get.value(gateway.value_or(""));
}

void setGateway(SwitchSet& set)
{
    const std::string gateway(set.text());
    if (ipAdmAddrValid(gateway.c_str(), 0) == -1)
        return set.reportInvalid("ipAdmAddrValid verification failed");
    const auto written = setGwIpAddr(set.addresses, gateway, getThisCPNum());
    if (written.refused())
        return set.report(applicationError(-1, "Could not set GW IpAddr"));
    set.addressesChanged |= written.changed;
}

constexpr SwitchRule rules[] = {
    {SWITCH_INBANDIPADDRESS_LIST, getList<IPADM_IPFC, getLocalIPAddrStrEx>, setList<IPADM_IPFC, setLocalIpAddr>},
    {SWITCH_INBANDMASK_LIST, getList<IPADM_IPFC, getLocalIPMaskStr>, setList<IPADM_IPFC, setLocalIpMask>},
    {SWITCH_OUTBANDIPADDRESS_LIST, getList<IPADM_ETHERNET, getLocalIPAddrStrEx>,
     setList<IPADM_ETHERNET, setLocalIpAddrEx, true>},
    {SWITCH_OUTBANDMASK_LIST, getList<IPADM_ETHERNET, getLocalIPMaskStr>, setList<IPADM_ETHERNET, setLocalIpMask>},
    {SWITCH_RESTOUTBANDMASK, getMask, setMask},
    {SWITCH_IPFCADDRESS, getIpfc<mox_get_ipfc_address>, setIpfcAddress},
    {SWITCH_IPFCSUBNETMASK, getIpfc<mox_get_ipfc_subnet_mask>, setIpfcMask},
    {SWITCH_DHCP, [](SwitchGet& get) { get.value(get.addresses.dhcp()); }, setDhcp},
    {SWITCH_GATEWAY, getGateway, setGateway},
};

} // namespace

const SwitchRules switchAddressRules = rules;

} // namespace mox
