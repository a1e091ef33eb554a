// Zorvant_Switch: the routing policy (APT), dynamic load sharing (DLS) and in-order delivery (IOD).
#include "core/kit/list_values.h"
#include "platform/allocated.h"
#include "platform/application_error.h"
#include "platform/log.h"
#include "platform/switch/switch_records.h"
#include "platform/text/comma_lists.h"
#include "platform/text/numbers.h"
#include "platform/text/values.h"
#include "platform/text/words.h"
#include "providers/common/flag_answer.h"
#include "providers/switch/classes.h"
#include "providers/switch/switch.h"
#include "tarix/routing.h"

namespace mox {

namespace {

constexpr int32_t combinationRefused = 0x30000;
constexpr int32_t switchNotDisabled = 0x50000;

// For properties that an Access Gateway does not have, and that only REST sessions can set.
template <void (*read)(SwitchGet&)>
void unlessAccessGateway(SwitchGet& get)
{
    inAccessGatewayMode() ? get.unsupported() : read(get);
}

template <void (*write)(SwitchSet&)>
void ifRest(SwitchSet& set)
{
    if (set.isRest())
        write(set);
}

// ---- The routing policy

constexpr Word<> policies[] = {
    {"port-based", APT_PORT_BASED}, {"device-based", APT_DEVICE_BASED}, {"exchange-based", APT_EXCHANGE_BASED}};

int readCapabilities(RouteCapabilities& capabilities)
{
    capabilities = {};
    capabilities.version = 1;
    return frteGetCapabilities(switchHandle(), &capabilities);
}

// Reads the current policy. Returns a negative code on failure.
int mox_getExternalRoutingPolicy(int32_t& policy)
{
    RouteCapabilities capabilities;
    const int status = readCapabilities(capabilities);
    const bool known = status >= 0 && capabilities.current < std::size(capabilities.policies);
    policy = known ? static_cast<int32_t>(capabilities.policies[capabilities.current].id) : 0;
    return status;
}

// Sets the routing policy. Returns an error record, which is empty on success.
mox_obj_err_t mox_setExternalRoutingPolicy(int32_t policy)
{
    if (!switchIsDisabled()) {
        MOX_LOG(Failure, "Switch must be disabled in order to modify this paramter");
        return libraryError(switchNotDisabled, "Switch needs to be disabled");
    }
    RouteCapabilities capabilities;
    if (const int status = readCapabilities(capabilities); status < 0) {
        MOX_LOG(Failure, "Cannot retrived the routing capabilities;");
        return libraryError(status, "Internal/other error");
    }
    const auto listed = filledPart(capabilities.policies, capabilities.count);
    const auto wanted = std::ranges::find_if(
        listed, [&](const auto& entry) { return entry.supported && entry.id == static_cast<uint32_t>(policy); });
    if (wanted == listed.end())
        return libraryError(MOX_NOT_ON_PLATFORM, "The policy is not supported on this platform.");
    if (wanted - listed.begin() == capabilities.current) {
        MOX_LOG(Debug, "No change in routing policy, ext_policy = %d", policy);
        return {};
    }
    char message[100] = "";
    const int status = rteSetAptPolicy(&capabilities, policy, 6, capabilities.option == 1, message, 2);
    if (status == 0 || status == 1)
        return {};
    MOX_LOG(Failure, "error is:%.100s", message);
    return libraryError(-std::abs(status), "Internal/other error");
}

void getPolicy(SwitchGet& get)
{
    int32_t policy = 0;
    if (mox_getExternalRoutingPolicy(policy) < 0)
        return showUnread(get, libraryError(-1, "advanced-performance-tuning policy retrieval failure"));
    if (const char* word = wordOfValue(policies, policy))
        return get.value(word);
    showUnread(get, libraryError(-1, "advanced-performance-tuning policy invalid current policy"));
}

void requestPolicy(SwitchSet& set)
{
    auto& routing = set.routing;
    if (const int status = mox_getExternalRoutingPolicy(routing.currentPolicy); status < 0)
        return set.report(libraryError(status, "Internal/other error"));
    if (routing.currentPolicy == 0)
        return set.report(libraryError(-1, "Internal error: current policy invalid"));
    routing.policy = valueOfWord(policies, set.text(), Match::Leading);
    routing.invalid |= !routing.policy;
    if (!routing.policy)
        set.reportInvalid("Invalid policy provided");
}

// ---- Load sharing. The functions return an error record, which is empty on success

enum DlsMode : int32_t { NO_DLS, PLAIN_DLS, LOSSLESS_DLS, TWO_HOP_LOSSLESS_DLS };
constexpr Word<> dlsModes[] = {{"disabled", NO_DLS},
                               {"dls", PLAIN_DLS},
                               {"lossless-dls", LOSSLESS_DLS},
                               {"two-hop-lossless-dls", TWO_HOP_LOSSLESS_DLS}};

struct DlsState {
    int dls = dlsIsSet();
    int lossless = losslessIsSet();
    int twoHop = fspfGetTwohopLossless();

