// Zorvant_SwitchFCPort: changing a port. This happens to a request, in this order:
//
// 1. All of it is refused if the port may not be changed, if its settings cannot be read, or if the older and the newer
//    property of a setting disagree (`twoForms`).
// 2. A reset comes first, wherever it stands in the request. Every other value then counts, but of a whole object only
//    those that were edited.
// 3. Values that were only sent back as they were read are taken out where they would do harm (`ordersIfEdited`). One
//    that is sent alone stays.
// 4. The properties' rules run in the order of the request. Each changes the port, or notes its value in FcPortChanges.
// 5. `stepsAfterwards` apply what was noted, unless a rule or an earlier step has ended the Set. `modes` are applied
//    even then.
//
// A new property gets a row in fc_port.def and a rule in the file on its subject. It also belongs into `ordersIfEdited`
// if the value that a Get shows would be refused, act by itself or undo another one, together with the properties that
// decide about it, and into `twoForms` if it replaces an older property.
#include "core/kit/as_read.h"
#include "core/kit/repeated_set.h"
#include "platform/switch/features.h"
#include "platform/switch/switch_records.h"
#include "platform/system/settle.h"
#include "providers/ports/fc_port/classes.h"
#include "providers/ports/fc_port/fc_port.h"
#include "providers/ports/port_keys.h"
#include "tarix/port_state.h"

