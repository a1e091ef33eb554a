// Zorvant_SwitchGigEPort: lists and reads GE ports, and their associations.
#include "providers/ethernet/extension/ge_port.h"

#include "platform/log.h"
#include "platform/switch/switch_records.h"
#include "platform/system/caller.h"
#include "platform/text/extension_codes.h"
#include "platform/text/values.h"
#include "platform/text/words.h"
#include "providers/common/flag_answer.h"
#include "providers/ethernet/extension/classes.h"
#include "tarix/ge_port.h"
#include "tarix/port.h"

namespace mox {

namespace {

// Used in both directions: getSlotPort() reads the port from these properties, and the key
// enumeration writes them.
const SlotPortKeys keys{ZORVANT_SWITCHGIGEPORT_SLOTPORT_ID, ZORVANT_SWITCHGIGEPORT_SLOTNUMBER_ID,
                        ZORVANT_SWITCHGIGEPORT_GIGEPORTNUMBER_ID};

// The settings of a port in the Ethernet configuration service.
struct GeInterface {
    bool isComplete; // false: the reply was too short, and the other fields are not valid
    bool lldpDisabled;
    std::string lldpProfile;
    std::vector<int32_t> vlans;
};

// Asks the service for a port's settings; no value when it fails.
std::optional<GeInterface> mox_getGePortIfConfig(const std::string& interfaceName)
{
    constexpr int32_t vlanCount = 4096;
    // An empty reply counts as a failure even with status 0. A reply that is merely too short is
    // still returned, marked as not complete.
    const auto reply = queryLldp(LldpQuery::Interface, interfaceName);
    if (reply.status != 0 || reply.data.empty())
        return std::nullopt;

    auto record = reply.reader();
    GeInterface found{};
    found.lldpDisabled = record.at(72).u8() & 1;
    found.lldpProfile = record.at(92).text(32);
    // Only moves the reader to the start of the VLAN bitmap; the loop then reads 4096 / 32 = 128
    // words one after the other.
    record.at(138);
    for (int32_t first = 0; first < vlanCount; first += 32)
        for (uint32_t bits = record.u32(); bits != 0; bits &= bits - 1)
            found.vlans.push_back(first + std::countr_zero(bits));
    // Asked after the last read, so that one check covers all the reads above.
    found.isComplete = record.ok();
    return found;
}

// What the property functions share during one Get. Constructing it already looks up the port, and
// so can refuse the request.
struct GePortGet : PropertyGet {
    GePortGet(MOX_Session* session, MOX_Instance& instance)
        : PropertyGet(session, instance), port(getSlotPort(session, instance)),
          name(slotPortText({port.slot, port.port}))
    {
    }

