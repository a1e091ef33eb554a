// The limits of the monitoring suite.
#include "providers/monitoring/settings/classes.h"

#include "core/kit/provider.h"
#include "tarix/md_policies.h"

namespace mox {
namespace {

// Answers reads of the suite's limits from a table that gives each property its value. The group
// limit is the exception to the constants: it is taken from md_globals[0] when the request runs,
// so it can differ between requests.
constexpr PropertyRule<> rules[] = {
    {PELKLIMIT_MAXPOLICY, [](PropertyGet& get) { get.value(20); }},
    {PELKLIMIT_MAXUDRULES, [](PropertyGet& get) { get.value(500); }},
    {PELKLIMIT_MAXRORINPOLICY, [](PropertyGet& get) { get.value(50); }},
    {PELKLIMIT_MAXRULEINPOLICY, [](PropertyGet& get) { get.value(550); }},
    {PELKLIMIT_MAXUDGROUPS, [](PropertyGet& get) { get.value(md_globals[0]); }},
};

} // namespace

MOX_Result mox_GetPELKLimitInstance(MOX_Session* session, const uint8_t*, MOX_Instance* instance)
{
    PropertyGet get(session, *instance);
    return getProperties(get, rules);
}

} // namespace mox
