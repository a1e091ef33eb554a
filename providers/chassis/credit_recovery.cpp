// Zorvant_creditRecovery: recovery of the links between blades. A Set applies and stores each property before it looks
// at the next.
#include "core/kit/as_read.h"
#include "platform/text/words.h"
#include "providers/chassis/chassis_only.h"
#include "providers/chassis/classes.h"
#include "tarix/chassis_services.h"
#include "tarix/config.h"

using namespace mox;

namespace {

constexpr int32_t notGiven = -1;

struct Recovery {
    int32_t state = notGiven;
    int32_t threshold = notGiven;
    int32_t faultOption = notGiven;

    int read() { return fChassisGetBEPortCrdLossState(&state, &threshold, &faultOption); }
};

struct Stored {
    const char* key;
    int32_t Recovery::*value;
};
constexpr Stored storedState{"system.intPortCrdRecov", &Recovery::state};
constexpr Stored storedThreshold{"bottleneck.BECreditLossLRThresh", &Recovery::threshold};
constexpr Stored storedFaultOption{"bottleneck.BECreditLossFaultingBlade", &Recovery::faultOption};

constexpr int32_t bothRecoveries = CREDIT_LOSS_RECOVERY | CREDIT_SYNC_RECOVERY;
constexpr Word<> modes[] = {
    {"off", 0},
    {"link-reset-only", bothRecoveries | CREDIT_MODE_RESET_ONLY | CREDIT_RESET_AT_ONCE},
    {"link-reset-threshold", bothRecoveries | CREDIT_MODE_THRESHOLD | CREDIT_RESET_AT_THRESHOLD},
};
constexpr Word<> faultOptions[] = {
    {"edge-blade", FAULT_EDGE_BLADE},
    {"core-blade", FAULT_CORE_BLADE},
    {"edge-core-blade", FAULT_BOTH_BLADES},
};

struct RecoveryGet : PropertyGet, Recovery {
    using PropertyGet::PropertyGet;
};

// Holds the current settings, which each property of the Set reads and changes in turn.
struct RecoverySet : PropertySet, Recovery {
    using PropertySet::PropertySet;

    const bool namesFaultOption = find(instance, ZORVANT_CREDITRECOVERY_FAULTOPTION_ID);
    bool turnedOff = false;     // by the mode of this request, which leaves its two flags nothing to turn on
    bool leavesSyncOff = false; // the request has loss-of-sync recovery off, which a new mode would turn on