    // Has to be declared before name: members are initialized in the order of declaration, and
    // name is built from the port.
    const GigePort port;
    const std::string name;
    uint32_t capabilities[geCapabilityWords]{};
    std::optional<UcidMembership> membership; // membership in a port channel
    std::optional<GeInterface> interface;     // read when a property first needs it
};

// ---- From the port service

void showUnreadable(GePortGet& get)
{
    showUnread(get, libraryError(MOX_NOT_FOUND, "Error retrieving port attributes"));
}

// Wraps a function that turns a port record into a value, so that the look-up and the case of a
// missing record are written only once.
template <auto show>
void fromRecord(GePortGet& get)
{
    if (const auto* record = findGePort(get.port.index))
        get.value(show(*record));
    else
        showUnreadable(get);
}

void getName(GePortGet& get)
{
    // For other sessions the property is left as it is.
    if (isRestSession(get.session))
        get.value(get.name);
}

// The record has a flag for "disabled", so the value is its opposite: flag set gives false.
constexpr auto getEnabled =
    fromRecord<[](const GePortRecord& record) { return !(record.flags & GePortRecord::DISABLED); }>;

template <uint8_t GePortRecord::*field>
constexpr auto getRecordByte = fromRecord<[](const GePortRecord& record) { return record.*field; }>;

// The parameter picks a column of gePortSpeeds, so the speed in bits per second and its word come
// from the same row and cannot disagree.
template <auto form>
void getGigePortSpeed(GePortGet& get)
{
    int32_t code = 0;
    const int status = fgeGetportSpeed(switchHandle(), get.port.index, &code);
    MOX_LOG(Trace, "uport:0x%x rc:%d speed:0x%x(%d)", get.port.index, status, code, code);
    // Two rows have the speed 10G with different port codes. Either code is found here and gives
    // "10-ge" or 10,000,000,000.
    const auto* speed = std::ranges::find(gePortSpeeds, code, &GePortSpeed::portCode);
    // The status is tested first, because the code means nothing after a failed call. A call that
    // succeeds with a code outside the table is treated as an error, too.
    if (status == 0 && speed != std::end(gePortSpeeds))
        return get.value(speed->*form);
    if (status != 0)
        MOX_LOG(Failure, "uport:0x%x rc:%d speed:0x%x: gePortSpeedGet error", get.port.index, status, code);
    else
        MOX_LOG(Failure, "uport:0x%x  speed:0x%x: unknown speed", get.port.index, code);
    // An unknown speed comes here with status 0, which would read as success in an error record,
    // so -1 takes its place.
    showUnread(get, platformError(status ? status : -1, "Error getting gige speed", MOX_ERROR, MOX_AREA_IP_STORAGE));
}

void getGigePortMaxSpeed(GePortGet& get)
{
    // The highest capability wins, and the two bits are in different words of the bitmap. Example:
    // with both bits set the result is 40 * 1,000,000,000; with neither it is one gigabit. The
    // constant has 64 bits, which these products need.
    get.value(gigabit * (get.capabilities[1] & GE_40G ? 40 : get.capabilities[0] & GE_10G ? 10 : 1));
}

void getMacAddress(GePortGet& get)
{
    uint8_t mac[6]{};
    // Only a negative code is a failure here.
    if (const int code = fgetGeMac(switchHandle(), get.port.index, mac); code < 0) {
        MOX_LOG(Failure, "Error retrieving port attributes: rc:%d", code);
        // A REST reply goes on with the property marked as unsupported. For other sessions the
        // error refuses the request.
        if (get.isRest())
            return get.unsupported();
        get.refuse(MOX_NOT_FOUND, "Error retrieving port MAC attribute");
    }
    // Two lower-case digits for each byte, with a leading zero: the byte 10 becomes "0a".
    get.value(format("%.2x:%.2x:%.2x:%.2x:%.2x:%.2x", mac[0], mac[1], mac[2], mac[3], mac[4], mac[5]));
}

void getPortName(GePortGet& get)
{
    get.value(getGigePortname(get.port.slot, get.port.port, get.capabilities));
}

void getPersistentlyDisabled(GePortGet& get)
{
    // The condition asks whether the setting could be read, not whether it is true. A port that is
    // not disabled gives a readable false.
    if (const auto isDisabled = isPersistentlyDisabled(get.port.index))
        get.value(*isDisabled);
    else
        showUnreadable(get);
}

// ---- From the Ethernet configuration service

void getChannelName(GePortGet& get)
{
    // A port outside a port channel gets an empty record in place of a membership, so that the
    // REST reply still has a name to show.
    const auto membership = get.membership.value_or(UcidMembership{});
    if (isRestSession(get.session))
        get.value(textOfField(membership.channel));
}

void getMemberTimeout(GePortGet& get)
{
    // The membership is looked up for REST sessions only, so for the others neither branch applies
    // and the property stays untouched.
    if (get.membership && get.membership->hasTimeout)
        get.value(get.membership->shortTimeout ? "short" : "long");
    else if (isRestSession(get.session))
        get.unsupported();
}

// The settings in the Ethernet configuration service. Without them, the property is shown as unreadable.
const GeInterface* interfaceOf(GePortGet& get)
{
    // The reply is kept for the other LLDP and VLAN properties of the same Get, even when it is
    // incomplete. Only after a failed query does the next property ask again.
    if (!get.interface)
        get.interface = mox_getGePortIfConfig(get.name);
    if (get.interface && get.interface->isComplete)
        return &*get.interface;
    // The error is recorded here, so callers just do nothing when they get a null pointer.
    showUnreadable(get);
    return nullptr;
}

void getLldpProfile(GePortGet& get)
{
    if (const auto* interface = interfaceOf(get))
        get.value(interface->lldpProfile);
}

void getLldpEnabled(GePortGet& get)
{
    if (const auto* interface = interfaceOf(get))
        get.value(!interface->lldpDisabled);
}

void getVlans(GePortGet& get)
{
    constexpr size_t mostListed = 128;
    const auto* interface = interfaceOf(get);
    if (!interface)
        return;
    std::vector<MapEntry> entries;
    // The limit has to be cut to the size of the list, since a span must not be asked for more
    // elements than it has. Example: of 200 VLANs the 128 lowest are shown, of 5 all 5.
    for (const int32_t vlan : std::span(interface->vlans).first(std::min(interface->vlans.size(), mostListed)))
        entries.push_back({"vlan", std::to_string(vlan), mox_ptype_uint32});
    get.maps(entries);
}

// ---- From the extension manager

void getCapabilities(GePortGet& get)
{
    constexpr int webApplication = 6;
    // Asks with a fixed application number, whereas configOf() takes the one of the session. When
    // there is no configuration the property is left alone, without an error.
    if (const auto config = askConfig(webApplication, get.port.index).config)
        get.texts(std::array<std::string, 1>{config->protocol & ESM_ANY_LAN_MODE ? "LAN" : "FCIP"});
}

// The settings in the extension manager. Without them, the property is shown as unreadable.
std::optional<EsmPortConfig> configOf(GePortGet& get)
{
    // Ends each failing path the same way: a REST reply shows the property as unsupported, and
    // other replies get the error on the operation.
    const auto withoutValue = [&](const mox_obj_err_t& error) {
        get.isRest() ? get.unsupported() : get.reportOperation(error);
        return std::nullopt;
    };
    // Asked first because askConfig() requests the settings of a GE port, whatever the port really
    // is.
    if (esm_get_port_type(get.port.index) != ESM_GE_PORT)
        return withoutValue(platformError(MOX_INVALID_PARAMETER, "This request is only supported for GE ports",
                                          MOX_ERROR, MOX_AREA_REST));
    const auto [status, config] = askConfig(mox_get_extension_app_name(get.session), get.port.index);
    if (status != 0)
        return withoutValue(extensionError(status, mox_esm_lasterr(status)));
    // The call can succeed without delivering a record. That is no failure of the extension
    // manager, so the property is shown as unreadable instead.
    if (!config)
        showUnreadable(get);
    return config;
}

void getProtocol(GePortGet& get)
{
    if (const auto config = configOf(get))
        get.value(config->protocol & ESM_ANY_LAN_MODE ? "LAN" : "WAN");
}

void getAutoNegotiation(GePortGet& get)
{
    if (const auto config = configOf(get)) {
        get.value(config->autoNegotiation == 1);
        // The mark is set after the value: the setting is filled in at every speed, but counts as
        // supported only at 1G.
        get.property->unsupported = config->speed != ESM_SPEED_1G;
    }
}

void getFec(GePortGet& get)
{
    constexpr size_t longest = 30;
    if (const auto config = configOf(get)) {
        // The name is asked for only when the mode is in the valid range. It can still be null,
        // and then the property shows the same "N/A" as a port without FEC.
        const char* name = hasFec(*config) ? esm_portfec2str(config->fecMode) : nullptr;
        get.value(name ? strToLowerCase(cutText(name, longest)) : noFec);
    }
}

// Ties each property to the function that fills it; getProperties() works through this table. The
// older and newer forms of a property share one function, so they show the same value.
constexpr PropertyRule<GePortGet> rules[] = {
    {SWITCHGIGEPORT_SLOTPORT, getName},
    {SWITCHGIGEPORT_ENABLED, getEnabled},
    {SWITCHGIGEPORT_ENABLEDV1, getEnabled},
    {SWITCHGIGEPORT_ENABLEDV2, getEnabled},
    {SWITCHGIGEPORT_SPEED, getGigePortSpeed<&GePortSpeed::bitsPerSecond>},
    {SWITCHGIGEPORT_PROTOCOLSPEED, getGigePortSpeed<&GePortSpeed::word>},
    {SWITCHGIGEPORT_MAXSPEED, getGigePortMaxSpeed},
    {SWITCHGIGEPORT_MACADDRESS, getMacAddress},
    {SWITCHGIGEPORT_PORTNAME, getPortName},
    {SWITCHGIGEPORT_OPERATIONALSTATUS, getRecordByte<&GePortRecord::status>},
    {SWITCHGIGEPORT_LEDSTATE, getRecordByte<&GePortRecord::led>},
    {SWITCHGIGEPORT_SPEEDLEDSTATE, getRecordByte<&GePortRecord::speedLed>},
    {SWITCHGIGEPORT_PORTTYPE, [](GePortGet& get) { get.value("1000BaseT"); }},
    {SWITCHGIGEPORT_ISPERSISTENTLYDISABLED, getPersistentlyDisabled},
    {SWITCHGIGEPORT_ISPERSISTENTLYDISABLEDV1, getPersistentlyDisabled},
    {SWITCHGIGEPORT_ISPERSISTENTLYDISABLEDV2, getPersistentlyDisabled},
    {SWITCHGIGEPORT_MODE, [](GePortGet& get) { get.value(noMode); }},
    {SWITCHGIGEPORT_INBANDMGMTENABLED, [](GePortGet& get) { get.valueAs(mox_ptype_string, "No supported"); }},
    {SWITCHGIGEPORT_CAPABILITIES, getCapabilities},
    {SWITCHGIGEPORT_LAGNAME, getChannelName},
    {SWITCHGIGEPORT_LAGMBRTIMEOUT, getMemberTimeout},
    {SWITCHGIGEPORT_LLDPPROFILE, getLldpProfile},
    {SWITCHGIGEPORT_LLDPENABLEDSTATE, getLldpEnabled},
    {SWITCHGIGEPORT_EXTENSIONVLANS, getVlans},
    {SWITCHGIGEPORT_GEPROTOCOL, getProtocol},
    {SWITCHGIGEPORT_AUTONEGOTIATION, getAutoNegotiation},
    {SWITCHGIGEPORT_GEFEC, getFec},
};

// ---- Associations

enum class Related { Interfaces, Nothing, IscsiPort, Routes };

// Interfaces, routes and iSCSI ports have a list to give. The associations marked Nothing are
// known names that succeed without a list, unlike an unknown name, which is refused.
constexpr Word<Related> associations[] = {
    {"IPInterface_In_Port", Related::Interfaces}, {"FCIPTunnel_In_Port", Related::Nothing},
    {"FCPort_In_Port", Related::Nothing},         {"iSCSIPort_In_Port", Related::IscsiPort},
    {"IPRoute_In_Port", Related::Routes},
};

// Does not return for an unknown name, so callers need no case for it.
Related relatedBy(const MOX_ClassId& association)
{
    const auto related = valueOfWord(associations, association.name, Match::LeadingAnyCase);
    if (!related)
        fail(MOX_INVALID_PARAMETER, "Unrecognized association name unspecified");
    return *related;
}

} // namespace

GigePort getSlotPort(MOX_Session* session, MOX_Instance& instance)
{
    return requestedGePort({session, instance, MOX_OP_GET}, keys);
}

GePortConfigReply askConfig(int application, int32_t port)
{
    EsmPortConfig* config = nullptr;
    int count = 0;
    const int status = esm_portcfg_get(application, port, ESM_GE_PORT, &config, &count);
    // Takes over the array before the status is looked at, so that it is released on every path.
    const Allocated<EsmPortConfig> owner(config);
    // The first record is copied into the result before the array is released. It needs status 0,
    // a pointer and a count above 0; otherwise the caller gets the status without a record.
    return {status, status == 0 && config && count > 0 ? std::optional(*config) : std::nullopt};
}

std::optional<bool> isPersistentlyDisabled(int32_t gePort)
{
    constexpr uint32_t unread = UINT32_MAX; // the switch OS tells no failure, but leaves the record as it was
    GePortConfig config{.persistentlyDisabled = unread};
    fgePortCfgGet(switchHandle(), gePort, &config, GE_CONFIG_PERSISTENT_DISABLE);
    // Example: 0 gives false, 1 gives true, and the untouched start value gives no answer. Callers
    // have to keep "not disabled" and "not known" apart.
    return config.persistentlyDisabled != unread ? std::optional(config.persistentlyDisabled != 0) : std::nullopt;
}

bool hasFec(const EsmPortConfig& config)
{
    constexpr uint8_t lastMode = 3;
    // The modes 1 to 3 count as FEC. With 0, or with 4 and above, the Get shows "N/A".
    return config.fecMode >= 1 && config.fecMode <= lastMode;
}

} // namespace mox

