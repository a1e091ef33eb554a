// Zorvant_Switch: modes of its fabric, LSAN tags, and the port for FICON link incidents (LIRR).
#include "platform/switch/switch_records.h"
#include "platform/allocated.h"
#include "providers/common/flag_answer.h"
#include "providers/switch/classes.h"
#include "providers/switch/switch.h"
#include "providers/switch/switch_changes.h"
#include "tarix/ficu.h"
#include "tarix/isw.h"
#include "tarix/ms.h"
#include "tarix/switch_modes.h"

namespace mox {

namespace {

void setPersistentPids(SwitchSet& set)
{
    if (const auto status = changePersistentPidMode(set.integer() != 0); status.failed())
        set.report(portFailure(status.code, status.text));
}

void setSuspension(SwitchSet& set)
{
    constexpr int64_t suspend = 1;
    constexpr int64_t resume = 2;
    const int64_t wanted = set.integer();
    if (wanted != suspend && wanted != resume)
        return set.reportOperation(libraryError(MOX_FAILED, "Invalid Suspend/Resume Option"));
    if (fswitchCfgSuspend(switchHandle(), wanted == suspend, 1) < 0)
        set.reportOperation(libraryError(MOX_FAILED, wanted == suspend ? "unable to set the Suspend option"
                                                                       : "unable to set the resume option"));
}

// ---- LSAN tags

LsanTags readLsanTags()
{
    constexpr int32_t mostNames = 7;
    LsanTagList* given = nullptr;
    LsanTags tags;
    tags.status = isw_get_lsan_tag(&given);
    const Allocated<LsanTagList> list(given);
    if (tags.status != 0 || !list)
        return tags;
    tags.count = list->count;
    if (list->count > mostNames)
        return tags;
    auto& names = tags.names.emplace();
    for (const auto& [kind, text] : std::span(list->tags, std::max(list->count, 0)))
        names.push_back({kind == LSAN_ENFORCE_TAG ? "ENFORCE" : "SPEED", std::string(textOfField(text))});
    return tags;
}

const LsanTags& lsanTags(SwitchGet& get, const char* failure)
{
    if (!get.lsanTags)
        get.lsanTags = readLsanTags();
    if (get.lsanTags->status != 0)
        get.report(platformError(get.lsanTags->status, failure, MOX_WARNING, MOX_AREA_LFM));
    return *get.lsanTags;
}

void getLsanTagNames(SwitchGet& get)
{
    if (const auto& names = lsanTags(get, "Could not get LSAN TAG Name").names)
        get.maps(*names);
}

void getLsanTagCount(SwitchGet& get)
{
    if (const auto& count = lsanTags(get, "Could not get LSAN TAG Count").count)
        get.value(*count);
}

// ---- The LIRR port

bool requireFiconManagement(PropertyTurn& turn, int32_t severity)
{
    if (ficu_fmsmode_get() != 0)
        return true;
    turn.report(platformError(MOX_FEATURE_OFF, "FMS mode is disabled", severity, MOX_AREA_FICON));
    return false;
}

void getLirrPort(SwitchGet& get)
{
    if (requireFiconManagement(get, MOX_WARNING))
        get.value(msGetCurrentLIRRPort());
}

void setLirrPort(SwitchSet& set)
{
    if (requireFiconManagement(set, MOX_ERROR) && msSetCurrentLIRRPort(static_cast<int>(set.integer())) != 0)
        set.reportInvalid("Failed to set the current LIRR device port number");
}

constexpr SwitchRule rules[] = {
    {SWITCH_WWNBASEDPID, [](SwitchGet& get) { showFlag(get, getPersistentPID(), "getPersistentPID failed"); },
     setPersistentPids},
    {SWITCH_HIFMODE, [](SwitchGet& get) { showFlag(get, configGetHIFMode(), "configGetHIFMode failed"); }},
    {SWITCH_PADMODE, keepAsGiven, setSuspension},
    {SWITCH_LSANTAGNAME, getLsanTagNames},
    {SWITCH_LSANTAGS, getLsanTagCount},
    {SWITCH_LIRRPORTNUMBER, getLirrPort, setLirrPort},
    {SWITCH_CREDITRECOVMODE, keepAsGiven, keepAsGiven},
};

} // namespace

const SwitchRules switchModeRules = rules;

} // namespace mox
