// Access Gateway mode and its policies.
#include <cstdio>

#include "tarix/ag_mode.h"
#include "tarix/standin/ag_vf/gateway.h"
#include "tarix/standin/call.h"
#include "tarix/standin/files.h"
#include "tarix/standin/switch/settings.h"

using namespace tarix;

namespace {

AccessGateway& gateway()
{
    return servedSwitch().part<AccessGateway>();
}

int include(std::set<int>& members, int member, bool included)
{
    if (included)
        members.insert(member);
    else
        members.erase(member);
    return 0;
}

} // namespace

int ag_mode_supported()
{
    const Call call(__func__);
    return call.fails ? call.code : !model().chassis.slotBased;
}

int agd_mode_set(int enable)
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    constexpr int notSupported = 0x1;
    if (model().chassis.slotBased)
        return notSupported;
    const std::string marker = "/etc/tarix/ag_platform." + std::to_string(servedSwitch().number);
    if (enable)
        writeFile(marker, "");
    else
        remove(path(marker).c_str());
    return 0;
}

int agd_get_error_code_from_error_bitmap(int bits)
{
    const Call call(__func__);
    return call.fails ? call.code : -__builtin_ffs(bits);
}

int snmpAGCfgUpdate(int enable)
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    note(Event::Sent, "snmp agmode " + std::to_string(enable));
    return 0;
}

int aglib_setpolicy(int policy, int enable)
{
    const Call call(__func__);
    return call.fails ? call.code : include(gateway().policies, policy, enable);
}

int agd_automapbalance(int action, int kind, int, int)
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    if (action != AG_BALANCING_FORCE)
        return include(gateway().balancedKinds, kind, action == AG_BALANCING_ENABLE);
    note(Event::Sent, "agd rebalance");
    return 0;
}

int agd_is_automapbal_fport_enabled()
{
    const Call call(__func__);
    return call.fails ? call.code : gateway().balancedKinds.contains(AG_F_PORTS);
}

int agd_is_automapbal_nport_enabled()
{
    const Call call(__func__);
    return call.fails ? call.code : gateway().balancedKinds.contains(AG_N_PORTS);
}
