// Zorvant_SwitchGigEPort: changes a GE port. The speed, auto-negotiation and the timeout of a port channel member are
// sent after the other properties, unless one of those ended the request.
#include "core/kit/deprecated_leaves.h"
#include "core/kit/as_read.h"
#include "platform/log.h"
#include "platform/switch/switch_records.h"
#include "platform/system/caller.h"
#include "platform/text/extension_codes.h"
#include "platform/text/values.h"
#include "platform/text/words.h"
#include "providers/ethernet/extension/classes.h"
#include "providers/ethernet/extension/ge_port.h"
#include "tarix/ad.h"
#include "tarix/port.h"
#include "tarix/port_features.h"
#include "tarix/port_state.h"

namespace mox {

namespace {

// Codes of the Ethernet configuration service.
constexpr int32_t noSuchProfile = -119;
constexpr int32_t serviceFailed = -120;
constexpr int32_t notAMember = -124;
constexpr int32_t badTimeout = -134;
constexpr int32_t staticChannel = -152;

// What the property functions of one Set share. Some act on the port at once; others only note a
// value in the optional fields, which the operation sends when all properties have been seen.
struct GePortSet : PropertySet {
    GePortSet(MOX_Session* session, MOX_Instance& instance)
        : PropertySet(session, instance), port(getSlotPort(session, instance)),
          name(slotPortText({port.slot, port.port}))
    {
    }

    // Declared before name, which is built from it during initialization.
    const GigePort port;
    const std::string name;
    // Empty until prepare() fills it in, so stateError() gives a complete text only after that.
    std::string portName; // such as "ge2"
    // One entry for each state that has an old property and two newer forms. The validation stores
    // the requested value in it, and agreedValue() reads it from there.
    MOX_DeprecatedLeaf pairs[2] = {
        {&ZORVANT_SWITCHGIGEPORT_ENABLED_ID, &ZORVANT_SWITCHGIGEPORT_ENABLEDV1_ID, &ZORVANT_SWITCHGIGEPORT_ENABLEDV2_ID,
         mox_cmp_uint_booleanv2},
        {&ZORVANT_SWITCHGIGEPORT_ISPERSISTENTLYDISABLED_ID, &ZORVANT_SWITCHGIGEPORT_ISPERSISTENTLYDISABLEDV1_ID,
         &ZORVANT_SWITCHGIGEPORT_ISPERSISTENTLYDISABLEDV2_ID, mox_cmp_uint_booleanv2},
    };

