// Zorvant_CEEPhysicalInterface: changing an Ethernet port.
#include "platform/application_error.h"
#include "platform/ports/ports.h"
#include "providers/ethernet/cee/classes.h"
#include "providers/ethernet/cee/interface.h"
#include "providers/ethernet/fcoe/fcoe.h"
#include "tarix/fcoe_config.h"
#include "tarix/lacp.h"
#include "tarix/port_state.h"

namespace mox {

namespace {

constexpr int32_t notGiven = -1;
constexpr const char* backendFailed = "IPC call to backend failed";

struct InterfaceSet : PropertySet {
    using PropertySet::PropertySet;

    int32_t port = -1;
    std::string name;

    // These are applied after all properties have been read.
    int32_t fcoeEnable = notGiven;
    int32_t fcoeMode = notGiven;
    int32_t memberPriority = notGiven;
    int32_t shortTimeout = notGiven;
};

// ---- The port

void setSpeed(InterfaceSet& set)
{
    const auto* speed = std::ranges::find(interfaceSpeeds, set.integer(), &InterfaceSpeed::gigabits);
    if (speed == std::end(interfaceSpeeds))
        fail(MOX_INVALID_PARAMETER, "Invalid speed for ethernet port");
    const int mode = fportGetBreakoutMode(switchHandle(), set.port);
    if (speed->code != ETHERNET_40G && mode == BREAKOUT_DISABLED)
        fail(MOX_INVALID_PARAMETER, "Valid speed for breakout disable mode is 40G");
    if (speed->code == ETHERNET_40G && mode == BREAKOUT_ENABLED)
        fail(MOX_INVALID_PARAMETER, "Valid speed for breakout enable mode is 10G and 25G");
    PortConfigText message{};
    if (const int code = portCfgSetEthSpeed(set.port, speed->code, 0, &message, 1); code < 0)
        set.report(portFailure(code, *message.text ? textOfField(message.text) : "Speed change failed"));
}

void setPortState(InterfaceSet& set)
{
    if (set.integer() != PORT_STATE_ENABLED && set.integer() != PORT_STATE_DISABLED)
        return set.reportInvalid("invalid parameter");
    enablePortAudited(set, set.port, set.integer() == PORT_STATE_ENABLED);
}

void setEnabled(InterfaceSet& set)
{
    const bool enable = set.integer() == 1;
    if (const int code =
            enable ? fportDoEnable(switchHandle(), set.port, 0) : fportDoDisable(switchHandle(), set.port, 2, 0))
        set.report(portFailure(code, enable ? "port enable failed" : "port disable failed"));
}

void setPersistentlyEnabled(InterfaceSet& set)
{
    const bool enable = set.integer() != 0;
    const int isDisabled = fportPersistentlyDisabled(switchHandle(), set.port);
    if (isDisabled >= 0 && enable == !isDisabled)
        return set.reportInvalid("No change in persistent enable/disable state");
    const int code = enable ? portCfgPersistentEnableAudit(set.port) : portCfgPersistentDisableAudit(set.port, 1, 0);
    if (code != 0 && enable)
        set.report(libraryError(code, "Persistent Enable failed"));
    else if (code != 0)
        set.report(portFailure(code, "Persistent Disable failed"));
}

void setBreakout(InterfaceSet& set)
{
    for (const auto step : {fportValidateBreakoutPort, fportBreakoutPort}) {
        char text[640]{};
        if (const int code = step(switchHandle(), set.port, static_cast<int>(set.integer()), text, sizeof text))
            return set.report(portFailure(code, textOfField(text)));
    }
}

// ---- LLDP

void reportFailure(InterfaceSet& set, const EthernetReply& reply)
{
    if (reply.status != 0)
        set.report(libraryError(reply.status, backendFailed));
}

void setProfile(InterfaceSet& set)
{
    const std::string profile(set.text());
    if (profile.size() > longestLldpName || mox_is_lldp_profile_exists(profile.c_str()) == -1) {
        set.report(libraryError(-119, "Profile not found. Please create the profile first"));
        return set.stop();
    }
    reportFailure(set, replaceLldpProfile(set.name, profile));
}

void setLldpState(InterfaceSet& set)
{
    if (set.integer() > 1)
        return set.reportInvalid("invalid parameter");
    reportFailure(set, enableLldp(set.name, set.integer() != 0));
}

constexpr Word<uint16_t> dcbxVersions[] = {{"auto", 0}, {"cee", 1}, {"precee", 2}};

// Versions from 3 on stand for automatic choice, as in the replies of a Get.
void setDcbxNumber(InterfaceSet& set)
{
    const uint16_t version = set.integer() < std::ssize(dcbxVersions) ? static_cast<uint16_t>(set.integer()) : 0;
    reportFailure(set, setDcbxVersion(set.name, version));
}

void setDcbxWord(InterfaceSet& set)
{
    const auto version = valueOfWord(dcbxVersions, set.text(), Match::Abbreviated);
    if (!version)
        set.refuse(-116, "The 'dcbx' version is not valid. Valid inputs values are 'auto', 'cee' or 'precee'");
    reportFailure(set, setDcbxVersion(set.name, *version));
}

// ---- FCoE

bool isInProvisionedChannel(const std::string& interface)
{
    const auto channel = channelOfInterface(interface);
    return channel && validate_fcoe_provision(channel->c_str(), FCOE_ON_CHANNEL) == FCOE_PROVISIONED;
}

void setFcoeEnable(InterfaceSet& set)
{
    if (set.integer() != 0 && set.integer() != 1)
        mox_err_vyx_print(set, MOX_AREA_FCOE, "Invalid fcoe-enable", -1);
    set.fcoeEnable = static_cast<int32_t>(set.integer());
}

void setFcoeMode(InterfaceSet& set)
{
    constexpr Word<> modes[] = {{"ucs", FCOE_UCS_MODE}, {"default", FCOE_DEFAULT_MODE}};
    const auto mode = valueOfWord(modes, set.text(), Match::Leading);
    if (!mode)
        mox_err_vyx_print(set, MOX_AREA_FCOE, "Invalid fcoe-mode", -1);
    set.fcoeMode = *mode;
}

void setProvision(InterfaceSet& set)
{
    constexpr int32_t enabled = 0x1, ucs = 0x2;
    const auto value = static_cast<int32_t>(set.integer());
    if (value != 0 && !(value & enabled)) // would switch FCoE off
        return set.reportInvalid("invalid parameter");
    if (isInProvisionedChannel(set.name))
        set.refuse(FCOE_PROVISIONED,
                   "The command is not allowed if specified port is member of FCoE provisioned portchannel");
    char text[128]{};
    if (value != 0 && validate_fcoe_provision(set.name.c_str(), FCOE_ON_INTERFACE) == FCOE_PROVISIONED &&
        mox_validate_fcoe_mode(set.name.c_str(), FCOE_ON_INTERFACE, value, text, sizeof text) != 0) {
        set.report(applicationError(-1, textOfField(text)));
        return set.stop();
    }
    const auto outcome = sendProvision(set.name, FCOE_ON_INTERFACE, value & enabled, value & ucs);
    if (outcome.code < 0)
        set.report(platformError(outcome.code, outcome.text, MOX_ERROR, MOX_AREA_FCOE));
}

FcoeOutcome mox_SetFcoePropertiesOnPort(const std::string& interface, bool enable, int32_t mode)
{
    if (isInProvisionedChannel(interface))
        return provisionRefusal(FCOE_CHANNEL_PROVISIONED);
    return changeProvision(interface, FCOE_ON_INTERFACE, enable, mode);
}

void applyFcoe(const InterfaceSet& set)
{
    requireFcoeParameters(set, MOX_AREA_FCOE, set.fcoeEnable, set.fcoeMode);
    if (set.fcoeEnable == notGiven)
        return;
    const auto outcome = mox_SetFcoePropertiesOnPort(set.name, set.fcoeEnable, set.fcoeMode);
    if (outcome.isRefusal)
        mox_err_vyx_print(set, MOX_AREA_FCOE, outcome.text, outcome.code);
}

// ---- As a member of a port channel

void setMemberPriority(InterfaceSet& set)
{
    if (set.integer() > UINT16_MAX)
        set.refuse(-133, "Invalid range of portchannel member priority. Value must be in range of 0 - 65535");
    set.memberPriority = static_cast<int32_t>(set.integer());
}

void setMemberTimeout(InterfaceSet& set)
{
    constexpr Word<> timeouts[] = {{"short", 1}, {"long", 0}};
    const auto timeout = valueOfWord(timeouts, set.text(), Match::Leading);
    if (!timeout)
        set.refuse(-134, "Invalid input for the timeout. Value  must be either long or short");
    set.shortTimeout = *timeout;
}

void applyMembership(const InterfaceSet& set)
{
    if (set.memberPriority == notGiven && set.shortTimeout == notGiven)
        return;
    const auto channel = channelOfInterface(set.name);
    if (!channel)
        set.refuse(-124, "Port is not member of a portchannel");
    if (changeMembership(*channel, set.name, set.shortTimeout, set.memberPriority) != 0)
        set.refuse(-120, backendFailed);
}

constexpr PropertyRule<PropertyGet, InterfaceSet> rules[] = {
    {CEEPHYSICALINTERFACE_SPEED, nullptr, setSpeed},
    {CEEPHYSICALINTERFACE_PORTSTATE, nullptr, setPortState},
    {CEEPHYSICALINTERFACE_ENABLEDSTATE, nullptr, setEnabled},
    {CEEPHYSICALINTERFACE_PERSISTENTENABLEDSTATE, nullptr, setPersistentlyEnabled},
    {CEEPHYSICALINTERFACE_BREAKOUTENABLED, nullptr, setBreakout},
    {CEEPHYSICALINTERFACE_FCOEENABLE, nullptr, setFcoeEnable},
    {CEEPHYSICALINTERFACE_FCOEMODE, nullptr, setFcoeMode},
    {CEEPHYSICALINTERFACE_LAGMBRPRIORITY, nullptr, setMemberPriority},
    {CEEPHYSICALINTERFACE_LAGMBRTIMEOUT, nullptr, setMemberTimeout},
    {CEEPHYSICALINTERFACE_LLDPPROFILE, nullptr, setProfile},
    {CEEPHYSICALINTERFACE_LLDPSTATUS, nullptr, setLldpState},
    {CEEPHYSICALINTERFACE_LLDPDCBXVER, nullptr, setDcbxNumber},
    {CEEPHYSICALINTERFACE_LLDPDCBXVERSION, nullptr, setDcbxWord},
    {CEEPHYSICALINTERFACE_FCOEPROVISION, nullptr, setProvision},
};

std::string_view keyOf(const ObjectRequest& request)
{
    if (request.isRest())
        return request.requiredText(ZORVANT_CEEPHYSICALINTERFACE_SLOTPORT_ID, "Missing key property: name");
    const auto* index = find(request.instance, ZORVANT_CEEPHYSICALINTERFACE_INDEX_ID);
    if (!index || mapsOf(*index).empty())
        request.refuse(MOX_MISSING_KEY, "Missing key property: Index");
    std::string_view name;
    for (const auto& entry : mapsOf(*index)) {
        if (isNamed(entry, "ifId") && !entry.value)
            request.refuse(MOX_MISSING_KEY, "Invalid slot or TE port number");
        if (isNamed(entry, "ifName") && entry.value)
            name = entry.value;
    }
    return name;
}

} // namespace

MOX_Result mox_SetCEEPhysicalInterfaceInstance(MOX_Session* session, MOX_Instance* instance, const uint8_t*)
{
    InterfaceSet set(session, *instance);
    const auto at = process_slotport_str(keyOf(set));
    set.port = userPortOf(at);
    set.name = interfaceNameOf(set, at.value_or(SlotPort{-1, -1}));
    requireUserPort(set, set.port);
    check(setProperties(set, rules));
    if (!set.stopped) {
        applyFcoe(set);
        applyMembership(set);
    }
    return success();
}

} // namespace mox