MOX_Result mox::mox_GetSwitchGigEPortInstance(MOX_Session* session, const uint8_t*, MOX_Instance* instance)
{
    requireExtensionForRest(session);
    // The constructor finds the port from the keys and refuses the request if they name none, so
    // the calls below can rely on its index and name.
    GePortGet get(session, *instance);
    UcidMembership membership{};
    // Only REST replies show the port channel, so other sessions are spared the query. Without a
    // membership the optional stays empty.
    if (isRestSession(session) &&
        get_lacp_port_channel_info_for_the_eth_port(get.name.c_str(), &membership) == ucidIsMember)
        get.membership = membership;
    // Has to run before getProperties(), as the highest speed and the port name are worked out
    // from these words.
    if (const int code = fportGetGeCapBm(switchHandle(), get.port.index, get.capabilities); code < 0) {
        MOX_LOG(Failure, "Error retrieving port attributes: vyx_err1:%d", code);
        if (!get.isRest()) // no value in REST replies depends on the capabilities
            get.refuse(MOX_NOT_FOUND, "Error retrieving port attributes");
    }
    return getProperties(get, rules);
}

MOX_Result mox::mox_EnumerateSwitchGigEPortInstanceKeys(MOX_Session* session, const MOX_ClassId* id,
                                                        const uint8_t* targetWwn, MOX_InstanceList* out)
{
    ListBuilder list(session, id, targetWwn, out);
    requireExtensionForRest(session);
    for (const GigePort& port : gigePorts()) {
        auto& object = list.addBare();
        set(session, object, keys.slot, port.slot);
        set(session, object, keys.port, port.port);
        // Slot and port number are given to every session, but the combined name only to REST
        // sessions.
        if (isRestSession(session))
            set(session, object, keys.slotPort, slotPortText({port.slot, port.port}));
    }
    // When there are no GE ports, a REST session gets an empty list and the others get no entries.
    return list.finish(isRestSession(session) ? IfNone::AddEmptyList : IfNone::NoEntries);
}