    bool isKnown() const { return dls >= 0 && lossless >= 0 && twoHop >= 0; }
};

mox_obj_err_t unlessOneOf(int status, std::initializer_list<int> done)
{
    if (std::ranges::count(done, status))
        return {};
    char text[1022] = "";
    dls_err2str(status, text, sizeof text);
    return platformError(status ? status : -1, *text ? textOfField(text) : "Unknown error", MOX_ERROR, MOX_AREA_NONE);
}

mox_obj_err_t turnDlsOn(int argument)
{
    return unlessOneOf(dlsSet(DLS_ON, argument), {DLS_IS_ON, DLS_WAS_ON});
}

mox_obj_err_t turnDlsOff()
{
    const int status = dlsReset();
    if (status == DLS_NEEDED_BY_POLICY)
        return libraryError(-1, "DLS cannot be disabled with the current APT Policy");
    return unlessOneOf(status, {DLS_IS_OFF, DLS_WAS_OFF});
}

mox_obj_err_t turnLosslessOn(int argument)
{
    return unlessOneOf(dlsSet(DLS_LOSSLESS_ON, argument), {DLS_IS_LOSSLESS, DLS_WAS_LOSSLESS});
}

mox_obj_err_t turnLosslessOff()
{
    return unlessOneOf(dlsSet(DLS_LOSSLESS_OFF, -1), {DLS_IS_ON});
}

mox_obj_err_t reachPlainDls(const DlsState& now)
{
    if (const auto error = now.lossless ? turnLosslessOff() : mox_obj_err_t{}; holdsError(error) || now.dls)
        return error;
    return turnDlsOn(0);
}

mox_obj_err_t reachLosslessDls(const DlsState& now)
{
    const auto error = now.lossless ? mox_obj_err_t{} : turnLosslessOn(0);
    if (error.platform.rc == DLS_LOSSLESS_UNSUPPORTED)
        return libraryError(MOX_NOT_ON_PLATFORM, "LosslessDLS is not supported on this platform.");
    if (error.platform.rc == DLS_XISL_IN_USE)
        return libraryError(MOX_NOT_SUPPORTED, "LosslessDLS is not supported while XISL use is enabled.");
    return error;
}

mox_obj_err_t reachTwoHopLosslessDls(const DlsState& now)
{
    if (const auto error = now.dls && now.lossless ? mox_obj_err_t{} : turnLosslessOn(0);
        holdsError(error) || now.twoHop)
        return error;
    return unlessOneOf(dlsSet(DLS_TWO_HOP_ON, 0), {DLS_TWO_HOP_IS_ON});
}

mox_obj_err_t reachDlsMode(int32_t mode, const DlsState& now, int32_t policy)
{
    if (mode == TWO_HOP_LOSSLESS_DLS)
        return reachTwoHopLosslessDls(now);
    if (mode == NO_DLS && policy != APT_PORT_BASED)
        return libraryError(-1, "DLS cannot be disabled with the current APT mode.");
    if (now.twoHop)
        if (const auto error = unlessOneOf(dlsSet(DLS_TWO_HOP_OFF, 0), {DLS_TWO_HOP_IS_OFF}); holdsError(error))
            return error;
    if (mode == NO_DLS)
        return now.dls || now.lossless ? turnDlsOff() : mox_obj_err_t{};
    return mode == PLAIN_DLS ? reachPlainDls(now) : reachLosslessDls(now);
}

void mox_setDLSCombo(SwitchSet& set, int32_t mode, int32_t policy)
{
    const DlsState now;
    MOX_LOG(Debug, "DLS combo: %d, (current) APT: %d, dls: %d, ll: %d, thll: %d", mode, policy, now.dls, now.lossless,
            now.twoHop);
    if (!now.isKnown())
        return addObjectError(set.session, set.instance, libraryError(MOX_NOT_FOUND, "Internal error getting data."));
    // A request for the mode alone names no policy, so the current one is read. "device-based" needs no answer: it
    // rules out NO_DLS, and the other modes do not depend on the policy.
    if (const int status = policy == APT_DEVICE_BASED ? 0 : mox_getExternalRoutingPolicy(policy); status < 0) {
        MOX_LOG(Failure, "Failed to get current APT mode: %d", status);
        return addObjectError(set.session, set.instance,
                              libraryError(MOX_NOT_FOUND, "Error getting current APT policy."));
    }
    if (const auto error = reachDlsMode(mode, now, policy); holdsError(error))
        addPropertyError(set.session, set.instance, ZORVANT_SWITCH_DLSV2_ID, error);
}

void getDlsMode(SwitchGet& get)
{
    const DlsState now;
    if (!now.isKnown())
        return showUnread(get, libraryError(MOX_NOT_FOUND, "Unexpected DLS state value encountered"));
    const DlsMode lossless = now.twoHop ? TWO_HOP_LOSSLESS_DLS : LOSSLESS_DLS;
    get.value(wordOfValue(dlsModes, !now.dls ? NO_DLS : now.lossless ? lossless : PLAIN_DLS));
}

void requestDlsMode(SwitchSet& set)
{
    auto& routing = set.routing;
    routing.dlsMode = valueOfWord(dlsModes, set.text(), Match::Leading);
    routing.invalid |= !routing.dlsMode;
    if (!routing.dlsMode)
        set.reportInvalid("Invalid value");
}

// ---- Load sharing as two booleans, an older form. They take effect at once

bool isBoolean(const SwitchSet& set)
{
    return set.integer() == 0 || set.integer() == 1;
}

void setDls(SwitchSet& set)
{
    if (!isBoolean(set))
        return set.reportInvalid("DLS set failed, Invalid value.");
    if (const auto error = set.integer() ? turnDlsOn(-1) : turnDlsOff(); holdsError(error))
        set.report(error);
}

mox_obj_err_t changeLossless(const SwitchSet& set)
{
    const auto failed = libraryError(MOX_INVALID_PARAMETER, "Lossless set failed.");
    const int dls = dlsIsSet();
    if (dls != 0 && dls != 1)
        return failed;
    if (dls == 0 || !fswitchSupportLosslessDls(switchHandle())) { // lossless DLS is not possible
        const auto error = dls ? turnDlsOn(-1) : turnDlsOff();
        return holdsError(error) || set.integer() == 0 ? error : failed;
    }
    if (!isBoolean(set))
        return libraryError(MOX_INVALID_PARAMETER, "Lossless set failed, Invalid value.");
    return set.integer() ? turnLosslessOn(100) : turnLosslessOff();
}

void setLossless(SwitchSet& set)
{
    if (const auto error = changeLossless(set); holdsError(error))
        set.report(error);
}

// ---- In-order delivery

void getInOrderDelivery(SwitchGet& get)
{
    const int enabled = iodIsSet();
    MOX_LOG(Debug, "iodFlag: %d", enabled);
    if (enabled < 0)
        return showUnread(get, libraryError(-1, "in-order-delivery state retrieval failure"));
    get.value(enabled != 0);
}

void setInOrderDelivery(SwitchSet& set)
{
    constexpr int unsupported = -22;
    if (!isBoolean(set))
        return set.reportInvalid("IOD set failed, Invalid value.");
    const int status = set.integer() ? iodSet() : iodReset();
    if (status == unsupported && set.integer())
        set.report(libraryError(MOX_NOT_CHANGED, "Not supported currently"));
    else if (status != 0 && status != 1)
        set.report(libraryError(status, "Unknown error"));
}

void mox_get_iodDelaylist(SwitchGet& get)
{
    IodDelays delays{};
    if (const int status = iodDelayShow(fgetMyDomain(switchHandle()), &delays))
        return get.report(applicationError(status, "iodDelayShow failed"));
    std::vector<std::string> texts;
    for (const auto& [domain, delay] : filledPart(delays.entries, delays.count))
        texts.push_back(format("%d,%d", domain, delay));
    get.texts(texts);
}

// Only the first element counts: "domain,delay". A delay of 0 removes the domain from the list.
void setDelay(SwitchSet& set)
{
    const auto elements = listedTexts(*set.property);
    if (elements.empty())
        return;
    const auto numbers = splitList(elements[0], ",", EmptyItems::Keep);
    const auto domain = numbers.size() == 2 ? parseNumber(trimbuffer(numbers[0])) : std::nullopt;
    const auto delay = domain ? parseNumber(trimbuffer(numbers[1])) : std::nullopt;
    if (!delay)
        return set.reportInvalid("invalid parameter");
    if (const int status = iodDelaySetReset(*domain, *delay, *delay == 0)) {
        char text[256] = "";
        iodDelayErrorToString(status, text);
        set.reportOperation(libraryError(status, textOfField(text)));
    }
}

constexpr SwitchRule rules[] = {
    {SWITCH_IODDELAYSETRESET, mox_get_iodDelaylist, setDelay},
    {SWITCH_DLS, [](SwitchGet& get) { showFlag(get, dlsIsSet(), "Unexpected DLS state value encountered"); }, setDls},
    {SWITCH_DLSV2, unlessAccessGateway<getDlsMode>, ifRest<requestDlsMode>},
    {SWITCH_IOD, [](SwitchGet& get) { showFlag(get, iodIsSet(), "in-order-delivery state retrieval failure"); },
     setInOrderDelivery},
    {SWITCH_IODV2, unlessAccessGateway<getInOrderDelivery>, ifRest<setInOrderDelivery>},
    {SWITCH_LOSSLESS, [](SwitchGet& get) { get.value(std::abs(fspfGetDls()) == 2); }, setLossless},
    {SWITCH_APTPOLICY, unlessAccessGateway<getPolicy>, ifRest<requestPolicy>},
};

} // namespace

const SwitchRules switchRoutingRules = rules;

// Applies the policy before the load-sharing mode, since not every policy allows load sharing to be turned off.
void applyRouting(SwitchSet& set)
{
    const auto& [policy, dlsMode, currentPolicy, invalid] = set.routing;
    if (invalid) {
        MOX_LOG(Failure, "APT (%d) or DLS (%d) value provided is invalid", policy.value_or(-1), dlsMode.value_or(-1));
        return;
    }
    if (policy && *policy != currentPolicy) {
        MOX_LOG(Debug, "Requested APT: %d (current APT: %d), Requested DLS: %d", *policy, currentPolicy,
                dlsMode.value_or(-1));
        if (dlsMode == NO_DLS && *policy != APT_PORT_BASED)
            return addObjectError(set.session, set.instance,
                                  libraryError(combinationRefused,
                                               "The requested combination of APT and DLS are not supported together."));
        if (const auto error = mox_setExternalRoutingPolicy(*policy); holdsError(error))
            return addPropertyError(set.session, set.instance, ZORVANT_SWITCH_APTPOLICY_ID, error);
    }
    if (dlsMode)
        mox_setDLSCombo(set, *dlsMode, policy.value_or(currentPolicy));
}

} // namespace mox
