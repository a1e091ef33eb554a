// The logical-switch manager.
#include "tarix/ls_mgr.h"

#include <algorithm>
#include <cstdio>

#include "platform/text/words.h"
#include "tarix/ls.h"
#include "tarix/slots.h"
#include "tarix/standin/call.h"
#include "tarix/standin/commands.h"
#include "tarix/standin/daemons.h"
#include "tarix/standin/mgmt/addresses.h"
#include "tarix/standin/presets.h"
#include "tarix/standin/switch/settings.h"
#include "tarix/standin/used_memory.h"

using namespace tarix;

namespace {

enum Code {
    InvalidFabricId = -10,
    FabricIdInUse = -11,
    TooManySwitches = -12,
    BaseAndFicon = -13,
    DefaultSwitch = -14,
    HasPorts = -15,
    StillEnabled = -16,
    NoSuchPort = -17,
    ExPort = -18,
    TrunkedFPort = -19,
};

constexpr mox::Word<> texts[] = {
    {"The logical switch does not exist.", LS_NO_SUCH_SWITCH},
    {"The fabric ID must be 1 to 128.", InvalidFabricId},
    {"The fabric ID is in use.", FabricIdInUse},
    {"No more logical switches can be created.", TooManySwitches},
    {"A base switch cannot be a FICON switch.", BaseAndFicon},
    {"Not allowed for the default switch.", DefaultSwitch},
    {"The logical switch still has ports.", HasPorts},
    {"The logical switch must be disabled.", StillEnabled},
    {"The port does not exist.", NoSuchPort},
    {"An EX_Port cannot leave the base switch.", ExPort},
    {"A port of an F_Port trunk cannot be moved.", TrunkedFPort},
    {"The logical switch is a FICON switch already.", LS_FICON_ALREADY},
};

const char* textOf(int code)
{
    return mox::wordOfValue(texts, code, "The logical-switch manager has failed.");
}

// Runs a change or the check of one. The status tells why it was refused.
template <class Body>
int attempt(const Call& call, MOX_LsStatus* status, Body body)
{
    *status = usedMemory<MOX_LsStatus>();
    status->slot = 0;
    status->port = -1;
    status->detailFlag = 0;
    const int code = call.fails ? call.code : body();
    status->reason = code ? textOf(code) : "";
    return code;
}

template <class Body>
int attemptOn(const Call& call, int number, MOX_LsStatus* status, Body body)
{
    return attempt(call, status,
                   [&] { return findSwitch(number) ? int(body(*findSwitch(number))) : LS_NO_SUCH_SWITCH; });
}

int checkFabricId(int fabricId)
{
    if (fabricId < 1 || fabricId > 128)
        return InvalidFabricId;
    return ls_mgr_get_ls_id(fabricId) >= 0 ? FabricIdInUse : 0;
}

int checkNewSwitch(int fabricId, bool base, bool ficon)
{
    if (const int code = checkFabricId(fabricId))
        return code;
    if (model().switches.size() >= LS_MANAGED_LIMIT)
        return TooManySwitches;
    return base && ficon ? BaseAndFicon : 0;
}

int checkBaseSwitch(const LogicalSwitch& one)
{
    return one.number == LS_DEFAULT_SWITCH ? DefaultSwitch : one.ficon ? BaseAndFicon : 0;
}

int checkFiconSwitch(const LogicalSwitch& one)
{
    if (one.ficon)
        return LS_FICON_ALREADY;
    return one.number == LS_DEFAULT_SWITCH ? DefaultSwitch : one.base ? BaseAndFicon : 0;
}

int dismissBaseSwitch()
{
    LogicalSwitch* base = findSwitch(ls_mgr_get_bs());
    if (base && base->enabled)
        return StillEnabled;
    if (base)
        base->base = false;
    return 0;
}

bool isMember(uint8_t entry)
{
    return entry & PortMap::MEMBER;
}

template <class Ports>
int indexOf(const Ports& ports, int slot, int portInSlot)
{
    for (const auto& [index, port] : ports)
        if (port.slot == slot && port.portInSlot == portInSlot)
            return index;
    return -1;
}

int checkFcPort(int port, int to)
{
    if (!model().ports.contains(port))
        return NoSuchPort;
    const uint32_t kind = ownerOf(port) == to ? 0 : model().records.ports[port].kind;
    if (kind & PortRecord::EX_PORT)
        return ExPort;
    return kind & (PortRecord::F_TRUNK_MEMBER | PortRecord::F_TRUNK_MASTER) ? TrunkedFPort : 0;
}

int checkMove(const MOX_LsPortSet& set, bool ge, int to, MOX_LsStatus& status)
{
    for (int port = 0; port < fcPortLimit; port++) {
        if (!isMember(set.port[port]))
            continue;
        const int code = !ge ? checkFcPort(port, to) : model().gePorts.contains(port) ? 0 : NoSuchPort;
        if (code != 0) {
            status.port = port;
            status.slot = code == NoSuchPort ? 0 : model().ports.at(port).slot;
            return code;
        }
    }
    return 0;
}

int move(const MOX_LsPortSet& set, bool ge, int to, MOX_LsStatus& status)
{
    if (const int code = checkMove(set, ge, to, status))
        return code;
    for (int port = 0; port < fcPortLimit; port++)
        if (isMember(set.port[port]))
            ge ? moveGePort(port, to) : movePort(port, to);
    return 0;
}

// Message 31 tells the web front end that a logical switch is being read or deleted. Here it never objects.
const DaemonAnswer notice("tessilor", 31, [](const IpcRequest&) -> std::optional<std::string> { return words({0}); });

const CommandEffect disable("lsdisable", [](const std::string& arguments) {
    int number = 0;
    int fabricId = 0;
    const int given = sscanf(arguments.c_str(), "%d %d", &number, &fabricId);
    if (LogicalSwitch* named = findSwitch(number); named && (given < 2 || named->fabricId == fabricId))
        setSwitchEnabled(*named, false);
});

} // namespace