    // Set once the request holds something that counts as a change. It serves only to refuse a
    // REST request that has nothing to modify.
    bool modified = false;
    std::optional<EsmSpeed> speed;
    // Empty means "not requested"; false is an order to turn it off. So test for a value before
    // reading it. The same goes for the timeout below.
    std::optional<bool> autoNegotiation;
    std::optional<bool> shortTimeout;
};

// ---- Enabling and disabling

mox_obj_err_t stateError(const GePortSet& set, int32_t code, const char* text)
{
    // Gives texts such as "3/ge2: Unknown error". The substitute is needed because a null pointer
    // must not be passed for %s.
    return platformError(code, format("%d/%s: %s", set.port.slot, set.portName.c_str(), text ? text : "Unknown error"),
                         MOX_ERROR, MOX_AREA_IP_STORAGE);
}

// Returns 0 on success; callers take any other value as the error code.
int turnPort(const GePortSet& set, bool on)
{
    constexpr int byAdministrator = 2;
    return on ? fgePortDoEnable(switchHandle(), set.port.index, 0)
              : fgePortDoDisable(switchHandle(), set.port.index, byAdministrator, 0);
}

// The requested value of a setting that has an old property and newer ones. When the request has the old one too, the
// newer ones give no value, so that the change is made only once.
std::optional<bool> agreedValue(GePortSet& set, const MOX_PropertyDesc& base, const char* attribute)
{
    // Called once for each form of the property in the request. The index tells which form is
    // being handled, so that the others can be passed over.
    if (mox_get_deprecated_skip_once(set.pairs, base, set.descriptor().index))
        return std::nullopt;
    const int32_t value = mox_get_deprecated_valueint(set.pairs, base);
    // REST is strict and takes only 0 and 1. Elsewhere any number but 0 means true: a 2 is refused
    // from REST and turns the setting on for others.
    if (isRestSession(set.session) && value != 0 && value != 1)
        set.refuse(MOX_INVALID_PARAMETER,
                   format("Invalid value for %s attribute (\"%d\") specified in request. Valid values are 0 and 1.",
                          attribute, value));
    return value != 0;
}

void setEnabled(GePortSet& set)
{
    const auto enable = agreedValue(set, ZORVANT_SWITCHGIGEPORT_ENABLED_ID, "enabled state");
    // Without an agreed value the code is 0, so a form that was passed over neither touches the
    // port nor reports anything.
    if (const int code = enable ? turnPort(set, *enable) : 0)
        addObjectError(set.session, set.instance, stateError(set, code, portOpErrMsg(code)));
}

// Whether the request shows the port as disabled. It then stays so when the persistent disabling ends. A value as it
// was read counts, too: prepare() notes it before such values are taken out.
bool isSentDisabled(GePortSet& set)
{
    return mox_get_deprecated_valueint(set.pairs, ZORVANT_SWITCHGIGEPORT_ENABLED_ID) == 0;
}

void setPersistentlyDisabled(GePortSet& set)
{
    const auto disable = agreedValue(set, ZORVANT_SWITCHGIGEPORT_ISPERSISTENTLYDISABLED_ID, "persistent disable");
    if (!disable)
        return;
    const auto before = isPersistentlyDisabled(set.port.index);
    // An optional without a value equals neither true nor false. So when the present setting
    // cannot be read, the change is made anyway.
    if (before == *disable)
        return;
    // The stored setting comes first. If it cannot be written, the port itself is left as it is,
    // since turning it is in the other branch.
    if (ge_portcfg_set(set.port.index, *disable, GE_CONFIG_PERSISTENT_DISABLE) < 0)
        addObjectError(set.session, set.instance,
                       stateError(set, -1,
                                  *disable ? "Could not persistently disable the port."
                                           : "Could not persistently enable the port."));
    else if (const int code = turnPort(set, !*disable && !isSentDisabled(set))) {
        // Undoes the stored setting, unless it may have been so before. Otherwise a repeated request would find nothing
        // to change and leave the port in the wrong state.
        if (before)
            bestEffort(ge_portcfg_set(set.port.index, *before, GE_CONFIG_PERSISTENT_DISABLE));
        set.report(stateError(set, code, portOpErrMsg(code)));
    }
}

void resetToDefaults(GePortSet& set)
{
    // The value 0 is accepted and does nothing.
    if (!set.integer())
        return;
    // The port has to leave its port channel before the reset. If that fails, the reset is not
    // tried and the configuration stays as it was.
    if (ucid_delete_port_from_lag(set.port.slot, set.port.port, set.port.index) != 0)
        return set.report(portFailure(-1, "PortCfgdefault: lag member-port removal failed"));
    PortConfigText message{};
    if (portCfgDefault(set.port.index, &message, 1, 0, 1, 0) != 0)
        set.report(portFailure(-1, textOfField(message.text)));
}

void refuseReadOnly(GePortSet& set)
{
    // Other sessions may send these properties; they are passed over without an error.
    if (isRestSession(set.session))
        set.refuse(MOX_INVALID_PARAMETER, readOnlyGiven);
}

void setMode(GePortSet& set)
{
    // The text that a Get shows is accepted, so that an object can be read and sent back. Any
    // other mode is an error.
    if (set.text() != noMode)
        addObjectError(set.session, set.instance, portFailure(MOX_NOT_SUPPORTED, "Operation not supported"));
}

// ---- The extension manager's settings

// Plain XML requests may have these properties, but they have no effect there.
template <void (*change)(GePortSet&)>
void forRest(GePortSet& set)
{
    if (isRestSession(set.session))
        change(set);
    // Reached for every session unless the change refused the request, so it is also set when the
    // change found nothing to do.
    set.modified = true;
}

[[noreturn]] void refuseValue(const GePortSet& set, const std::string& text)
{
    set.refuse(platformError(MOX_INVALID_PARAMETER, text, MOX_ERROR, MOX_AREA_REST));
}

// A request to the extension manager, without any changes yet.
EsmPortConfig configFor(const GePortSet& set, int32_t kind)
{
    // The fields not named here are zero, the change mask among them. Callers have to set a bit
    // for each setting they fill in.
    return {.port = set.port.index, .kind = static_cast<uint16_t>(kind), .unassigned = -1};
}

void requireGeKind(const GePortSet& set)
{
    if (esm_get_port_type(set.port.index) != ESM_GE_PORT)
        refuseValue(set, "This Request is only supported for GE port");
}

// Takes the configuration by value, so the mask is completed on a copy. On failure it refuses the
// request and does not return.
void sendConfig(const GePortSet& set, EsmPortConfig config, EsmPortOperation operation, const char* consequence = "")
{
    config.validMask = config.changeMask;
    const int status = esm_portcfg_set(mox_get_extension_app_name(set.session), &config, operation);
    // The status is first turned into an error code, and 0 there means success. The consequence is
    // added to the end of the manager's own text.
    if (const int32_t code = mox_esm_get_set_error(status))
        set.refuse(extensionError(code, mox_esm_lasterr(code) + consequence));
}

void requestSpeed(GePortSet& set, const GePortSpeed* speed, const char* refusal)
{
    // The callers pass on the result of a search, and its end must not be dereferenced, so this
    // test has to come first.
    if (speed == std::end(gePortSpeeds)) {
        set.report(portFailure(-1, refusal));
        // Stops the request, so that the operation returns before it sends a speed or timeout
        // noted earlier.
        return set.stop();
    }
    // Compares the manager's codes, so the number and the word may both be sent if they agree.
    // Example: 10,000,000,000 with "10-ge" passes, but with "25-ge" it is refused.
    if (set.speed && *set.speed != speed->esmCode)
        refuseValue(set, "The values of speed and protocol-speed differ");
    set.speed = speed->esmCode;
}

void setSpeed(GePortSet& set)
{
    // The number has to match a table entry exactly: 1,000,000,000 is found, while 2,500,000,000
    // leads to the end of the table and is reported.
    requestSpeed(set, std::ranges::find(gePortSpeeds, set.integer(), &GePortSpeed::bitsPerSecond),
                 "Invalid speed value specified in request");
}

void setProtocolSpeed(GePortSet& set)
{
    // An empty word is no request, so it does not conflict with a speed given as a number.
    if (!set.text().empty())
        requestSpeed(set, std::ranges::find(gePortSpeeds, set.text(), &GePortSpeed::word),
                     "Invalid protocol-speed value specified in request valid values e.g 1-ge, 10-ge etc");
}

void setAutoNegotiation(GePortSet& set)
{
    requireGeKind(set);
    if (set.integer() != 0 && set.integer() != 1)
        refuseValue(set, format("Incorrect auto-negotiate value \"%s\" given for GE port",
                                std::to_string(set.integer()).c_str()));
    // Only noted here. sendSpeed() puts it into the same request as the speed.
    set.autoNegotiation = set.integer() == 1;
}

void setProtocol(GePortSet& set)
{
    constexpr Word<EsmPortOperation> protocols[] = {{"LAN", ESM_PORT_TO_LAN}, {"WAN", ESM_PORT_TO_WAN}};
    requireGeKind(set);
    const std::string text(set.text());
    const auto operation = valueOfWord(protocols, text);
    if (!operation)
        refuseValue(set, format("Incorrect protocol \"%s\" used for GE port", text.c_str()));
    MOX_LOG(Trace, "GEPROTOCOL SET: %s", text.c_str());
    auto config = configFor(set, ESM_GE_PORT);
    config.protocol = ESM_LAN_MODE;
    // The direction lies in the operation alone; the configuration is the same for "LAN" and
    // "WAN". It is sent at once, not kept for the end.
    sendConfig(set, config, *operation);
}

void setFec(GePortSet& set)
{
    requireGeKind(set);
    const std::string text(set.text());
    // A Get shows "N/A" for a port without FEC, so sending it back to such a port changes nothing.
    // If the port has FEC, or its settings cannot be read, the text goes on to the check below and
    // is refused there.
    if (text == noFec) {
        const auto present = askConfig(mox_get_extension_app_name(set.session), set.port.index).config;
        if (present && !hasFec(*present))
            return;
    }
    // Only lower case is accepted, which is how a Get shows the mode. Other text gives 0 and is
    // refused like an unknown name.
    const int mode = isLowerCase(text) ? esm_str2portfec(text.c_str()) : 0;
    if (mode <= 0)
        refuseValue(set, format("Incorrect FEC value \"%s\" given for GE port", text.c_str()));
    MOX_LOG(Trace, "GEFEC SET: FEC %d", mode);
    auto config = configFor(set, ESM_GE_PORT);
    config.fecMode = static_cast<uint8_t>(mode);
    // Without this bit the configuration would go out with an empty mask, and the mode would not
    // be marked as a change.
    config.changeMask = ESM_PORT_FEC;
    sendConfig(set, config, ESM_PORT_MODIFY);
}

void sendSpeed(const GePortSet& set)
{
    // Uses the port's own kind, since a speed can be requested without the GE check that the other
    // settings make.
    auto config = configFor(set, esm_get_port_type(set.port.index));
    if (set.speed) {
        config.speed = *set.speed;
        // The bits are added to the mask because speed and auto-negotiation can go out together; a
        // plain assignment in the second step would lose the first.
        config.changeMask |= ESM_PORT_SPEED;
    }
    if (set.autoNegotiation) {
        config.autoNegotiation = *set.autoNegotiation;
        config.changeMask |= ESM_PORT_AUTO_NEGOTIATION;
    }
    sendConfig(set, config, ESM_PORT_MODIFY, set.speed ? " Failed to set speed." : ".");
}

// ---- LLDP and port channels

void reportFailure(GePortSet& set, const EthernetReply& reply)
{
    // A failure is reported, but the request goes on with the other properties.
    if (reply.status != 0)
        set.report(platformError(reply.status, reply.errorText(), MOX_ERROR, MOX_AREA_LLDP));
}

void setLldpProfile(GePortSet& set)
{
    const std::string profile(set.text());
    // An empty name skips the check and is passed on as it is. The length is tested before the
    // look-up, so an overlong name is never looked up; a negative answer means that there is no
    // such profile.
    if (!profile.empty() && (profile.size() > longestLldpName || mox_is_lldp_profile_exists(profile.c_str()) < 0)) {
        set.report(libraryError(noSuchProfile, "Profile not found. Please create the profile first"));
        return set.stop();
    }
    set.modified = true;
    reportFailure(set, replaceLldpProfile(set.name, profile));
}

void setLldpEnabled(GePortSet& set)
{
    // Set before the call, so the request counts as one with a change whatever the service
    // answers.
    set.modified = true;
    reportFailure(set, enableLldp(set.name, set.integer() != 0));
}

void setMemberTimeout(GePortSet& set)
{
    if (set.text().empty() && !set.isRest())
        return; // plain replies do not show it
    // The words have to match exactly. An empty text from a REST session gets this far and is
    // refused here.
    if (set.text() != "short" && set.text() != "long")
        set.refuse(badTimeout, "Invalid input for the timeout. Value  must be either long or short");
    set.shortTimeout = set.text() == "short";
    set.modified = true;
}

void sendMemberTimeout(const GePortSet& set)
{
    // The channel's name is needed for both steps below, so a port without one is refused first.
    const auto channel = channelOfInterface(set.name);
    if (!channel)
        set.refuse(notAMember, "Port is not member of a portchannel");
    if (is_static_lag(channel->c_str()) != 0)
        set.refuse(staticChannel, "Static LAG member-port type not supported for this op");
    // Reads the timeout without a test, so it may be called only when one was requested, as the
    // operation does.
    if (changeMembership(*channel, set.name, *set.shortTimeout) != 0)
        set.refuse(serviceFailed, "IPC call to backend failed");
}

// Only for changes: the place for the reading function stays null in every row, as the Get has its
// own table. The forms of a state share one function, and agreedValue() sees to it that the change
// is made once.
constexpr PropertyRule<PropertyGet, GePortSet> rules[] = {
    {SWITCHGIGEPORT_ENABLED, nullptr, setEnabled},
    {SWITCHGIGEPORT_ENABLEDV1, nullptr, setEnabled},
    {SWITCHGIGEPORT_ENABLEDV2, nullptr, setEnabled},
    {SWITCHGIGEPORT_SPEED, nullptr, forRest<setSpeed>},
    {SWITCHGIGEPORT_PROTOCOLSPEED, nullptr, forRest<setProtocolSpeed>},
    {SWITCHGIGEPORT_MACADDRESS, nullptr, refuseReadOnly},
    {SWITCHGIGEPORT_OPERATIONALSTATUS, nullptr, refuseReadOnly},
    {SWITCHGIGEPORT_ISPERSISTENTLYDISABLED, nullptr, setPersistentlyDisabled},
    {SWITCHGIGEPORT_ISPERSISTENTLYDISABLEDV1, nullptr, setPersistentlyDisabled},
    {SWITCHGIGEPORT_ISPERSISTENTLYDISABLEDV2, nullptr, setPersistentlyDisabled},
    {SWITCHGIGEPORT_MODE, nullptr, setMode},
    {SWITCHGIGEPORT_ISPORTCFGDEFAULT, nullptr, resetToDefaults},
    {SWITCHGIGEPORT_LAGMBRTIMEOUT, nullptr, setMemberTimeout},
    {SWITCHGIGEPORT_LLDPPROFILE, nullptr, setLldpProfile},
    {SWITCHGIGEPORT_LLDPENABLEDSTATE, nullptr, setLldpEnabled},
    {SWITCHGIGEPORT_GEPROTOCOL, nullptr, forRest<setProtocol>},
    {SWITCHGIGEPORT_AUTONEGOTIATION, nullptr, forRest<setAutoNegotiation>},
    {SWITCHGIGEPORT_GEFEC, nullptr, forRest<setFec>},
};

// Has to run before any property is set. It checks the access, reads the capabilities, fills the
// pairs and works out the port name, and any failure ends the request before the port is touched.
void prepare(GePortSet& set, const uint8_t* targetWwn)
{
    if (ad_get_switch_access_ng(targetWwn) != AD_CONTROL)
        refuseObject(set, libraryError(MOX_NOT_AUTHORIZED, "input parameters failed ad check."));
    uint32_t capabilities[geCapabilityWords]{};
    if (const int code = fportGetGeCapBm(switchHandle(), set.port.index, capabilities); code < 0)
        refuseObject(set, portFailure(code, "Could not get port GE capability"));
    if (const auto validation = mox_property_validate_v2(*set.session, set.instance, set.pairs); failed(validation))
        set.refuse(validation.code, validation.text);
    // A value below 0 marks a pair that the request does not use. This runs while values as read
    // are still there, so a state that was only sent back counts as a modification, too.
    set.modified = std::ranges::any_of(set.pairs, [](const auto& pair) { return pair.valueInt >= 0; });
    set.portName = getGigePortname(set.port.slot, set.port.port, capabilities);
}

// The settings of which only an edited value is an order. A speed as it was read still is one unless another is edited,
// and beside a reset a state is, too.
std::vector<Setting> settingsOf(const GePortSet& set, bool resets)
{
    using enum Setting::Winner;
    const bool hasWord = !findText(set.instance, ZORVANT_SWITCHGIGEPORT_PROTOCOLSPEED_ID).value_or("").empty();
    // The word takes part only when it is not empty. Otherwise an empty word that comes later in
    // the request could win over the number.
    const Setting speed(
        {&ZORVANT_SWITCHGIGEPORT_SPEED_ID, hasWord ? &ZORVANT_SWITCHGIGEPORT_PROTOCOLSPEED_ID : nullptr}, {},
        LaterInRequest, true);
    if (resets)
        return {speed};

    const Setting::Properties states{&ZORVANT_SWITCHGIGEPORT_ENABLED_ID, &ZORVANT_SWITCHGIGEPORT_ENABLEDV1_ID,
                                     &ZORVANT_SWITCHGIGEPORT_ENABLEDV2_ID};
    const Setting::Properties persistentStates{&ZORVANT_SWITCHGIGEPORT_ISPERSISTENTLYDISABLED_ID,
                                               &ZORVANT_SWITCHGIGEPORT_ISPERSISTENTLYDISABLEDV1_ID,
                                               &ZORVANT_SWITCHGIGEPORT_ISPERSISTENTLYDISABLEDV2_ID};
    // Disabling the port for good undoes the order to enable it, but ending that undoes no state.
    const auto isOn = [&](const auto* one) { return findInteger(set.instance, *one) == 1; };
    // Example: enabled = 1 with persistently disabled = 1 is a contradiction, and the two are then
    // weighed against each other. With persistently disabled = 0 they are not, and each is judged
    // alone. A missing property equals neither.
    const bool contradict = std::ranges::any_of(states, isOn) && std::ranges::any_of(persistentStates, isOn);
    return {
        speed, {states, contradict ? persistentStates : Setting::Properties{}, WhatDecides}, {persistentStates, {}}};
}

} // namespace

} // namespace mox

