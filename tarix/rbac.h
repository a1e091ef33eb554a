// Role-based access control (RBAC) of requests and commands.
#pragma once

#include <cstdint>

struct MOX_ClassId;
struct MOX_Instance;

extern "C" {

// Not 0: plain XML requests are not verified.
extern int32_t LQAuthMode;

// 0: allowed. The opcode is a MOX_Opcode. Fabric id 255 stands for the chassis. `method` is the name of an Extrinsic
// method, else NULL.
[[nodiscard]] int verifyRbac(const MOX_ClassId*, int opcode, int userRole, int chassisRole, int fabricId,
                             const char* method);
[[nodiscard]] int verifyRbac_mox(const MOX_ClassId*, int opcode, int userRole, int chassisRole, int fabricId,
                                 const char* method);

// Not 0: the class is served in the chassis context, by logical switch 0.
[[nodiscard]] int isChassisAcess_mox(const MOX_Instance*, int opcode);

[[nodiscard]] int vyxRoleToRoleName(int role, char name[64]); // negative: no such role

// The sender of the request may use an option of a command when both functions return 0. Call rbac_close afterwards.
[[nodiscard]] int rbac_cli_opt_check(const char* command, const char* option);
[[nodiscard]] int rbac_context_type_handler(const char* command, const char* option);
void rbac_close(void);
// The same for a user-defined role, which has a group id above 700. Not 0: allowed.
[[nodiscard]] int rbac_udrole_check_permission(int group, const char* command, const char* option);

} // extern "C"
