// Profiles of fabric performance impact (FPI): thresholds for three states of a port.
#include "providers/monitoring/settings/classes.h"

#include <malloc.h>

#include <mox/monitoring.h>

#include "core/kit/enumeration.h"
#include "core/kit/list_values.h"
#include "platform/big_endian.h"
#include "platform/log.h"
#include "platform/text/numbers.h"
#include "platform/text/words.h"
#include "providers/monitoring/monitoring_errors.h"
#include "providers/monitoring/monitoring_values.h"
#include "tarix/md_settings.h"

namespace mox {
namespace {

enum Threshold { LATENCY, ZERO_1_SEC, ZERO_5_SEC, ZERO_10_SEC, FRAME_TIMEOUT, TRANSMIT_PERCENTAGE };
constexpr Word<Threshold> thresholdNames[] = {
    {"transmit-queue-latency", LATENCY},          {"credit-zero-percentage-1-sec", ZERO_1_SEC},
    {"credit-zero-percentage-5-sec", ZERO_5_SEC}, {"credit-zero-percentage-10-sec", ZERO_10_SEC},
    {"class-3-frame-timeout", FRAME_TIMEOUT},     {"transmit-percentage", TRANSMIT_PERCENTAGE},
};

using State = FpiState FpiProfile::*;
constexpr State oversubscription = &FpiProfile::oversubscription;
constexpr State performanceImpact = &FpiProfile::performanceImpact;
constexpr State frameLoss = &FpiProfile::frameLoss;

// The thresholds of each state. Requests may name others, which are not stored.
constexpr struct {
    State state;
    Threshold threshold;
    FpiState::Threshold word;
} storedThresholds[] = {
    {oversubscription, TRANSMIT_PERCENTAGE, FpiState::TRANSMIT_PERCENTAGE},
    {performanceImpact, LATENCY, FpiState::IMPACT_LATENCY},
    {performanceImpact, ZERO_1_SEC, FpiState::CREDIT_ZERO_1_SEC},
    {performanceImpact, ZERO_5_SEC, FpiState::CREDIT_ZERO_5_SEC},
    {performanceImpact, ZERO_10_SEC, FpiState::CREDIT_ZERO_10_SEC},
    {frameLoss, LATENCY, FpiState::LOSS_LATENCY},
};

// Reports an error of the operation, and returns it as the call's failure.
MOX_Result populate_moxerr_obj(const ObjectRequest* request, int32_t code, const FpiProfile* context = nullptr)
{
    char text[256] = {};
    fpi_process_md_errs(code, context, text, sizeof text);
    if (request)
        request->reportOperation(monitoringRefusal(textOfField(text), code));
    MOX_LOG(Failure, "MOX failed with return value: %d", code);
    return failure(MOX_MONITORING_FAILED, textOfField(text));
}

// The name of a profile. Without a usable one, `text` is empty, the request has its error, and a change returns
// `result`.
struct ProfileName {
    std::optional<std::string> text;
    MOX_Result result;
};

ProfileName mox_getFPIPolicyName(const ObjectRequest& request,
                                 const MOX_PropertyDesc& descriptor = ZORVANT_FPIPOLICY_POLICYNAME_ID)
{
    MOX_Property* property = nullptr;
    const auto result = MOX_GetProperty(request.session, &request.instance, &descriptor, &property);
    if (failed(result) || textOf(*property).empty()) {
        addObjectError(request.session, request.instance,
                       libraryError(MOX_MISSING_KEY, "Missing key property: policy"));
        return {std::nullopt, result};
    }
    if (textOf(*property).size() >= sizeof(FpiProfile::name))
        return {std::nullopt, populate_moxerr_obj(&request, MD_FPI_NAME_TOO_LONG)};
    return {std::string(textOf(*property)), result};
}

template <size_t size>
void requireName(const ObjectRequest& request, const MOX_PropertyDesc& descriptor, char (&field)[size])
{
    const auto name = mox_getFPIPolicyName(request, descriptor);
    if (!name.text)
        throw Failure{name.result};
    copyText(field, *name.text);
}

// ---- Get

void mox_encode_fpi_st_ths(MOX_Property& property, const FpiProfile& profile, State state)
{
    std::vector<MapEntry> entries;
    for (const auto& row : storedThresholds) {
        if (row.state == state)
            entries.push_back({wordOfValue(thresholdNames, row.threshold),
                               std::to_string((profile.*state).thresholds[row.word]), mox_ptype_uint32});
    }
    if (state == performanceImpact)
        setMaps(property, entries);
    else
        setMap(property, entries.front());
}

using ProfileGet = GetFrom<FpiProfile>;

template <State state>
void getState(ProfileGet& get)
{
    mox_encode_fpi_st_ths(*get.property, get.from, state);
}

template <FpiProfile::Flag flag>
void getFlag(ProfileGet& get)
{
    get.value((get.from.flags & flag) != 0);
}

// ---- Changes

// A change of one profile, which the library expects in a list.
struct ProfileSet : PropertySet {
    ProfileSet(MOX_Session* session, MOX_Instance* instance, int32_t opcode) : PropertySet(session, *instance, opcode)
    {
        list->count = 1;
        requireName(*this, ZORVANT_FPIPOLICY_POLICYNAME_ID, profile.name);
    }

