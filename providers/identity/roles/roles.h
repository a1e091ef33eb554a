// The platform's roles, for every class and method that reads or changes them.
#pragma once

#include <span>
#include <string>
#include <vector>

#include "core/kit/provider.h"
#include "platform/text/words.h"
#include "tarix/roles.h"

namespace mox {

constexpr Word<> permissionLetters[] = {
    {"N", RBAC_NONE}, {"O", RBAC_OBSERVE}, {"M", RBAC_MODIFY}, {"OM", RBAC_OBSERVE_MODIFY}};

constexpr size_t longestRoleName = sizeof(RbacRole::name) - 1;
constexpr size_t longestRoleDescription = sizeof(RbacRole::description) - 1;
constexpr size_t mostRoleClasses = RBAC_CLASS_SLOTS - 1;
constexpr char roleNameTooLong[] = "Role name should be 4-16 characters in length";

// The RBAC library's text for one of its codes.
std::string rbacMessage(int code);

// Adds an error to the operation, with a code of the RBAC library and its text.
void mox_vyxrbacErrorCode(MOX_Session*, MOX_Instance&, int32_t opcode, int code);

// Ends the request with such an error unless the code is 0.
inline void checkRbac(const ObjectRequest& request, int code)
{
    if (code == 0)
        return;
    mox_vyxrbacErrorCode(request.session, request.instance, request.opcode, code);
    fail(MOX_SUCCESS);
}

// Reads the role of that name, or all roles for NULL.
class StoredRoles {
public:
    explicit StoredRoles(const char* name);
    ~StoredRoles();
    StoredRoles(const StoredRoles&) = delete;
    StoredRoles& operator=(const StoredRoles&) = delete;

    int code() const { return status; } // 0 if they were read and, by name, the role exists
    std::span<const RbacRole> roles() const { return {records, status == 0 ? size_t(count) : 0}; }

private:
    RbacRole* records = nullptr;
    int count = 0;
    int status;
};

struct ClassPermission {
    std::string name;
    int32_t permission;
};
std::vector<ClassPermission> classesOf(const RbacRole&);

// Refuses to remove the description that a role has: the RBAC library would keep it and report success.
void requireNoDescription(const ObjectRequest&, const std::string& role, const mox_obj_err_t& refusal);

// A role as a request describes it. Its texts fit the library's record.
struct RoleRequest {
    std::string name;
    std::string description;
    std::vector<ClassPermission> classes;

    // Calls a function of the RBAC library with a record of the role, and returns its code.
    int sendTo(int (*call)(RbacRole*)) const;
    void classtolower();
};

} // namespace mox
