// The time zone, which is set either by its offset from GMT or by its name.
#include "core/kit/enumeration.h"
#include "platform/switch/clock.h"
#include "platform/system/caller.h"
#include "platform/system/child.h"
#include "providers/mgmt/time/time_service.h"

namespace mox {
namespace {

constexpr size_t longestName = 63;

// Reads the time zone once, when it is constructed; the getters below only choose from what was
// read. byName tells which of the two forms is configured and so which properties have a value.
struct Get : PropertyGet {
    Get(MOX_Session* session, MOX_Instance& instance, int32_t opcode) : PropertyGet(session, instance, opcode)
    {
        const ChildSection children; // the service runs commands
        getTsTimeZone(&hours, &minutes);
        byName = tsUsingNewTimeZoneFormat() != 0;
        char* unused = nullptr;
        // Either call returns a text that this object then owns. The name is fetched in both
        // forms, but getName shows it only if the zone was set by name.
        name.reset(byName ? getTsTimeZoneName(&unused) : tsGetTZFileName(hours, minutes));
    }

    // Shows a property of one form of the time zone. If the zone is set in the other form, an enumeration leaves the
    // property out, and a Get fails.
    void valueIf(bool applies, const auto& shown, const char* otherwise)
    {
        if (applies)
            return value(shown);
        if (opcode != MOX_OP_GET)
            return unsupported();
        // Only a Get reaches this line. The error names the form in which the zone is configured.
        addObjectError(session, instance, timeError(MOX_INVALID_PARAMETER, otherwise));
        stop();
    }

    int hours = 0;
    int minutes = 0;
    // Has no initial value, since the constructor sets it before a getter can run.
    bool byName;
    Allocated<char> name;
};

void getHours(Get& get)
{
    get.valueIf(!get.byName, get.hours, "Offset Hour request is invalid,New Time Zone name format is configured");
}

void getMinutes(Get& get)
{
    get.valueIf(!get.byName, get.minutes, "Offset Minutes request is invalid,NewTime Zone name format is configured");
}

void getName(Get& get)
{
    get.valueIf(get.byName, get.name.get(), "Zone Name request is invalid ,Oldtime format is configured(Hour,Minute)");
}

// These rules only read. Setting is not done property by property, because hours, minutes and name
// have to be judged together, as mox_SetTimeZoneInstance does.
constexpr PropertyRule<Get> rules[] = {
    {TIMEZONE_GMTOFFSETHOUR, getHours},
    {TIMEZONE_GMTOFFSETMINUTES, getMinutes},
    {TIMEZONE_TIMEZONENAME, getName},
};

MOX_Result mox_fillTimeZoneInstance(MOX_Session* session, MOX_Instance& instance, int32_t opcode)
{
    Get get(session, instance, opcode);
    return getProperties(get, rules);
}

// Checks the offset before applying it, because the code of the check selects a more exact message
// through refusalOfZoneOffset. A failure while applying is recorded on the hour property, even if
// the minutes were at fault.
void setOffset(const ObjectRequest& request, int hours, int minutes)
{
    if (const int code = tsValidateTimeZone(hours, minutes); code < 0)
        request.refuse(timeError(code, refusalOfZoneOffset(code)));
    if (const int code = withCaller([&] { return applyZoneOffset(hours, minutes); }))
        addPropertyError(request.session, request.instance, ZORVANT_TIMEZONE_GMTOFFSETHOUR_ID,
                         platformError(code, "Timezone setting failed: Invalid offset value specified", MOX_ERROR,
                                       MOX_AREA_SECURITY));
}

void setName(const ObjectRequest& request, const std::string& name)
{
    const auto apply = [&] { return applyZoneName(name.c_str()); };
    // A name that isPlainArgument rejects counts as code -1 and does not reach applyZoneName. Both
    // cases end in the same refusal.
    if (const int code = isPlainArgument(name, longestName) ? withCaller(apply) : -1)
        request.refuse(timeError(code, "Timezone setting failed: Invalid timezone"));
}

} // namespace
} // namespace mox

MOX_Result mox::mox_GetTimeZoneInstances(MOX_Session* session, const uint8_t*, MOX_Instance* instance)
{
    return mox_fillTimeZoneInstance(session, *instance, MOX_OP_GET);
}

MOX_Result mox::mox_EnumerateTimeZoneInstances(MOX_Session* session, const MOX_ClassId* id, const uint8_t* targetWwn,
                                               MOX_InstanceList* out)
{
    if (!session || !id || !out)
        return failure(MOX_NO_RESOURCES);
    return enumerateOne(session, id, targetWwn, out, [&](MOX_Instance& zone) {
        return mox_fillTimeZoneInstance(session, zone, MOX_OP_ENUMERATE_INSTANCES);
    });
}

MOX_Result mox::mox_SetTimeZoneInstance(MOX_Session* session, MOX_Instance* instance, const uint8_t*)
{
    const ObjectRequest request(session, *instance, MOX_OP_SET);
    const auto hours = findInteger(*instance, ZORVANT_TIMEZONE_GMTOFFSETHOUR_ID);
    const auto minutes = findInteger(*instance, ZORVANT_TIMEZONE_GMTOFFSETMINUTES_ID);
    // A missing name and an empty one are treated alike from here on.
    const std::string name(findText(*instance, ZORVANT_TIMEZONE_TIMEZONENAME_ID).value_or(""));

    const ChildSection children;
    // Exactly one form may be given. Hours 5 alone set an offset of 5 hours and 0 minutes. Minutes
    // alone are refused, and so is a name together with hours or minutes.
    if (hours && name.empty())
        setOffset(request, static_cast<int>(*hours), static_cast<int>(minutes.value_or(0)));
    else if (!hours && !minutes && !name.empty())
        setName(request, name);
    else
        addObjectError(session, *instance, timeError(MOX_INVALID_PARAMETER, extraParameters));
    return success();
}