MOX_Result mox::mox_SetSwitchGigEPortInstance(MOX_Session* session, MOX_Instance* instance, const uint8_t* targetWwn)
{
    requireExtensionForRest(session);
    GePortSet set(session, *instance);
    prepare(set, targetWwn);
    // A missing property and the value 0 both mean that there is no reset.
    const bool resets = findInteger(*instance, ZORVANT_SWITCHGIGEPORT_ISPORTCFGDEFAULT_ID).value_or(0) != 0;
    // Has to come after prepare(), which needs the values as they were sent, and before the
    // properties are set, so that values merely read and sent back do not act as orders.
    const WithoutValuesAsRead edited(set, settingsOf(set, resets), resets);
    // An edited value replaces what prepare() has noted. A pair without one keeps that.
    check(mox_property_validate_v2(*session, *instance, set.pairs));
    setProperties(set, rules);
    // A property has ended the request and has reported its error already. So success is returned,
    // and nothing that was noted for later is sent.
    if (set.stopped)
        return success();
    // One request carries both settings. If the extension manager rejects it, the call ends here
    // and the timeout is not sent.
    if (set.speed || set.autoNegotiation)
        sendSpeed(set);
    if (set.shortTimeout)
        sendMemberTimeout(set);
    // A request whose properties gave errors is let through, since those errors tell the client
    // more than this text would. Only REST sessions are refused for changing nothing.
    if (isRestSession(session) && !set.modified && instance->propertyErrors.empty())
        refuseLogged(set, MOX_INVALID_PARAMETER, "Nothing to modify.");
    return success();
}
