// Role-based access control (RBAC) of requests and commands.
#pragma once

#include <mox/class.h>

#include "tarix/list.h"

extern "C" {

// An object, as the RBAC library reads it. What it does not need for its decision can be empty.
struct RbacObject {
    const MOX_ClassEntry* classEntry;
    uint8_t targetWwn[8];
    int32_t isLocal; // the target is this switch
    int32_t keyCount;
    List* properties; // of RbacProperty
    List* propertyErrors;
    mox_obj_err_t operationError;
    mox_obj_err_t objectError;
    int32_t operationErrorOpcode;
    List associations;
    List* newKeys;
    int32_t restOperation; // -1, or from 16 for REST requests
    const void* audit;
};

struct RbacProperty {
    ListNode links;
    const MOX_Property* property;
};

// Not 0: plain XML requests are not verified.
extern int32_t LQAuthMode;

// 0: allowed. The opcode is a MOX_Opcode. Fabric id 255 stands for the chassis. `method` is the name of an Extrinsic
// method, else NULL.
[[nodiscard]] int verifyRbac(const MOX_ClassId*, int opcode, int userRole, int chassisRole, int fabricId,
                             const char* method);
[[nodiscard]] int verifyRbac_mox(const MOX_ClassId*, int opcode, int userRole, int chassisRole, int fabricId,
                                 const char* method);

// Not 0: the class is served in the chassis context, by logical switch 0.
[[nodiscard]] int isChassisAcess_mox(const RbacObject*, int opcode);

[[nodiscard]] int vyxRoleToRoleName(int role, char name[64]); // negative: no such role

// The sender of the request may use an option of a command when both functions return 0. Call rbac_close afterwards.
[[nodiscard]] int rbac_cli_opt_check(const char* command, const char* option);
[[nodiscard]] int rbac_context_type_handler(const char* command, const char* option);
void rbac_close(void);
// The same for a user-defined role, which has a group id above 700. Not 0: allowed.
[[nodiscard]] int rbac_udrole_check_permission(int group, const char* command, const char* option);

} // extern "C"
