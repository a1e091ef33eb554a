// Zorvant_version: the values in the five lines "name: value" that the version command prints.
#include <ctime>

#include "core/kit/enumeration.h"
#include "platform/system/child.h"
#include "platform/text/values.h"
#include "providers/chassis/classes.h"
#include "providers/chassis/hardware.h"

using namespace mox;

namespace {

// Keeps the text of each printed line, so that one run of the command serves all properties. The
// index of the property that is being read selects the line, so a new property must have the same
// position in the class as its line has in the output.
struct VersionGet : PropertyGet {
    using PropertyGet::PropertyGet;

    // The command prints the lines in the same order as the class has its properties.
    const std::string& line() const { return values[static_cast<size_t>(descriptor().index)]; }

    // A line that the command did not print leaves its text empty. getText then shows an empty
    // text, and getTime treats it as unsupported because it cannot be parsed.
    std::array<std::string, VERSION_INDEX_COUNT> values;
};

void getText(VersionGet& get)
{
    get.value(get.line());
}

// Converts a printed local time such as "Mon Jan 1 10:20:30" with its year to RFC 3339. Text in
// another form makes the property unsupported instead of failing the request.
void getTime(VersionGet& get)
{
    tm local{};
    if (!strptime(get.line().c_str(), "%a %b %d %H:%M:%S %Y", &local))
        return get.unsupported();
    // A negative value lets mktime find out whether daylight saving time applied. The 0 from the
    // initialization would claim standard time and shift summer times by an hour.
    local.tm_isdst = -1;
    if (const auto text = mox_TimeToRFC3339(mktime(&local)); !text.empty())
        get.value(text);
}

constexpr PropertyRule<VersionGet> rules[] = {
    {VERSION_KERNEL, getText}, {VERSION_TARIX, getText},    {VERSION_MADEON, getTime},
    {VERSION_FLASH, getTime},  {VERSION_BOOTPROM, getText},
};

MOX_Result mox_populateSwitchVersion(MOX_Session* session, MOX_Instance& instance)
{
    const auto answer = runChild({"/tarix/cliexec/version"}, {.keepErrors = false, .timeLimit = queryTimeLimit});
    VersionGet get(session, instance);
    // The error is attached to the operation and the function still returns success, so the
    // instance stays in the reply without the values of the rules.
    if (!answer.ranToItsEnd()) {
        get.reportOperation(applicationError(-1, "Failed to read the version"));
        return success();
    }
    const auto lines = answer.lines();
    // The smaller of the two counts is the limit: surplus lines are ignored, and missing lines
    // leave their values empty.
    for (size_t i = 0; i < std::min(lines.size(), get.values.size()); ++i) {
        // Splits at the first colon, since the times contain more of them: "name: 10:20:30" gives
        // "10:20:30". A line without a colon ends the function before any rule has run, so none of
        // the lines is shown.
        const size_t colon = lines[i].find(':');
        if (colon == std::string::npos)
            return success();
        get.values[i] = trimbuffer(lines[i].substr(colon + 1));
    }
    return getProperties(get, rules);
}

} // namespace

MOX_Result mox::mox_GetSwitchVersion(MOX_Session* session, const uint8_t*, MOX_Instance* instance)
{
    return mox_populateSwitchVersion(session, *instance);
}

MOX_Result mox::mox_EnumerateSwitchVersion(MOX_Session* session, const MOX_ClassId*, const uint8_t* targetWwn,
                                           MOX_InstanceList* out)
{
    *out = nullptr;
    return enumerateOne(session, &ZORVANT_VERSION_ID, targetWwn, out,
                        [&](MOX_Instance& version) { return mox_populateSwitchVersion(session, version); });
}
