#include "core/requests/document_user.h"

#include <memory>

#include "core/objects/instance.h"
#include "core/requests/execute.h"
#include "platform/allocated.h"
#include "tarix/geps.h"
#include "tarix/rbac.h"
#include "tarix/security.h"

namespace mox {

DocumentUser::DocumentUser(const char* authId) : name(orEmpty(geps_name())), effectiveName(orEmpty(geps_eff_name()))
{
    int length = 0;
    const std::unique_ptr<char, decltype(&sec_mem_free)> credentials(sec_mem_base64decode(authId, &length),
                                                                     sec_mem_free);
    if (!credentials)
        throw Failure{notAuthorized()};
    const std::string_view text(credentials.get(), length);
    const std::string user(text.substr(0, text.find(':')));
    gset_name(user.c_str());
    gset_eff_name(user.c_str());
}

DocumentUser::~DocumentUser()
{
    gset_name(name.c_str());
    gset_eff_name(effectiveName.c_str());
}

CallerRole::CallerRole() : before(orEmpty(geps_role()))
{
}

CallerRole::CallerRole(const MOX_AuthInfo& rights) : CallerRole()
{
    char name[64] = "";
    const bool hasRole = rights.userRole >= 0 && vyxRoleToRoleName(rights.userRole, name) >= 0;
    gset_role(hasRole ? name : "");
}

CallerRole::~CallerRole()
{
    gset_role(before.c_str());
}

} // namespace mox