int ls_mgr_vf_id_created(int fabricId)
{
    const Call call(__func__);
    return call.fails ? call.code : checkFabricId(fabricId) == FabricIdInUse;
}

void ls_mgr_get_bs_info(MOX_LsInfo* base)
{
    const Call call(__func__);
    if (call.fails)
        return;
    const LogicalSwitch* found = findSwitch(ls_mgr_get_bs());
    *base = found ? MOX_LsInfo{found->number, found->fabricId} : MOX_LsInfo{LS_NO_SUCH_SWITCH, 0};
}

void ls_mgr_qev_error_msg(int code, char text[256])
{
    const Call call(__func__);
    snprintf(text, 256, "%s", textOf(code));
}

int ls_mgr_validate_create_switch(int fabricId, int base, int ficon, MOX_LsStatus* status)
{
    return attempt(Call(__func__), status, [&] { return checkNewSwitch(fabricId, base, ficon); });
}

int ls_mgr_create_switch(int fabricId, int base, int ficon, MOX_LsStatus* status, int logicalIsls)
{
    return attempt(Call(__func__), status, [&] {
        if (const int code = checkNewSwitch(fabricId, base, ficon))
            return code;
        if (const int code = base ? dismissBaseSwitch() : 0)
            return code;
        int number = 0;
        while (findSwitch(number))
            number++;
        LogicalSwitch& created = addSwitch(number, fabricId, 1, "switch_" + std::to_string(fabricId));
        created.base = base;
        created.ficon = ficon;
        created.usesBaseSwitch = !base && !ficon;
        storeCommitted(created, "switch.xisluse", created.usesBaseSwitch);
        created.part<SwitchSettings>().logicalIsls = logicalIsls;
        addIpfcAddress(number);
        return 0;
    });
}

int ls_mgr_delete_switch(int fabricId, MOX_LsStatus* status)
{
    const Call call(__func__);
    return attemptOn(call, ls_mgr_get_ls_id(fabricId), status, [](const LogicalSwitch& one) -> int {
        if (one.number == LS_DEFAULT_SWITCH)
            return DefaultSwitch;
        if (std::ranges::any_of(one.ports.fc, isMember) || std::ranges::any_of(one.ports.ge, isMember))
            return HasPorts;
        deleteSwitch(one.number);
        return 0;
    });
}

int ls_mgr_restore_slot_to_default(int slot, MOX_LsStatus* status, int, int)
{
    return attempt(Call(__func__), status, [&] {
        for (const auto& [number, port] : model().ports)
            if (port.slot == slot)
                movePort(number, LS_DEFAULT_SWITCH);
        for (const auto& [number, port] : model().gePorts)
            if (port.slot == slot)
                moveGePort(number, LS_DEFAULT_SWITCH);
        return 0;
    });
}

int ls_mgr_restore_to_default(int logicalSwitch, MOX_LsStatus* status, int, int)
{
    return attemptOn(Call(__func__), logicalSwitch, status, [](const LogicalSwitch& one) {
        for (const auto& [port, unused] : model().ports)
            if (isMember(one.ports.fc[port]))
                movePort(port, LS_DEFAULT_SWITCH);
        for (const auto& [port, unused] : model().gePorts)
            if (isMember(one.ports.ge[port]))
                moveGePort(port, LS_DEFAULT_SWITCH);
        return 0;
    });
}

int ls_mgr_new_fid_validate(int logicalSwitch, int fabricId, MOX_LsStatus* status)
{
    return attemptOn(Call(__func__), logicalSwitch, status, [&](LogicalSwitch&) { return checkFabricId(fabricId); });
}

int ls_mgr_new_fid(int logicalSwitch, int fabricId, MOX_LsStatus* status)
{
    return attemptOn(Call(__func__), logicalSwitch, status, [&](LogicalSwitch& one) {
        const int code = one.enabled ? StillEnabled : checkFabricId(fabricId);
        if (code == 0)
            one.fabricId = fabricId;
        return code;
    });
}