    MOX_Result resultOf(int code, const FpiProfile* context) const
    {
        return code == 0 ? success() : populate_moxerr_obj(this, code, context);
    }

    const Allocated<FpiProfileList> list = newRecord<FpiProfileList>();
    FpiProfile& profile = list->profiles[0];
};

// With a percentage, the library also expects the other thresholds of the state, as in its default profile.
void completeOversubscription(ProfileSet& set)
{
    auto& state = set.profile.oversubscription;
    const uint32_t percentage = state.thresholds[FpiState::TRANSMIT_PERCENTAGE];
    if (percentage == 0 || percentage == FPI_NOT_GIVEN)
        return;
    FpiProfile profile{};
    md_get_fpi_state_thresh("dflt_fpi_profile", &profile);
    const auto& defaults = profile.oversubscription.thresholds;
    if (std::ranges::count(defaults, 0u) == std::ssize(defaults))
        throw Failure{set.resultOf(MD_NO_SUCH_FPI_PROFILE, nullptr)};
    std::copy_n(defaults, size_t{FpiState::TRANSMIT_PERCENTAGE}, state.thresholds);
}

void decodeThreshold(ProfileSet& set, State state, const MOX_ValueMapEntry& entry)
{
    const auto threshold = valueOfWord(thresholdNames, entry.mapId, Match::AnyCase);
    if (!threshold) {
        MOX_LOG(Failure, "%s: Invalid tag name: %s", set.descriptor().name, entry.mapId);
        fail(MOX_INVALID_CLASS, "Invalid input name");
    }
    const auto value = parseNumber<uint32_t>(textOfEntry(entry));
    if (!value || (set.session->flags & MOX_SESSION_JSON && entry.type != mox_ptype_uint32))
        fail(MOX_INVALID_PARAMETER, "Invalid input data type");
    for (const auto& row : storedThresholds) {
        if (row.state == state && row.threshold == threshold) {
            (set.profile.*state).thresholds[row.word] = *value;
            return;
        }
    }
    MOX_LOG(Info, "MOX Get PELK FPI unsupported th %s in %s state", entry.mapId, set.descriptor().name);
}

template <State state>
void mox_decode_fpi_st_ths(ProfileSet& set)
{
    copyText((set.profile.*state).name, set.descriptor().restName);
    for (const auto& entry : set.maps()) {
        if (!idOfEntry(entry).empty())
            decodeThreshold(set, state, entry);
    }
    if (state == oversubscription)
        completeOversubscription(set);
}

template <FpiProfile::Flag flag>
void setFlag(ProfileSet& set)
{
    if (set.integer())
        set.profile.flags |= flag;
}

constexpr PropertyRule<ProfileGet, ProfileSet> rules[] = {
    {FPIPOLICY_POLICYNAME, [](auto& get) { get.value(textOfField(get.from.name)); }},
    {FPIPOLICY_POLICYTYPE, showField<&FpiProfile::portKinds>,
     [](ProfileSet& set) { set.profile.portKinds = static_cast<uint32_t>(set.integer()); }},
    {FPIPOLICY_ISACTIVE, getFlag<FpiProfile::ACTIVE>, setFlag<FpiProfile::ACTIVE>},
    {FPIPOLICY_OVERSUBSCRIPTION, getState<oversubscription>, mox_decode_fpi_st_ths<oversubscription>},
    {FPIPOLICY_PERFIMPACT, getState<performanceImpact>, mox_decode_fpi_st_ths<performanceImpact>},
    {FPIPOLICY_FRAMELOSS, getState<frameLoss>, mox_decode_fpi_st_ths<frameLoss>},
    {FPIPOLICY_ACTION, leaveOut},
    {FPIPOLICY_ACTIONPARAM, leaveOut},
    {FPIPOLICY_ISDEFAULT, getFlag<FpiProfile::PREDEFINED>, setFlag<FpiProfile::PREDEFINED>},
};

// Adds a property for the exported functions below. A failure has the given text, and becomes an error of the object,
// too.
MOX_Result addProperty(MOX_Session* session, MOX_Instance** instance, const MOX_PropertyDesc& descriptor,
                       const char* failureText, auto&& fill)
{
    const auto result = guarded([&] {
        fill(property(session, requiredObject(session, instance ? *instance : nullptr, noInput), descriptor));
        return success();
    });
    if (!failed(result))
        return result;
    if (instance && *instance)
        addObjectError(session, **instance, libraryError(result.code, failureText));
    return failure(result.code, failureText);
}

MOX_Result addText(MOX_Session* session, MOX_Instance** instance, const MOX_PropertyDesc& descriptor,
                   const char* failureText, const char* text)
{
    return addProperty(session, instance, descriptor, failureText, [&](MOX_Property& added) { setValue(added, text); });
}

} // namespace

MOX_Result mox_GetFPIPolicyInstance(MOX_Session* session, const uint8_t*, MOX_Instance* instance)
{
    const ObjectRequest request(session, *instance, MOX_OP_GET);
    const auto name = mox_getFPIPolicyName(request).text;
    if (!name)
        return success();
    FpiProfile profile{};
    if (md_get_fpi_policy(name->c_str(), &profile) != 0)
        request.refuse(MOX_OBJECT_NOT_FOUND, "The FPI profile name not found");
    return fillFrom(session, *instance, profile, rules);
}

MOX_Result mox_EnumerateFPIPolicyInstances(MOX_Session* session, const MOX_ClassId* id, const uint8_t*,
                                           MOX_InstanceList* out)
{
    ListBuilder list(session, id, out);
    FpiProfileList* all = nullptr;
    const int code = md_get_fpi_all_policies(&all, 0);
    const Allocated<FpiProfileList> owner(all);
    if (code != 0 || !all)
        return populate_moxerr_obj(nullptr, code);
    RecordReader block(all, malloc_usable_size(all)); // the count may be wrong
    const size_t most = block.skip(offsetof(FpiProfileList, profiles)).left() / sizeof(FpiProfile);
    for (const auto& profile : std::span(all->profiles, std::min<size_t>(std::max(all->count, 0), most)))
        list.add(profile, rules);
    return list.finish(IfNone::NoEntries);
}

MOX_Result mox_CreateFPIPolicyInstance(MOX_Session* session, MOX_Instance* instance, const uint8_t*)
{
    ProfileSet set(session, instance, MOX_OP_CREATE);
    set.profile.oversubscription.thresholds[FpiState::TRANSMIT_PERCENTAGE] = FPI_NOT_GIVEN;
    check(setProperties(set, rules));
    return set.resultOf(md_create_fpi_policy(set.list.get()), nullptr);
}

MOX_Result mox_SetFPIPolicyInstance(MOX_Session* session, MOX_Instance* instance, const uint8_t*)
{
    ProfileSet set(session, instance, MOX_OP_SET);
    fpipl_set_thesh_invalid_fltr(&set.profile);
    check(setProperties(set, rules));
    copyText(set.profile.action, findText(*instance, ZORVANT_FPIPOLICY_ACTION_ID).value_or(""));
    if (!matchesWord(set.profile.action, "clone", Match::AnyCase))
        return set.resultOf(md_update_fpi_policy(set.list.get()), &set.profile);
    requireName(set, ZORVANT_FPIPOLICY_ACTIONPARAM_ID, set.profile.actionParam);
    return set.resultOf(md_clone_fpi_policy(set.list.get()), &set.profile);
}

MOX_Result mox_DeleteFPIPolicyInstance(MOX_Session* session, MOX_Instance* instance, const uint8_t*)
{
    const ProfileSet set(session, instance, MOX_OP_DELETE);
    return set.resultOf(md_delete_fpi_policy(set.list.get()), &set.profile);
}

} // namespace mox

