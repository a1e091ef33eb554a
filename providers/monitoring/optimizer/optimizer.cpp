/*
 * Wraps the switch library's traffic optimizer calls for the provider classes. Most functions hand
 * the library a zeroed or preset buffer, then copy out just the part it filled, so callers get
 * vectors and strings. Failure shows as an empty result, a zero length or a refusal, depending on
 * the function. The attached flow monitor block is the only state kept between calls, and
 * get_tq_scale_limit() combines it with resource counts and the flow table.
 */
#include "providers/monitoring/optimizer/optimizer.h"

#include <mutex>

#include <mox/monitoring.h>

#include "platform/log.h"
#include "platform/switch/switch_records.h"
#include "platform/text/words.h"
#include "tarix/flow_resources.h"

FlowMonitorBlock* gFlowDataPtr = nullptr;

namespace mox::optimizer {
namespace {

// The lock covers both the test and the attach, so two threads cannot attach twice. After a failed
// attach the pointer stays null and the next call tries again.
const FlowMonitorBlock* flowMonitor()
{
    static std::mutex attaching;
    const std::lock_guard lock(attaching);
    if (!gFlowDataPtr)
        gFlowDataPtr = tqShmBlockAttach(0);
    return gFlowDataPtr;
}

bool monitorIsFull()
{
    uint32_t used = 0, others[3] = {};
    FlowResourceCounts limits{};
    tq_shmGetResourceCount(&used, &others[0], &others[1], &others[2]);
    tqGetMonDefaultItItlCount(&limits);
    // Without the test for 0, a limit left at 0 would count as reached.
    return used != 0 && used >= limits.itlMaximum;
}

bool flowDatabaseIsFull()
try {
    const int32_t most = cfs_get_max_flow_count();
    return most > 0 && std::ssize(readFlows(CFS_ANY, most)) >= most;
} catch (const std::bad_alloc&) {
    MOX_LOG(Failure, "Failed in mem alloc");
    return false;
}

} // namespace

std::string requiredKey(const ObjectRequest& request, const MOX_PropertyDesc& key, std::string_view missing)
{
    const auto text = request.requiredText(key, missing);
    if (text.empty())
        refuseObject(request, MOX_MISSING_KEY, "key resource is empty");
    return std::string(text);
}

std::vector<TOProfileRecord> readProfiles()
{
    TOProfileRecord profiles[TO_MOST_PROFILES]{};
    const auto found = filledPart(profiles, cfsGetPredefProfiles(profiles));
    return {found.begin(), found.end()};
}

int32_t activeProfileId()
{
    // The preset value, not the call's result, tells whether an answer came.
    int32_t id = unansweredId;
    cfsGetActiveProfile(&id);
    if (id == unansweredId)
        fail(MOX_NO_DATA, noProfileData);
    return id;
}

bool hasName(const TOProfileRecord& profile, std::string_view name)
{
    return matchesWord(name, textOfField(profile.name), Match::AnyCase);
}

MonitorData::MonitorData(TOMonitorData type)
{
    void* data = nullptr;
    int32_t size = 0;
    const int code = cfsGetMonitorData(fgetMyDomain(switchHandle()), type, &data, &size);
    // Ownership is taken before the checks, so the buffer is released even if the code is
    // negative.
    block.reset(data);
    length = code >= 0 && data && size > 0 ? size : 0;
}

std::span<const PGMonitorRecord> MonitorData::records(size_t most) const
{
    // Division drops an incomplete last record.
    return {static_cast<const PGMonitorRecord*>(block.get()), std::min(most, length / sizeof(PGMonitorRecord))};
}

std::string groupName(const PGId& id, int32_t profile)
{
    char name[64] = {};
    get_pg_name_from_pgid(id.high, id.low, name, profile);
    return std::string(textOfField(name));
}

std::vector<CFSFlowRecord> readFlows(int32_t fabricId, int32_t most)
{
    // Computed in 64 bits because the library takes the size as an int; a larger table is treated
    // as failed allocation.
    const uint64_t size = sizeof(CFSFlowDb) + uint64_t(most) * sizeof(CFSFlowRecord);
    const Allocated<CFSFlowDb> database(size <= INT32_MAX ? static_cast<CFSFlowDb*>(calloc(1, size)) : nullptr);
    if (!database)
        throw std::bad_alloc();
    const CFSFlowFilter filter{CFS_ANY, CFS_ANY, fabricId, CFS_ANY, most};
    fchassisGetCfsFlowDb(database.get(), static_cast<int>(size), &filter);
    const auto* flows = reinterpret_cast<const CFSFlowRecord*>(database.get() + 1);
    return {flows, flows + std::clamp(database->count, 0, most)};
}

ScaleLimit get_tq_scale_limit()
{
    const auto* monitor = flowMonitor();
    const size_t current = getMySwitch();
    // Must come before the index into switches below.
    if (current >= std::extent_v<decltype(FlowMonitorBlock::switches)>) {
        MOX_LOG(Failure, "Failed invalid my switch context");
        return ScaleLimit::Within;
    }
    if (!monitor || monitor->switches[current].state != FlowMonitorBlock::ACTIVE)
        return ScaleLimit::MonitorOff;
    return monitorIsFull() || flowDatabaseIsFull() ? ScaleLimit::Reached : ScaleLimit::Within;
}

} // namespace mox::optimizer