int ls_mgr_new_base_switch_validate(int logicalSwitch, MOX_LsStatus* status)
{
    return attemptOn(Call(__func__), logicalSwitch, status, checkBaseSwitch);
}

int ls_mgr_new_base_switch(int logicalSwitch, MOX_LsStatus* status)
{
    return attemptOn(Call(__func__), logicalSwitch, status, [](LogicalSwitch& one) {
        const bool wasBase = one.base;
        if (const int code = one.enabled ? StillEnabled : checkBaseSwitch(one))
            return code;
        if (const int code = dismissBaseSwitch())
            return code;
        one.base = !wasBase;
        one.usesBaseSwitch = false;
        return 0;
    });
}

int ls_mgr_new_ficon_switch_validate(int logicalSwitch, MOX_LsStatus* status)
{
    return attemptOn(Call(__func__), logicalSwitch, status, checkFiconSwitch);
}

int ls_mgr_new_ficon_switch(int logicalSwitch, MOX_LsStatus* status)
{
    return attemptOn(Call(__func__), logicalSwitch, status, [](LogicalSwitch& one) {
        const int code = checkFiconSwitch(one);
        one.ficon |= code == 0;
        return code;
    });
}

int ls_get_swport(int logicalSwitch, MOX_LsMembership* members)
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    const LogicalSwitch* asked = findSwitch(logicalSwitch);
    if (!asked)
        return LS_NO_SUCH_SWITCH;
    *members = {2, {{LS_FC_PORTS, {}}, {LS_GE_PORTS, {}}}};
    for (const auto& [port, unused] : model().ports)
        members->records[LS_FC_PORTS].port[port] = asked->ports.fc[port] & PortMap::MEMBER;
    for (const auto& [port, unused] : model().gePorts)
        members->records[LS_GE_PORTS].port[port] = asked->ports.ge[port] & PortMap::MEMBER;
    return 0;
}

int get_max_phy_port_range()
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    return model().ports.empty() ? 0 : model().ports.rbegin()->first + 1;
}

int ls_mgr_num_ports(int slot)
{
    const Call call(__func__);
    const auto inSlot = [&](const auto& entry) { return entry.second.slot == slot; };
    return call.fails
               ? call.code
               : std::max(std::ranges::count_if(model().ports, inSlot), std::ranges::count_if(model().gePorts, inSlot));
}

int ls_mgr_get_generic_fc_port(int slot, int portInSlot)
{
    const Call call(__func__);
    return call.fails ? call.code : indexOf(model().ports, slot, portInSlot);
}

int ls_mgr_get_generic_ge_port(int slot, int portInSlot)
{
    const Call call(__func__);
    return call.fails ? call.code : indexOf(model().gePorts, slot, portInSlot);
}

int get_slot_from_fc_port(int port, const MOX_LsMembership[LS_MANAGED_LIMIT])
{
    const Call call(__func__);
    return call.fails ? call.code : model().ports.contains(port) ? model().ports.at(port).slot : -1;
}

int get_slot_port_from_fc_port_slot(int slot, int port)
{
    const Call call(__func__);
    const bool isThere = model().ports.contains(port) && model().ports.at(port).slot == slot;
    return call.fails ? call.code : isThere ? model().ports.at(port).portInSlot : -1;
}

int ls_mgr_get_lsid_for_prot_port(int, int port, int isGe)
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    if (isGe ? !model().gePorts.contains(port) : !model().ports.contains(port))
        return -1;
    for (const auto& [number, one] : model().switches)
        if (isMember(isGe ? one.ports.ge[port] : one.ports.fc[port]))
            return number;
    return -1;
}

int ls_mgr_fill_bit_map(MOX_LsPortSet* set, int slot, int firstPort, int lastPort, int, int isGe)
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    for (int port = firstPort; port <= lastPort; port++) {
        const int index = isGe ? indexOf(model().gePorts, slot, port) : indexOf(model().ports, slot, port);
        if (index < 0)
            return NoSuchPort;
        set->port[index] |= MOX_LsPortSet::MEMBER;
    }
    return 0;
}

int ls_mgr_validate_config_change(const MOX_LsPortSet* set, int to, MOX_LsStatus* status)
{
    return attemptOn(Call(__func__), to, status, [&](LogicalSwitch&) { return checkMove(*set, false, to, *status); });
}

int ls_mgr_validate_ge_config_change(const MOX_LsPortSet* set, int to, MOX_LsStatus* status)
{
    return attemptOn(Call(__func__), to, status, [&](LogicalSwitch&) { return checkMove(*set, true, to, *status); });
}

int ls_mgr_fc_config_change(const MOX_LsPortSet* set, int to, MOX_LsStatus* status, int)
{
    return attemptOn(Call(__func__), to, status, [&](LogicalSwitch&) { return move(*set, false, to, *status); });
}

int ls_mgr_ge_config_change(const MOX_LsPortSet* set, int to, MOX_LsStatus* status)
{
    return attemptOn(Call(__func__), to, status, [&](LogicalSwitch&) { return move(*set, true, to, *status); });
}
