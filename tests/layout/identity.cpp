#include "tests/layout/statements.h"

#include "tarix/fcsp.h"
#include "tarix/login.h"
#include "tarix/passwords.h"
#include "tarix/rbac.h"
#include "tarix/roles.h"
#include "tarix/security.h"

SIZE(SecAcctRecord, 1192);
AT(SecAcctRecord, locked, 24);
AT(SecAcctRecord, home, 152);
AT(SecAcctRecord, accessEnd, 1188);

SIZE(RbacObject, 4240);
AT(RbacObject, properties, 20);
AT(RbacObject, operationErrorOpcode, 4188);
AT(RbacObject, newKeys, 4228);
AT(RbacObject, audit, 4236);
AT(RbacProperty, property, 8);

SIZE(RbacClassEntry, 68);
SIZE(RbacRole, 100);
AT(RbacRole, description, 17);
AT(RbacRole, systemDefined, 88);
AT(RbacRole, classCount, 96);
SIZE(RbacCommand, 132);
AT(RbacCommand, permission, 128);
SIZE(RbacClass, 76);
AT(RbacClass, commands, 68);
SIZE(RbacValue, 16);
AT(RbacValue, roleName, 8);
AT(RbacValue, permission, 12);

SIZE(SecPwdCfg, 92);
AT(SecPwdCfg, userName, 72);
AT(SecPwdCfg, expire, 80);
AT(SecPwdCfg, adminLockOutConsole, 88);
SIZE(SecPwdHashCfg, 8);
SIZE(SecUserPwdHash, 8);

SIZE(secRadConf_t, 28);
AT(secRadConf_t, encryption, 25);
SIZE(secLdapConf_t, 40);
AT(secLdapConf_t, port, 12);
AT(secLdapConf_t, reserved, 24);
AT(secLdapConf_t, tlsMode, 36);
SIZE(secAuthconfReq_t, 8);
static_assert(std::is_array_v<decltype(secRadiusErrMsg)>);
static_assert(std::is_array_v<decltype(secLdapErrMsg)>);
static_assert(std::is_array_v<decltype(secTacacsErrMsg)>);
static_assert(std::is_array_v<decltype(secAuthErrMsg)>);

AT(LdapRoleEntry, ldapRole, 8);
AT(LdapRoleEntry, homeFabric, 20);
AT(LdapRoleEntry, chassisRole, 24);
SIZE(LdapRoleAttributes, 20);
AT(LdapRoleAttributes, chassisRole, 16);

SIZE(AuthPeer, 24);