    // Returns whether the status is 0. Otherwise reports an error and ends the Set.
    bool goesOn(int status, const char* text)
    {
        if (status != 0) {
            report(applicationError(status, text));
            stop();
        }
        return status == 0;
    }
};

void apply(RecoverySet& set, std::initializer_list<Stored> changed)
{
    if (!set.goesOn(fChassisSetBEPortCrdLossHandling(set.state, set.threshold, set.faultOption),
                    "Set Credit Loss state failed"))
        return;
    int status = isConfigChassisInitialized() ? 0 : configChassisInit();
    for (const auto& [key, value] : changed)
        if (set.*value != notGiven && status >= 0)
            status = configChassisSet(key, CONFIG_INT32, &(set.*value));
    if (status >= 0)
        status = configChassisUpdate();
    set.goesOn(std::min(status, 0), "Failed to save Credit Loss state");
}

void getMode(RecoveryGet& get)
{
    if (!(get.state & CREDIT_LOSS_RECOVERY))
        get.value("off");
    else if (get.state & CREDIT_MODE_RESET_ONLY)
        get.value("link-reset-only");
    else
        get.value(get.state & CREDIT_MODE_THRESHOLD ? "link-reset-threshold" : "");
}

void setMode(RecoverySet& set)
{
    const auto state = valueOfWord(modes, set.text(), Match::LeadingAnyCase);
    if (!state)
        set.refuse(MOX_INVALID_PARAMETER, "Invalid mode type");
    set.state = *state;
    set.turnedOff = set.state == 0;
    if (set.turnedOff && !set.namesFaultOption)
        set.faultOption = FAULT_CORE_BLADE;
    if (set.leavesSyncOff)
        set.state &= ~CREDIT_SYNC_RECOVERY;
    apply(set, {storedState, storedFaultOption});
}

void setThreshold(RecoverySet& set)
{
    if (set.integer() < 2 || set.integer() > 10)
        set.refuse(MOX_INVALID_PARAMETER, "Allowed values for link reset threshold are 2 to 10");
    set.threshold = static_cast<int32_t>(set.integer());
    apply(set, {storedThreshold});
}

void setFaultOption(RecoverySet& set)
{
    const auto option = valueOfWord(faultOptions, set.text(), Match::LeadingAnyCase);
    if (!option)
        set.refuse(MOX_INVALID_PARAMETER, "Invalid fault type");
    set.faultOption = *option;
    apply(set, {storedFaultOption});
}

void setCreditLoss(RecoverySet& set)
{
    if (set.turnedOff || !set.goesOn(set.read(), "Get Credit Loss state failed"))
        return;
    if (set.integer() == 0)
        set.state &= ~(CREDIT_LOSS_RECOVERY | CREDIT_RESET_AT_ONCE | CREDIT_RESET_AT_THRESHOLD);
    else if (set.state & CREDIT_MODE_RESET_ONLY)
        set.state |= CREDIT_LOSS_RECOVERY | CREDIT_RESET_AT_ONCE;
    else if (set.state & CREDIT_MODE_THRESHOLD)
        set.state |= CREDIT_LOSS_RECOVERY | CREDIT_RESET_AT_THRESHOLD;
    else
        set.refuse(MOX_INVALID_PARAMETER,
                   "Configure either link-reset-only or link-reset-threshold before enabling credit loss Link Reset");
    apply(set, {storedState});
}

void setLossOfSync(RecoverySet& set)
{
    if (set.turnedOff || !set.goesOn(set.read(), "Get Credit Loss state failed"))
        return;
    if (set.integer() == 0)
        set.state &= ~CREDIT_SYNC_RECOVERY;
    else if (set.state & (CREDIT_MODE_RESET_ONLY | CREDIT_MODE_THRESHOLD))
        set.state |= CREDIT_SYNC_RECOVERY;
    else
        set.refuse(
            MOX_INVALID_PARAMETER,
            "Configure either link-reset-only or link-reset-threshold before enabling loss of sync's Link Reset");
    apply(set, {storedState});
}

template <CreditRecoveryState bit>
void getFlag(RecoveryGet& get)
{
    get.value((get.state & bit) != 0);
}

constexpr PropertyRule<RecoveryGet, RecoverySet> rules[] = {
    {CREDITRECOVERY_MODE, getMode, setMode},
    {CREDITRECOVERY_LINKRESETTHRESHOLD, [](RecoveryGet& get) { get.value(get.threshold); }, setThreshold},
    {CREDITRECOVERY_FAULTOPTION, [](RecoveryGet& get) { get.value(wordOfValue(faultOptions, get.faultOption, "")); },
     setFaultOption},
    {CREDITRECOVERY_BACKENDCREDITLOSSENABLED, getFlag<CREDIT_LOSS_RECOVERY>, setCreditLoss},
    {CREDITRECOVERY_BACKENDLOSSOFSYNCENABLED, getFlag<CREDIT_SYNC_RECOVERY>, setLossOfSync},
};

MOX_Result fill(MOX_Session* session, MOX_Instance& instance)
{
    RecoveryGet get(session, instance);
    if (const int status = get.read())
        return failure(MOX_NOT_FOUND, "Failed to get internal Credit recov state", status);
    return getProperties(get, rules);
}

// Refuses the request on a switch without slots. Clients expect the error of a Get, even for a Set.
void requireSlots(MOX_Session* session, MOX_Instance& instance)
{
    if (!isSlotBased())
        ObjectRequest(session, instance, MOX_OP_GET).refuse(notOnThisPlatform());
}

} // namespace

MOX_Result mox::mox_GetCreditrecoveryInstance(MOX_Session* session, const uint8_t*, MOX_Instance* instance)
{
    requireSlots(session, *instance);
    return fill(session, *instance);
}

MOX_Result mox::mox_SetCreditrecoveryInstance(MOX_Session* session, MOX_Instance* instance, const uint8_t*)
{
    requireSlots(session, *instance);
    RecoverySet set(session, *instance);
    const auto& lossFlag = ZORVANT_CREDITRECOVERY_BACKENDCREDITLOSSENABLED_ID;
    const auto& syncFlag = ZORVANT_CREDITRECOVERY_BACKENDLOSSOFSYNCENABLED_ID;
    const auto& mode = ZORVANT_CREDITRECOVERY_MODE_ID;
    const bool isLossOff = findInteger(*instance, lossFlag) == 0, isSyncOff = findInteger(*instance, syncFlag) == 0;
    const bool turnsOn = !matchesWord(findText(*instance, mode).value_or("off"), "off", Match::LeadingAnyCase);
    // While recovery is off, both flags read false, and sent back they say nothing about a new mode.
    const bool isSyncDecided = turnsOn ? isLossOff && isSyncOff : !isSyncOff;
    const bool contradict = isLossOff == turnsOn;
    // An order for the mode is no repetition of the flag, since it also sets the other one.
    const WithoutValuesAsRead edited(set, {{{&mode}, {contradict ? &lossFlag : nullptr}, Setting::ThisSetting},
                                           {{&lossFlag}, {contradict ? &mode : nullptr}},
                                           {{&syncFlag}, {isSyncDecided ? &mode : nullptr}, Setting::WhatDecides},
                                           &ZORVANT_CREDITRECOVERY_LINKRESETTHRESHOLD_ID,
                                           &ZORVANT_CREDITRECOVERY_FAULTOPTION_ID});
    set.leavesSyncOff = isSyncOff && (!isLossOff || find(*instance, lossFlag));
    return setProperties(set, rules);
}

MOX_Result mox::mox_EnumerateCreditrecoveryKeys(MOX_Session* session, const MOX_ClassId*, const uint8_t* targetWwn,
                                                MOX_InstanceList* out)
{
    return enumerateChassisContainer(session, ZORVANT_CREDITRECOVERY_ID, targetWwn, out, fill);
}