namespace mox {

namespace {

// Settings with an older and a newer property. If a request has both, they must say the same.
struct Forms {
    int32_t older;
    int32_t newer;
    const char* conflict;
};
constexpr Forms twoForms[] = {
    {SWITCHFCPORT_ISSIMPORT, SWITCHFCPORT_ISSIMPORTV2, "Conflicting SIM port configuration."},
    {SWITCHFCPORT_ISLMODEENABLE, SWITCHFCPORT_ISLMODEENABLEV2, "Conflicting ISL mode configuration."},
    {SWITCHFCPORT_ISNPIVENABLED, SWITCHFCPORT_ISNPIVENABLEDV2,
     "Conflicting the values are passed in input for npiv-enabled and npiv-enabled-v2 "},
    {SWITCHFCPORT_ISEXPORTLOCKED, SWITCHFCPORT_ISEXPORTLOCKEDV2, "Conflicting EX-port configuration."},
    {SWITCHFCPORT_PORTAUTODISABLE, SWITCHFCPORT_PORTAUTODISABLEV2, "Conflicting port auto disable configuration."},
    {SWITCHFCPORT_ISTRUNKABLE, SWITCHFCPORT_ISTRUNKABLEV2, "Conflicting trunk port configuration."},
    {SWITCHFCPORT_ISEPORTDISABLED, SWITCHFCPORT_ISEPORTDISABLEDV2, "Conflicting E-port configuration."},
    {SWITCHFCPORT_DPORTCFG, SWITCHFCPORT_DPORTCFGV2, "Conflicting D-port configuration."},
    {SWITCHFCPORT_ISPERSISTENTLYDISABLED, SWITCHFCPORT_ISPERSISTENTLYDISABLEDV2,
     "Conflicting port persistent disable configuration."},
    {SWITCHFCPORT_ISQOSENABLED, SWITCHFCPORT_ISQOSENABLEDV2, "Conflicting QoS configuration."},
    {SWITCHFCPORT_PORTCFGCOMPRESS, SWITCHFCPORT_PORTCFGCOMPRESSV2, "Conflicting compression configuration."},
    {SWITCHFCPORT_PORTCFGENCRYPT, SWITCHFCPORT_PORTCFGENCRYPTV2, "Conflicting encryption configuration."},
    {SWITCHFCPORT_PORTTDZ, SWITCHFCPORT_PORTTDZV2, "Conflicting Target Driven Zoning configuration."},
    {SWITCHFCPORT_ISNPORTENABLED, SWITCHFCPORT_ISNPORTENABLEDV2,
     "Conflicting the values are passed in input for n-port-enabled and n-port-enabled-v2 "},
    {SWITCHFCPORT_ISMIRRORPORTREST, SWITCHFCPORT_ISMIRRORPORTRESTV2, "Conflicting mirror port configuration."},
    {SWITCHFCPORT_CREDITRECOVERY, SWITCHFCPORT_CREDITRECOVERYV2, "Conflicting credit recovery configuration."},
    {SWITCHFCPORT_CSCTLENABLEDREST, SWITCHFCPORT_CSCTLENABLEDRESTV2, "Conflicting CSCTL mode configuration."},
    {SWITCHFCPORT_ISPORTFEC10G16G, SWITCHFCPORT_ISPORTFEC10G16GV2, "Conflicting FEC configuration."},
    {SWITCHFCPORT_FAULTDELAY, SWITCHFCPORT_FAULTDELAYV2, "Conflicting fault delay configuration."},
    {SWITCHFCPORT_RSCNDISABLED, SWITCHFCPORT_RSCNDISABLEDV2, "Conflicting RSCN suppression configuration."},
};

// The properties of a request by index. NULL for those that the request lacks.
class GivenProperties {
public:
    explicit GivenProperties(const MOX_Instance& instance)
    {
        for (const auto& property : instance.properties)
            byIndex[static_cast<size_t>(property->id->index)] = property.get();
    }
    const MOX_Property* operator[](int32_t index) const { return byIndex[static_cast<size_t>(index)]; }

private:
    std::array<const MOX_Property*, SWITCHFCPORT_INDEX_COUNT> byIndex{};
};

const char* conflictIn(const GivenProperties& given)
{
    for (const auto& [older, newer, conflict] : twoForms) {
        if (given[older] && given[newer] && (integerOf(*given[older]) != 0) != (integerOf(*given[newer]) != 0))
            return conflict;
    }
    return nullptr;
}

// Whether the port can be changed. A forced change is possible in any state if the logical switch owns the port.
bool isChangeable(int32_t port, const MOX_Property* force)
{
    return force && integerOf(*force) != 0 ? findPort(port) != nullptr : isUserPort(port);
}

const auto settingsNotRead = libraryError(MOX_NOT_AUTHORIZED, "portGetCfgBm failed.");

// Returns why the whole request is refused before anything is changed, or nothing. Also reads the port's settings.
std::optional<mox_obj_err_t> refusalOf(const MOX_Instance& instance, int32_t port, PortWords& settings)
{
    const GivenProperties given(instance);
    if (!isChangeable(port, given[SWITCHFCPORT_FORCE]))
        return libraryError(MOX_INVALID_PORT, "invalid port number.");
    if (!mayChangePort(port))
        return libraryError(MOX_NOT_AUTHORIZED, "input parameters failed ad check.");
    settings = portSettings(port);
    if (settings.status != 0)
        return settingsNotRead;
    if (const char* conflict = conflictIn(given))
        return libraryError(MOX_INVALID_PARAMETER, conflict);
    return std::nullopt;
}

using Settings = std::vector<Setting>;

// A whole object has properties that no request can set, or a `RequestedState` that none can order.
bool isWhole(const MOX_Instance& instance)
{
    return showsNoRequest(instance) || std::ranges::any_of(instance.properties, [](const auto& property) {
               return !property->id->isKey && !fcPortRules().canChange(property->id->index);
           });
}

// Beside a reset, every value is an order. But of a whole object, only those that were edited are.
Settings ordersBesideReset(const MOX_Instance& instance)
{
    Settings all;
    for (const auto& property : instance.properties)
        if (!property->id->isKey)
            all.push_back({{ZORVANT_SWITCHFCPORT_properties[property->id->index].id},
                           {&ZORVANT_SWITCHFCPORT_ISPORTCFGDEFAULT_ID},
                           Setting::ThisSetting});
    return all;
}

constexpr Setting::Properties speeds = {&ZORVANT_SWITCHFCPORT_SPEED_ID, &ZORVANT_SWITCHFCPORT_PROTOCOLSPEED_ID};
constexpr Setting::Properties eportModes = {&ZORVANT_SWITCHFCPORT_ISEPORTDISABLED_ID,
                                            &ZORVANT_SWITCHFCPORT_ISEPORTDISABLEDV2_ID,
                                            &ZORVANT_SWITCHFCPORT_EPORTFEATURESTATUS_ID};
constexpr Setting::Properties nportLocks = {&ZORVANT_SWITCHFCPORT_ISNPORTENABLED_ID,
                                            &ZORVANT_SWITCHFCPORT_ISNPORTENABLEDV2_ID};
constexpr Setting::Properties errorCorrection = {&ZORVANT_SWITCHFCPORT_ISPORTFEC10G16G_ID,
                                                 &ZORVANT_SWITCHFCPORT_ISPORTFEC10G16GV2_ID};

// These are orders only if they are edited: as they were read, they would be refused, act by themselves or undo others.
Settings ordersIfEdited(const FcPortSet& set, bool resets)
{
    using enum Setting::Winner;
    if (set.isSingle)
        return {};
    const auto ifIs = [&](int64_t value, const MOX_PropertyDesc& one) {
        return findInteger(set.instance, one) == value ? &one : nullptr;
    };
    // To disable the port for good changes a reason of the system, but not one that a user has given.
    const auto* record = usablePort(set.port);
    const bool hasUsersReason = record && record->disableReason == DISABLED_BY_USERS_WORDS;
    const auto ifChangesReason = [&](const auto& one) { return hasUsersReason ? ifIs(0, one) : &one; };
    // To disable the port for good says nothing more about its state if the request has it as disabled anyway.
    const bool isDisabledAnyway = wantsDisabled(set);
    const auto ifForGood = [&](const auto& one) { return isDisabledAnyway ? nullptr : ifIs(1, one); };
    const auto unlessIgnored = [&](const MOX_PropertyDesc& reason) {
        return set.ignoresReason(findInteger(set.instance, reason)) ? nullptr : &reason;
    };
    // On an Access Gateway, the lock as N-port is an order also as it was read, and is applied last. Not that of a
    // whole object: if another port type was edited there, that ends the lock.
    const bool locksAsRead = inAccessGatewayMode() && !isWhole(set.instance);
    const Setting nportLock =
        locksAsRead ? Setting(nportLocks, {}, ThisSetting, true)
                    : Setting(nportLocks,
                              {&ZORVANT_SWITCHFCPORT_EPORTDISABLE_ID, &ZORVANT_SWITCHFCPORT_ISEPORTDISABLED_ID,
                               &ZORVANT_SWITCHFCPORT_ISEPORTDISABLEDV2_ID, &ZORVANT_SWITCHFCPORT_EPORTFEATURESTATUS_ID,
                               &ZORVANT_SWITCHFCPORT_ISGPORTLOCKED_ID},
                              ThisSetting);
    const auto* fence = unlessIgnored(ZORVANT_SWITCHFCPORT_PORTPELKDISABLEREASON_ID);
    const auto* fenceForGood = unlessIgnored(ZORVANT_SWITCHFCPORT_PORTPELKPERSISTENTDISABLEREASON_ID);
    Settings all = {
        {{&ZORVANT_SWITCHFCPORT_REQUESTEDSTATE_ID, &ZORVANT_SWITCHFCPORT_ENABLEDSTATEREST_ID},
         {ifForGood(ZORVANT_SWITCHFCPORT_ISPERSISTENTLYDISABLED_ID),
          ifForGood(ZORVANT_SWITCHFCPORT_ISPERSISTENTLYDISABLEDV2_ID), fence, fenceForGood,
          &ZORVANT_SWITCHFCPORT_PORTDECOM_ID}},
        // After a reset they read 0, though the port is still down.
        {{&ZORVANT_SWITCHFCPORT_ISPERSISTENTLYDISABLED_ID, &ZORVANT_SWITCHFCPORT_ISPERSISTENTLYDISABLEDV2_ID},
         {fenceForGood, &ZORVANT_SWITCHFCPORT_PORTDECOM_ID},
         LaterInRequest,
         resets},
        // The reason disables the port also as it was read, unless the request says whether it is enabled.
        {{fence, fenceForGood},
         {&ZORVANT_SWITCHFCPORT_REQUESTEDSTATE_ID, &ZORVANT_SWITCHFCPORT_ENABLEDSTATEREST_ID,
          &ZORVANT_SWITCHFCPORT_ISPERSISTENTLYDISABLED_ID, &ZORVANT_SWITCHFCPORT_ISPERSISTENTLYDISABLEDV2_ID,
          set.hasState ? &ZORVANT_SWITCHFCPORT_PORTDISABLEREASON_ID : nullptr},
         LaterInRequest,
         !set.hasState},
        {{&ZORVANT_SWITCHFCPORT_PORTDISABLEREASON_ID},
         {ifIs(2, ZORVANT_SWITCHFCPORT_REQUESTEDSTATE_ID), ifIs(1, ZORVANT_SWITCHFCPORT_ENABLEDSTATEREST_ID),
          ifChangesReason(ZORVANT_SWITCHFCPORT_ISPERSISTENTLYDISABLED_ID),
          ifChangesReason(ZORVANT_SWITCHFCPORT_ISPERSISTENTLYDISABLEDV2_ID), fence, fenceForGood}},
        &ZORVANT_SWITCHFCPORT_PORTDECOM_ID,
        // The speed as it was read ends the negotiation, unless that was ordered.
        {speeds,
         {ifIs(1, ZORVANT_SWITCHFCPORT_AUTOSENSE_ID), ifIs(1, ZORVANT_SWITCHFCPORT_AUTOSENSEV2_ID)},
         ThisSetting,
         true},
        {{&ZORVANT_SWITCHFCPORT_AUTOSENSE_ID, &ZORVANT_SWITCHFCPORT_AUTOSENSEV2_ID}, speeds, WhatDecides},
        &ZORVANT_SWITCHFCPORT_MAXAUTONEGSPEED_ID,
        {isQsfpPort(set.port) ? &ZORVANT_SWITCHFCPORT_DPORTCFG_ID : nullptr,
         isQsfpPort(set.port) ? &ZORVANT_SWITCHFCPORT_DPORTCFGV2_ID : nullptr},
        {&ZORVANT_SWITCHFCPORT_OCTETSPEEDCOMBO_ID, &ZORVANT_SWITCHFCPORT_OCTETSPEEDCOMBOREST_ID,
         &ZORVANT_SWITCHFCPORT_OCTETSPEEDCOMBORESTSTR_ID},
        {&ZORVANT_SWITCHFCPORT_LOSTOVMODE_ID, &ZORVANT_SWITCHFCPORT_LOSTOVMODESTR_ID},
        {{&ZORVANT_SWITCHFCPORT_EPORTDISABLE_ID}, eportModes, WhatDecides},
        {eportModes, {&ZORVANT_SWITCHFCPORT_EPORTDISABLE_ID}, ThisSetting},
        nportLock,
        {{&ZORVANT_SWITCHFCPORT_EPORTDISABLE_ID}, nportLocks, WhatDecides},
        {eportModes, nportLocks, WhatDecides},
        {{&ZORVANT_SWITCHFCPORT_ISGPORTLOCKED_ID}, nportLocks, WhatDecides},
        {&ZORVANT_SWITCHFCPORT_ISEXPORTLOCKED_ID, &ZORVANT_SWITCHFCPORT_ISEXPORTLOCKEDV2_ID},
        {&ZORVANT_SWITCHFCPORT_FCROUTERPORTCOST_ID, &ZORVANT_SWITCHFCPORT_FCRROUTERPORTCOST_ID},
        {&ZORVANT_SWITCHFCPORT_EXPORTFABRICID_ID, &ZORVANT_SWITCHFCPORT_EXPORTEDGEFABRICID_ID},
        {&ZORVANT_SWITCHFCPORT_EXPORTDOMAINID_ID, &ZORVANT_SWITCHFCPORT_EXPORTEDGEDOMAINID_ID},
        &ZORVANT_SWITCHFCPORT_EXPORTRATOV_ID,
        &ZORVANT_SWITCHFCPORT_EXPORTEDTOV_ID,
        &ZORVANT_SWITCHFCPORT_EXPORTPIDFORMAT_ID,
        &ZORVANT_SWITCHFCPORT_EXPORTINTEROPMODE_ID,
        &ZORVANT_SWITCHFCPORT_EXPORTNEGOTIATEFABRICPARAM_ID,
        {&ZORVANT_SWITCHFCPORT_ISNPIVENABLED_ID, &ZORVANT_SWITCHFCPORT_ISNPIVENABLEDV2_ID},
        {&ZORVANT_SWITCHFCPORT_NPIVLOGINLIMIT_ID, &ZORVANT_SWITCHFCPORT_NPIVLOGINLIMITREST_ID},
        {&ZORVANT_SWITCHFCPORT_RATELIMIT_ID, &ZORVANT_SWITCHFCPORT_RATELIMITREST_ID},
        {&ZORVANT_SWITCHFCPORT_CSCTLENABLED_ID, &ZORVANT_SWITCHFCPORT_CSCTLENABLEDREST_ID,
         &ZORVANT_SWITCHFCPORT_CSCTLENABLEDRESTV2_ID},
        {&ZORVANT_SWITCHFCPORT_PORTCFGCOMPRESS_ID, &ZORVANT_SWITCHFCPORT_PORTCFGCOMPRESSV2_ID},
        {&ZORVANT_SWITCHFCPORT_ISMIRRORPORT_ID, &ZORVANT_SWITCHFCPORT_ISMIRRORPORTREST_ID,
         &ZORVANT_SWITCHFCPORT_ISMIRRORPORTRESTV2_ID},
        {&ZORVANT_SWITCHFCPORT_TRUNK_ENABLED_ID, &ZORVANT_SWITCHFCPORT_ISTRUNKABLE_ID,
         &ZORVANT_SWITCHFCPORT_ISTRUNKABLEV2_ID},
        {{&ZORVANT_SWITCHFCPORT_ISPORTFECENABLED_ID}, errorCorrection, ThisSetting},
        {errorCorrection, {&ZORVANT_SWITCHFCPORT_ISPORTFECENABLED_ID}, WhatDecides},
        &ZORVANT_SWITCHFCPORT_ISPORTTTSENABLED_ID,
        {{&ZORVANT_SWITCHFCPORT_FPORTBUFFERS_ID},
         {&ZORVANT_SWITCHFCPORT_BBCREDITSENABLED_ID, &ZORVANT_SWITCHFCPORT_RESVBBCREDITS_ID},
         ThisSetting},
        // This is an order also as it was read, but that of a whole object does not undo edited credits.
        {{&ZORVANT_SWITCHFCPORT_EPORTCREDITSTATE_ID},
         {isWhole(set.instance) ? &ZORVANT_SWITCHFCPORT_EPORTCREDITS_ID : nullptr},
         ThisSetting,
         true},
        &ZORVANT_SWITCHFCPORT_PORTBEACON_ID,
        {&ZORVANT_SWITCHFCPORT_PORTPEERBEACON_ID, &ZORVANT_SWITCHFCPORT_PORTPEERBEACONREST_ID},
        {{&ZORVANT_SWITCHFCPORT_PORTTYPE_ID},
         {&ZORVANT_SWITCHFCPORT_DPORTCFG_ID, &ZORVANT_SWITCHFCPORT_DPORTCFGV2_ID, &ZORVANT_SWITCHFCPORT_ISSIMPORT_ID,
          &ZORVANT_SWITCHFCPORT_ISSIMPORTV2_ID}},
    };
    // The type of a port changes with its link, and so with all of them.
    for (const auto& setting : Settings(all))
        for (const auto* form : setting.forms)
            if (form && !setting.isOrderAsRead)
                all.push_back({{&ZORVANT_SWITCHFCPORT_PORTTYPE_ID}, {form}});
    return all;
}

using Step = void (*)(FcPortSet&);

// These are noted only to find out whether the request's properties for them disagree.
constexpr Step modes[] = {applyCombination, applySignalTimeout};

constexpr Step stepsAfterwards[] = {
    applyErrorCorrection, applyDport,    applySpeed,    applyBufferCredits, applyEportCredits,
    applyFportBuffers,    applyFillWord, applyExPort,   applyEport,         applyLport,
    applyGport,           applyNport,    applyDistance,
};

} // namespace

bool isSingleOrder(const MOX_Instance& instance)
{
    return std::ranges::count_if(instance.properties, [](const auto& property) {
               return !property->id->isKey && property->id->index != SWITCHFCPORT_FORCE;
           }) == 1;
}

bool FcPortSet::hasValidSwitch()
{
    const bool isValid = descriptor().type == mox_ptype_boolean_v2 || number() == 0 || number() == 1;
    if (!isValid)
        decline("Invalid range as input");
    return isValid;
}

void FcPortSet::reportFailure(int code)
{
    if (code != 0)
        report(portFailure(code, portCodeText(port, code)));
}

void FcPortSet::reportOn(const MOX_Property* of, const mox_obj_err_t& error)
{
    if (of)
        addPropertyError(session, instance, *of->id, error);
    else
        addObjectError(session, instance, error);
}

void FcPortSet::reportCode(const MOX_Property* of, int code, std::string_view text)
{
    if (code != 0)
        reportOn(of, portError(code, text));
}

PortConfigText* FcPortSet::message()
{
    lastMessage = {};
    turnOfMessage = property;
    return &lastMessage;
}

std::string FcPortSet::words(int code, const char* withoutWords)
{
    auto told = std::exchange(lastMessage, {});
    if (turnOfMessage != property || !*told.text) {
        told = {};
        portCfgGetReturnStr(port, 0, code, &told, 0);
    }
    const auto words = textOfField(told.text);
    return std::string(words.empty() ? withoutWords : words);
}

void FcPortSet::reportAnswer(const MOX_Property* of, int code, const char* withoutWords)
{
    if (code != 0)
        reportCode(of, code, words(code, withoutWords));
}

void FcPortSet::reportRefusal(const MOX_Property* of, int code)
{
    reportOn(of, portFailure(code, words(code, "")));
}

void FcPortSet::choose(FcPortChanges::Choice& choice, int32_t code, const char* conflict)
{
    if (choice.property && choice.code != code) {
        addObjectError(session, instance, libraryError(MOX_INVALID_PARAMETER, conflict));
        choice = {};
        return stop();
    }
    choice = {code, property};
}

bool FcPortSet::bounce(const MOX_Property* of, std::chrono::milliseconds pause)
{
    int code = fportDisabled(handle, port);
    if (code > 0)
        return true;
    if (code == 0)
        code = fportDoDisable(handle, port, 2, 0);
    if (code != 0) {
        reportOn(of, portFailure(code, "Port Disable Failed"));
        return false;
    }
    letSettle(pause);
    if ((code = fportDoEnable(handle, port, 0)) != 0)
        reportOn(of, portFailure(code, "Port Enable Failed"));
    return true;
}

} // namespace mox

