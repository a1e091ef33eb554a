// Which role may do what.
#pragma once

#include <cstdint>

struct MOX_ClassId;
struct MOX_Instance;

extern "C" {

// While set, plain requests are not verified.
extern int32_t LQAuthMode;

// 0 allowed. Operations are those of requests; the fabric id 255 stands for the chassis. The method
// is that of an Extrinsic request, else NULL.
[[nodiscard]] int verifyRbac(const MOX_ClassId*, int opcode, int userRole, int chassisRole, int fabricId,
                             const char* method);
[[nodiscard]] int verifyRbac_mox(const MOX_ClassId*, int opcode, int userRole, int chassisRole, int fabricId,
                                 const char* method);

// Not 0: the class is served in the chassis context, by logical switch 0.
[[nodiscard]] int isChassisAcess_mox(const MOX_Instance*, int opcode);

[[nodiscard]] int vyxRoleToRoleName(int role, char name[64]); // negative: no such role

// Whether the request's caller may use an option of a command: 0 when both agree. rbac_close ends the questions.
[[nodiscard]] int rbac_cli_opt_check(const char* command, const char* option);
[[nodiscard]] int rbac_context_type_handler(const char* command, const char* option);
void rbac_close(void);
// The same for a user-defined role, whose group id is above 700: not 0 when it may.
[[nodiscard]] int rbac_udrole_check_permission(int group, const char* command, const char* option);

} // extern "C"
