#include "moxd/owners.h"

#include <algorithm>
#include <cstring>
#include <string_view>

#include "core/requests/roles.h"

namespace moxd {

bool isAdministrator(const MOX_AsyncRecord& record)
{
    const std::string_view role = record.environment.role;
    return role == "admin" || role == "root";
}

bool isSameSender(const MOX_AsyncRecord& one, const MOX_AsyncRecord& other)
{
    return strcmp(one.environment.userName, other.environment.userName) == 0 &&
           strcmp(one.environment.role, other.environment.role) == 0;
}

bool belongsTo(const MOX_AsyncRecord& request, const MOX_AsyncRecord& asker)
{
    return request.context.logicalSwitch == asker.context.logicalSwitch &&
           (isSameSender(request, asker) || isAdministrator(asker));
}

bool mayAbort(const MOX_AsyncRecord& request, const MOX_AsyncRecord& asker)
{
    if (!belongsTo(request, asker))
        return false;
    // Under one name a front end may send the requests of several users, whom their rights tell apart.
    const bool hasSameName = strcmp(request.environment.userName, asker.environment.userName) == 0;
    const bool hasSameTable = mox::isFilled(asker.roleTable) && std::ranges::equal(request.roleTable, asker.roleTable);
    if (hasSameName && (hasSameTable || asker.context.hasRights == MOX_NO_RIGHTS_GIVEN))
        return true;
    return mox::hasRightsOf(asker.roleTable, mox::rightsOf(asker), request);
}

} // namespace moxd
