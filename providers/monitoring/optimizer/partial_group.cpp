// Performance groups that only some switches of the fabric apply, and the reasons.
#include <set>

#include <mox/monitoring.h>

#include "platform/switch/wwn.h"
#include "platform/text/words.h"
#include "providers/monitoring/optimizer/classes.h"
#include "providers/monitoring/optimizer/optimizer.h"
#include "tarix/switch_modes.h"

namespace mox {
namespace {

using namespace optimizer;
using Domains = std::set<int32_t>;

enum class Reason { Unknown = 0, IncapablePlatforms = 16, ProfileMismatch = 32 };

// Unknown has no row here, so it is shown by the fallback text of the rule for the reason.
constexpr Word<Reason> reasons[] = {
    {"TO Incapable Platforms", Reason::IncapablePlatforms},
    {"TO Profile Mismatch", Reason::ProfileMismatch},
};

// One answer object: a group, one reason and the switches it concerns. A local group with both
// reasons yields two of these.
struct PartialGroup {
    std::string name;
    Reason reason;
    Domains domains;
};

void getDomains(GetFrom<PartialGroup>& get)
{
    std::vector<MapEntry> entries;
    for (const int32_t domain : get.from.domains)
        entries.push_back({"domain", std::to_string(domain), mox_ptype_uint64});
    get.maps(entries);
}

constexpr FillRule<PartialGroup> rules[] = {
    {PARTIALPERFORMANCEGROUP_NAME, [](auto& get) { get.value(get.from.name); }},
    {PARTIALPERFORMANCEGROUP_REASON,
     [](auto& get) { get.value(wordOfValue(reasons, get.from.reason, "Unknown Reason")); }},
    {PARTIALPERFORMANCEGROUP_DOMAINS, getDomains},
};

// Returns an error text if the fabric's data cannot be used, else NULL.
const char* faultOf(const MonitorData& fabric)
{
    // An answer of exactly four bytes is a status code instead of fabric data.
    if (fabric.length == sizeof(int32_t)) {
        const int32_t status = *static_cast<const int32_t*>(fabric.block.get());
        if (status == TO_COLLECTING)
            return "Fabric wide Data collection in Progress";
        if (status == TO_FABRIC_BUSY)
            return "Fabric is not stable. Please retry later";
    }
    // The part before the switch array must be complete, because switchesOf() subtracts its size
    // from the length. An answer of length 0 ends here too.
    return fabric.length < offsetof(PGFabricData, switches) ? noMonitorData : nullptr;
}

// Limits the number of switches to those received.
const PGFabricData& switchesOf(const MonitorData& fabric)
{
    auto& data = *static_cast<PGFabricData*>(fabric.block.get());
    // Call this only after faultOf() has returned NULL; with a shorter block the unsigned
    // subtraction would wrap to a huge count.
    const size_t present = (fabric.length - offsetof(PGFabricData, switches)) / sizeof data.switches[0];
    // The count is corrected inside the block itself, so cfsConsumeFabricWidePGstateData() sees
    // the same limit as the loops here. If the block announces 5 switches but has room for 3, the
    // count becomes 3; a negative count becomes 0.
    data.switchCount = std::clamp<int32_t>(data.switchCount, 0, std::min(present, std::size(data.switches)));
    return data;
}

// Collects the fabric's domains whose board is not in TO_CAPABLE_BOARDS. Phantom domains are
// passed over, whatever their board.
Domains incapableDomains()
{
    Domains incapable;
    for (const uint8_t domain : fabricDomains()) {
        const int board = essGetSWBDmodel(domain);
        if (!essIsFCRPhantomDomain(domain, 0) && std::ranges::count(TO_CAPABLE_BOARDS, board) == 0)
            incapable.insert(domain);
    }
    return incapable;
}

Domains domainsWithout(const PGFabricState::Group& group, const PGFabricState& state)
{
    Domains lacking;
    for (const int32_t domain : filledPart(state.domains, state.domainCount)) {
        // inForce holds one bit per domain in words of 32: domain 37 is bit 5 of word 1. The range
        // check has to stand first, since the domain selects the word.
        if (domain >= 0 && domain < TO_DOMAINS && !(group.inForce[domain / 32] >> domain % 32 & 1))
            lacking.insert(domain);
    }
    return lacking;
}

// Returns why some switches do not apply a local group. Several of the fabric's groups can match it; the first that has
// a reason counts.
std::vector<PartialGroup> findingsOn(const PGId& local, const PGFabricState& state, const Domains& incapable,
                                     int32_t profile)
{
    std::vector<PartialGroup> findings;
    for (const auto& group : filledPart(state.groups, state.groupCount)) {
        // Only the high half of the id is compared, which is why one local group can match several
        // of the fabric.
        if (group.id.high != local.high || !group.isTracked || isHidden(group.id, profile))
            continue;
        // This does not depend on the group's own bits, so with any incapable switch the first
        // tracked and visible match ends the search.
        if (!incapable.empty())
            findings.push_back({groupName(local, profile), Reason::IncapablePlatforms, incapable});
        // The same group may add this second finding, as the loop is left only after both checks.
        if (const auto lacking = domainsWithout(group, state); !lacking.empty())
            findings.push_back({groupName(local, profile), Reason::ProfileMismatch, lacking});
        if (!findings.empty())
            break;
    }
    return findings;
}

// Finds the group by name in the slots of all switches received and collects the domains that flag
// it as partial. Unlike the enumeration it does not work out a cause, so the reason stays Unknown.
MOX_Result getPartialGroup(const ObjectRequest& request)
{
    PartialGroup group{requiredKey(request, ZORVANT_PARTIALPERFORMANCEGROUP_NAME_ID, missingName), Reason::Unknown, {}};
    const MonitorData fabric(TO_FABRIC_DATA);
    if (const char* fault = faultOf(fabric))
        request.refuse(MOX_NO_DATA, fault);
    if (readProfiles().empty())
        refuseObject(request, MOX_MISSING_KEY, noProfileData);

    const int32_t profile = activeProfileId();
    const auto& data = switchesOf(fabric);
    for (int32_t i = 0; i < data.switchCount; ++i) {
        for (const auto& slot : data.switches[i].groups) {
            // The name is looked up last, so empty and unflagged slots cost no library call.
            if (!isEmpty(slot.id) && slot.flags & PGFabricData::Slot::PARTIAL &&
                groupName(slot.id, profile) == group.name)
                group.domains.insert(data.domains[i]);
        }
    }
    // A group that no switch flags is answered with success and an unfilled instance.
    return group.domains.empty() ? success() : fillFrom(request.session, request.instance, group, rules);
}

} // namespace

// Starts from the local groups and looks for each in the state that the library derives from the
// fabric data. Both sets of data, the state and the profiles must be there before the first entry
// is added.
MOX_Result mox_EnumeratePGStateInstance(MOX_Session* session, const MOX_ClassId* id, const uint8_t*,
                                        MOX_InstanceList* out)
{
    ListBuilder list(session, id, out);
    const MonitorData fabric(TO_FABRIC_DATA);
    if (const char* fault = faultOf(fabric))
        return failure(MOX_NO_DATA, fault);
    const MonitorData local(TO_LOCAL_DATA);
    if (local.isMissing())
        return failure(MOX_NO_DATA, noMonitorData);
    const auto state = newRecord<PGFabricState>();
    // faultOf() has already accepted the block, as switchesOf() requires.
    cfsConsumeFabricWidePGstateData(&switchesOf(fabric), state.get());
    if (state->domainCount == 0)
        return failure(MOX_NO_DATA, noMonitorData);
    if (readProfiles().empty())
        return failure(MOX_MISSING_KEY, noProfileData);

    const int32_t profile = activeProfileId();
    // Determined once, since the set is the same for all groups.
    const auto incapable = incapableDomains();
    for (const auto& record : local.records(TO_MOST_GROUPS - 1)) {
        if (isEmpty(record.id))
            continue;
        for (const auto& finding : findingsOn(record.id, *state, incapable, profile))
            list.add(finding, rules);
    }
    return list.finish(IfNone::NullList);
}

} // namespace mox

MOX_Result mox_GetPGStateInstance(MOX_Session* session, const uint8_t*, MOX_Instance* instance)
{
    using namespace mox;
    // The request is built inside the lambda, so a refusal by requiredObject() also happens under
    // guarded().
    return guarded([&] { return getPartialGroup({session, requiredObject(session, instance), MOX_OP_GET}); });
}
