// Zorvant_Status: how far the current or last firmware download has got.
#include "core/kit/enumeration.h"
#include "platform/allocated.h"
#include "platform/log.h"
#include "platform/text/words.h"
#include "providers/operations/firmware/classes.h"
#include "providers/operations/firmware/silent_tool.h"
#include "providers/operations/firmware/status.h"
#include "tarix/fup_status.h"

namespace mox {
namespace {

constexpr Word<int> states[] = {
    {"Completed", upgradeCompleted}, {"Running", upgradeRunning}, {"Failed", upgradeFailed}};

class UpgradeGet : public PropertyGet {
public:
    using PropertyGet::PropertyGet;

    // Shows an error in place of the steps.
    void failWith(const std::string& text)
    {
        steps.all = {{.text = text}};
        state = upgradeFailed;
    }

    // As long as a new download's tool is silent, the platform still tells of the download before.
    const bool hasBegun = !isToolSilent();
    const std::string sanity = hasBegun ? firmwareFault() : "";
    FirmwareSteps steps = hasBegun ? firmwareSteps() : FirmwareSteps{true, {}};
    int state = hasBegun ? fup_status_final() : int(upgradeRunning);
};

void getMessages(UpgradeGet& get)
{
    std::vector<MapEntry> entries;
    for (const auto& step : get.steps.all) {
        if (!isUnread(step))
            entries.push_back({"message", step.text});
    }
    get.valueAs(mox_ptype_valuemap_array, entries);
}

void getState(UpgradeGet& get)
{
    if (const char* word = wordOfValue(states, get.state))
        get.value(word);
}

constexpr PropertyRule<UpgradeGet> rules[] = {
    {STATUS_DOWNLOADSTATUS, getMessages},
    {STATUS_DOWNLOADSTATE, getState},
};

} // namespace

FirmwareSteps firmwareSteps()
{
    int32_t count = 0;
    FirmwareSteps steps{fup_status_count(&count) == 0, {}};
    for (int32_t number = 1; steps.isCounted && number <= count; ++number) {
        char name[64] = "";
        char detail[8] = "";
        char text[512] = "";
        auto& step = steps.all.emplace_back();
        if (fup_status_get(number, &step.time, name, &step.message, detail) != 0) {
            MOX_LOG(Failure, "fup_status_get failed");
            continue;
        }
        step.details.assign(name, sizeof name).append(detail, sizeof detail);
        bestEffort(fup_status_msg(step.message, text));
        step.text = textOfField(text);
    }
    return steps;
}

MOX_Result mox_GetStatusInstance(MOX_Session* session, const uint8_t*, MOX_Instance* instance)
{
    UpgradeGet get(session, *instance);
    if (!get.steps.isCounted)
        get.failWith("fup_status_count failed");
    else if (get.sanity.size() > longestEmptyWarning)
        get.failWith(get.sanity);
    return getProperties(get, rules);
}

MOX_Result mox_EnumeratestatusKeys(MOX_Session* session, const MOX_ClassId* id, const uint8_t* targetWwn,
                                   MOX_InstanceList* out)
{
    *out = nullptr;
    if (!isRestSession(session))
        return failure(MOX_NO_RESOURCES);
    return enumerateOne(session, id, targetWwn, out, [&](MOX_Instance& object) {
        UpgradeGet get(session, object);
        if (get.sanity.size() > longestEmptyFault)
            get.failWith(get.sanity);
        if (get.state > upgradeCompleted)
            fail(MOX_NOT_FOUND, "Failed to get fwdStatus info", get.steps.all.empty() ? 0 : get.steps.all.back().time);
        return getProperties(get, rules);
    });
}

} // namespace mox
