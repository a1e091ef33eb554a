// Whether a Set asks for anything that the account is not already.
#include <array>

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
    MOX_LOG(Trace, "Property mismatch %s : [%s] [%s]", change.descriptor().restName, std::string(stored).c_str(),
            std::string(wanted).c_str());
    return false;
}

bool isSameText(const AccountChange& change, const char* stored)
{
    return isSame(change, orEmpty(stored), change.text());
}

bool isSame(const AccountChange& change, int32_t stored, int32_t wanted)
{
    if (stored != wanted)
        MOX_LOG(Trace, "Property mismatch %s : [%d] [%d]", change.descriptor().restName, stored, wanted);
    return stored == wanted;
}

bool isSameNumber(const AccountChange& change, int32_t stored)
{
    return isSame(change, stored, static_cast<int32_t>(change.integer()));
}

bool isSameTime(const AccountChange& change, int32_t stored)
{
    return (stored == 0 && change.text().empty()) || isSame(change, accessTime(stored), change.text());
}

bool lacksFabricRoles(const AccountChange& change)
{
    if (hasFabricRoles())
        return false;
    MOX_LOG(Trace, "VF is Disabled,Property mismatch %s", change.descriptor().restName);
    return true;
}

// Does not check that the entries are role ids: this is checked when the lists differ and the change is made.
bool isSameRoleList(const AccountChange& change, const SecAcctRecord& stored)
{
    if (lacksFabricRoles(change))
        return false;
    const auto entries = listedEntries(*change.property);
    if (entries.empty())
        return true;
    std::array<int32_t, 256> wanted;
    wanted.fill(MOX_NO_ROLE);
    for (const auto& each : entries) {
        const RoleEntry entry(each);
        if (entry.group < 0)
            change.check(SEC_ACCT_NO_SUCH_ROLE);
        if (!entry.fabrics)
            change.check(SEC_ACCT_BAD_FABRIC_LIST);
        FabricIds listed;
        change.check(mox_secAcctGetVFList(*entry.fabrics, entry.group, wanted, listed));
    }
    for (int32_t fabric = 1; fabric <= lastFabric; ++fabric) {
        if (stored.vfRoles[fabric] != wanted[fabric]) {
            MOX_LOG(Trace, "Property mismatch %s at %d : [%d] [%d]", change.descriptor().restName, fabric,
                    stored.vfRoles[fabric], wanted[fabric]);
            return false;
        }
    }
    return true;
}

bool isSameChassisRole(const AccountChange& change, const SecAcctRecord& stored)
{
    if (lacksFabricRoles(change))
        return false;
    const int32_t held = stored.vfRoles[MOX_CHASSIS_ENTRY];
    if (change.text().empty())
        return held == MOX_NO_ROLE;
    setText(*change.property, strToLowerCase(change.text()));
    if (held == MOX_NO_ROLE)
        return isSame(change, "", change.text());
    return isSame(change, held, secAcctGetGIDFromRole(change.property->value.string));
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
    {USERCONFIG_VFROLELIST, isSameRoleList},
    {USERCONFIG_CHASSISACCESS, isSameChassisRole},
    {USERCONFIG_ACCESSSTARTTIME, [](Change change, Stored stored) { return isSameTime(change, stored.accessStart); }},
    {USERCONFIG_ACCESSENDTIME, [](Change change, Stored stored) { return isSameTime(change, stored.accessEnd); }},
};

} // namespace

bool AccountChange::compareUserConfigProperty()
try {
    const auto stored = readStored();
    for (const auto& each : instance.properties) {
        property = each.get();
        if (descriptor().isKey || descriptor().access == MOX_READ)
            continue;
        const auto* comparison = findRule(comparisons, descriptor().index);
        if (!comparison) { // such as the password, which a Set cannot change
            MOX_LOG(Failure, "%s", extraParameters);
            refuse(extraParameters);
        }
        if (!comparison->isSame(*this, *stored)) {
            MOX_LOG(Trace, "Proceed with Set as requested properties are NOT same as of the account");
            return false;
        }
    }
    MOX_LOG(Trace, "The requested properties are same as of the account");
    return true;
} catch (const Failure&) {
    MOX_LOG(Trace, "Error in compare properties routine");
    throw;
}

} // namespace mox