using namespace mox;

MOX_Result mox::mox_SetSwitchFCPortInstance(MOX_Session* session, MOX_Instance* instance, const uint8_t*)
{
    const auto port = findFcPort(session, *instance);
    if (!port)
        return success();
    PortWords settings;
    if (const auto refusal = refusalOf(*instance, *port, settings)) {
        addObjectError(session, *instance, *refusal);
        return success();
    }
    FcPortSet set(session, *instance, *port, settings);
    const bool resets = findInteger(*instance, ZORVANT_SWITCHFCPORT_ISPORTCFGDEFAULT_ID).value_or(0) != 0;
    const WithoutValuesAsRead editedBefore(set,
                                           resets && isWhole(*instance) ? ordersBesideReset(*instance) : Settings());
    if (resets) {
        set.property = find(*instance, ZORVANT_SWITCHFCPORT_ISPORTCFGDEFAULT_ID);
        resetPort(set);
        set.settings = portSettings(*port);
        if (set.settings.status != 0)
            refuseObject(set, settingsNotRead);
    }
    // These read otherwise once something else has enabled or disabled the port. If they were as read the first time,
    // they are no orders when the request is repeated, either.
    std::vector<const MOX_PropertyDesc*> followState = {&ZORVANT_SWITCHFCPORT_PORTTYPE_ID,
                                                        &ZORVANT_SWITCHFCPORT_PORTPELKDISABLEREASON_ID,
                                                        &ZORVANT_SWITCHFCPORT_PORTPELKPERSISTENTDISABLEREASON_ID};
    std::erase_if(followState, [&](const auto* one) { return !find(*instance, *one); });
    const WithoutValuesAsRead edited(set, ordersIfEdited(set, resets), resets);
    for (const auto* one : followState)
        if (!find(*instance, *one))
            noteWhetherGivesWay(*instance, *one, true);
    setProperties(set, fcPortRules());
    for (const auto step : modes) {
        set.message();
        step(set);
    }
    for (const auto step : stepsAfterwards) {
        set.message();
        if (!set.stopped)
            step(set);
    }
    return set.result;
}