using namespace mox;

MOX_Result mox_fill_fpi_stthresh_prop(MOX_Session* session, MOX_Instance** instance, const FpiProfile* profile,
                                      int32_t state)
{
    constexpr int32_t oversubscriptionState = 4, performanceImpactState = 5;
    const auto add = [&](const MOX_PropertyDesc& descriptor, State which) {
        return addProperty(session, instance, descriptor, "Failed to set state thresh prop",
                           [&](MOX_Property& added) { mox_encode_fpi_st_ths(added, *profile, which); });
    };
    if (state == oversubscriptionState)
        return add(ZORVANT_FPIPOLICY_OVERSUBSCRIPTION_ID, oversubscription);
    if (state == performanceImpactState)
        return add(ZORVANT_FPIPOLICY_PERFIMPACT_ID, performanceImpact);
    return add(ZORVANT_FPIPOLICY_FRAMELOSS_ID, frameLoss);
}

MOX_Result mox_fill_fpi_policy_prop(MOX_Session* session, MOX_Instance** instance, const FpiProfile*, int32_t,
                                    const char* name)
{
    return addText(session, instance, ZORVANT_FPIPOLICY_POLICYNAME_ID, "Failed to set policy prop", name);
}

MOX_Result mox_fill_fpi_action_prop(MOX_Session* session, MOX_Instance** instance, const FpiProfile* profile, int32_t,
                                    const char* parameter)
{
    const auto result =
        addText(session, instance, ZORVANT_FPIPOLICY_ACTION_ID, "Failed to set action prop", profile->action);
    if (failed(result))
        return result;
    return addText(session, instance, ZORVANT_FPIPOLICY_ACTIONPARAM_ID, "Failed to set actparam prop", parameter);
}

MOX_Result mox_fill_fpi_pol_fport(MOX_Session* session, MOX_Instance** instance, const char* name)
{
    return addText(session, instance, ZORVANT_PELKCONFIG_FPORTFPIPOLICY_ID, "Failed to set fportfpipolicy prop", name);
}

MOX_Result mox_fill_fpi_pol_eport(MOX_Session* session, MOX_Instance** instance, const char* name)
{
    return addText(session, instance, ZORVANT_PELKCONFIG_EPORTFPIPOLICY_ID, "Failed to set eportfpipolicy prop", name);
}

MOX_Result mox_fill_fpi_not_supported()
{
    return failure(MOX_NOT_SUPPORTED, "Property NOT supported");
}
