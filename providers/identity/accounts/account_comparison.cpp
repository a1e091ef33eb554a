// Whether a Set asks for anything that the account is not already.
#include "platform/log.h"
#include "platform/text/values.h"
#include "providers/identity/accounts/account_change.h"
#include "providers/identity/accounts/classes.h"

namespace mox {
namespace {

bool isSame(const AccountChange& change, std::string_view stored, std::string_view wanted)
{
    if (stored == wanted)
        return true;
    MOX_LOG(6, "Property mismatch %s : [%s] [%s]\n", change.descriptor().restName, std::string(stored).c_str(),
            std::string(wanted).c_str());
    return false;
}

bool isSameText(const AccountChange& change, const char* stored)
{
    return isSame(change, stored ? stored : "", change.text());
}

bool isSameNumber(const AccountChange& change, int32_t stored)
{
    const auto wanted = static_cast<int32_t>(change.integer());
    if (stored != wanted)
        MOX_LOG(6, "Property mismatch %s : [%d] [%d]\n", change.descriptor().restName, stored, wanted);
    return stored == wanted;
}

bool isSameTime(const AccountChange& change, int32_t stored)
{
    return (stored == 0 && change.text().empty()) || isSame(change, accessTime(stored), change.text());
}

bool isSameChassisRole(const AccountChange& change, const SecAcctRecord& stored)
{
    const int32_t held = stored.vfRoles[chassisRole];
    if (!stored.vfMode)
        return false;
    if (change.text().empty())
        return held == -1;
    return held != -1 && held == secAcctGetGIDFromRole(strToLowerCase(change.text()).c_str());
}

struct Comparison {
    int32_t index;
    bool (*isSame)(const AccountChange&, const SecAcctRecord& stored);
};
using Change = const AccountChange&;
using Stored = const SecAcctRecord&;

constexpr Comparison comparisons[] = {
    {USERCONFIG_ROLE, [](Change change, Stored stored) { return isSameText(change, stored.role); }},
    {USERCONFIG_DESCRIPTION, [](Change change, Stored stored) { return isSameText(change, stored.description); }},
    {USERCONFIG_STATUS, [](Change change, Stored stored) { return isSameNumber(change, stored.enabled); }},
    {USERCONFIG_PROMPTCHANGE,
     [](Change change, Stored stored) { return isSameNumber(change, stored.passwordChangeEnforced); }},
    {USERCONFIG_LOCKED, [](Change change, Stored stored) { return isSameNumber(change, stored.locked); }},
    {USERCONFIG_HOMEAD, [](Change change, Stored stored) { return isSameNumber(change, stored.home); }},
    {USERCONFIG_VFROLELIST, [](Change change, Stored stored) { return change.hasSameRoles(stored); }},
    {USERCONFIG_CHASSISACCESS, isSameChassisRole},
    {USERCONFIG_ACCESSSTARTTIME, [](Change change, Stored stored) { return isSameTime(change, stored.accessStart); }},
    {USERCONFIG_ACCESSENDTIME, [](Change change, Stored stored) { return isSameTime(change, stored.accessEnd); }},
};

} // namespace

bool AccountChange::isAsStored(const SecAcctRecord& stored)
{
    for (const auto& each : instance.properties) {
        property = each.get();
        if (descriptor().isKey || descriptor().access == MOX_READ)
            continue;
        const auto* comparison = findRule(comparisons, descriptor().index);
        if (!comparison || !comparison->isSame(*this, stored))
            return false;
    }
    MOX_LOG(6, "The requested properties are same as of the account\n");
    return true;
}

} // namespace mox