MOX_Result mox::mox_EnumerateSwitchGigEPortAssociatedInstanceKeys(MOX_Session* session, const uint8_t* targetWwn,
                                                                  const MOX_ClassId* associated, MOX_Instance* instance,
                                                                  MOX_InstanceList* out)
{
    *out = nullptr;
    const Related related = relatedBy(*associated);
    // Answered before the port is looked up, so these associations succeed even when the object
    // names no valid port.
    if (related == Related::Nothing)
        return success();
    // Without a module that provides the class no iSCSI port object can be made, so this is
    // refused before any work on the port.
    if (related == Related::IscsiPort && !MOX_getClassByName(iscsiPortClass))
        return failure(MOX_INVALID_PARAMETER, "MOX_getClassByName failed");
    // Refuses the request itself when the object names no port, so the lists below start from a
    // valid place.
    const GigePort port = getSlotPort(session, *instance);
    const SlotPort place{port.slot, port.port};
    if (related == Related::Interfaces)
        return createSwitchPortIPKeys(session, targetWwn, place, out);
    // After this only the iSCSI association is left: Nothing has returned above, and an unknown
    // name never gets past relatedBy().
    if (related == Related::Routes)
        return getIPRoutesPerPort(session, targetWwn, place, Detail::Keys, out);
    *out = iscsiPortList(session, targetWwn, place);
    return success();
}

MOX_Result mox::mox_EnumerateSwitchGigEPortAssociatedInstances(MOX_Session* session, const uint8_t* targetWwn,
                                                               const MOX_ClassId* associated, MOX_Instance* instance,
                                                               MOX_InstanceList* out)
{
    *out = nullptr;
    // Only routes are built as whole objects here; the default way handles the rest. The call to
    // relatedBy() also refuses unknown names before either way is taken.
    if (relatedBy(*associated) != Related::Routes)
        return mox_DefaultEnumerateAssociatedInstances(session, targetWwn, associated, instance, out);
    const GigePort port = getSlotPort(session, *instance);
    return getIPRoutesPerPort(session, targetWwn, {port.slot, port.port}, Detail::Whole, out);
}
