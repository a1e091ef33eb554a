// Turns Access Gateway mode on and off.
#include <cstdio>

#include "tarix/ag_mode.h"
#include "tarix/standin/ag_vf/gateway.h"
#include "tarix/standin/call.h"
#include "tarix/standin/files.h"
#include "tarix/standin/switch/settings.h"

using namespace tarix;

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
    // Positive and a single bit, in the form that agd_get_error_code_from_error_bitmap takes,
    // which turns it into -1.
    constexpr int notSupported = 0x1;
    if (model().chassis.slotBased)
        return notSupported;
    // Each logical switch has its own marker, named by its number. Only its existence matters
    // here, so it is written empty.
    const std::string marker = "/etc/tarix/ag_platform." + std::to_string(servedSwitch().number);
    if (enable)
        writeFile(marker, "");
    else
        remove(path(marker).c_str());
    useLinksAsNPorts(enable);
    return 0;
}

// The result is the negated position of the lowest set bit, counted from 1: 0x4 gives -3, 0x6
// gives -2, and 0 gives 0.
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
