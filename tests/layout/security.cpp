/*
 * Fixes at compile time the layout of the policy, distribution, IP filter and IPsec records, and
 * the signatures of two functions that are called with them or beside them.
 */
#include "tests/layout/statements.h"

#include "tarix/acl.h"
#include "tarix/crypto.h"
#include "tarix/distribution.h"
#include "tarix/ipfilter.h"
#include "tarix/ipsec.h"

AT(AclTransaction, owner, 4);
ROOM(AclTransaction, 8);

SIZE(ConfigSavedFile, 8);
AT(CpVersion, patchNumber, 2);
ROOM(CpVersion, 3);
FUNCTION(configSave, void(const ConfigSavedFile*));
FUNCTION(IsFipsSupportedFCIPSwitch, int(const char*));

SIZE(DistGateway, 284);
AT(DistGateway, wwn, 260);
SIZE(DistRequest, 1080);
AT(DistRequest, databaseCount, 1028);
AT(DistRequest, gateways, 1076);
SIZE(DistChassis, 56);
AT(DistChassis, domain, 44);
AT(DistChassis, capabilities, 52);

SIZE(IpfPolicy, 56);
AT(IpfPolicy, ruleCount, 52);
// 110 is no multiple of 4, so in an array every second rule starts off a 4-byte boundary.
SIZE(IpfRule, 110);
AT(IpfRule, protocol, 2);
AT(IpfRule, destination, 60);
ROOM(IpfTransaction, 4);

SIZE(EsmIpsecPolicy, 416);
AT(EsmIpsecPolicy, processor, 32);
