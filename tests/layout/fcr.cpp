#include "tarix/isw_config.h"
#include "tarix/isw_fabrics.h"
#include "tests/layout/statements.h"

// ---- tarix/isw.h
AT(IswList<IswRoute>, records, 4);
SIZE(ExPortConfig, 76);
AT(ExPortConfig, edgeFabricId, 2);
AT(ExPortConfig, resourceTimeout, 4);
AT(ExPortConfig, frontWwn, 13);
AT(ExPortConfig, frontState, 24);
AT(ExPortConfig, pidFormat, 32);
AT(ExPortConfig, interopMode, 44);
AT(ExPortConfig, authentication, 48);
AT(ExPortConfig, neighbourNodeWwn, 52);
AT(ExPortConfig, domainOffset, 68);
AT(ExPortConfig, portCost, 72);
SIZE(ExPort, 80);
AT(ExPort, port, 76);
SIZE(IswRoute, 280);
AT(IswRoute, cost, 10);
AT(IswRoute, fabricName, 84);
AT(IswRoute, ipv4, 216);
AT(IswRoute, port, 244);
SIZE(IswSlotPort, 8);
SIZE(LsanTag, 16);
AT(LsanTag, text, 4);
SIZE(LsanTagList, 132);
ROOM(EdgeNeighbour, 72);
AT(EdgeNeighbour, switchName, 8);
ROOM(IswEdge, 24);
AT(IswEdge, switchWwn, 8);
AT(IswEdge, portWwn, 16);

// ---- tarix/isw_config.h
SIZE(IswAlias, 36);
AT(IswAlias, name, 4);
SIZE(IswAliasRequest, 40);
AT(IswAliasRequest, alias, 4);
SIZE(IswProxySlot, 16);
AT(IswProxySlot, wwn, 2);
AT(IswProxySlot, slot, 12);
SIZE(IswTranslateDomain, 24);
AT(IswTranslateDomain, domain, 5);
AT(IswTranslateDomain, ownerDomain, 8);
AT(IswTranslateDomain, flags, 20);
SIZE(IswStaleDomain, 12);
AT(IswStaleDomains, fabricId, 4);
AT(IswStaleDomains, domains, 8);
AT(IswStaleOwner, domain, 8);

// ---- tarix/isw_fabrics.h
SIZE(IswRouter, 8);
AT(IswRouter, domain, 4);
SIZE(IswResources, 9748);
AT(IswResources, proxyDevices, 20);
AT(IswResources, nrPorts, 4884);
SIZE(IswLsanZone, 4076);
AT(IswLsanZone, fabricId, 72);
AT(IswLsanZone, members, 76);
SIZE(IswLsanDevice, 44);
AT(IswLsanDevice, physicalFabricId, 10);
AT(IswLsanDevice, state, 20);
AT(IswLsanDevice, nodeWwn, 28);
SIZE(IswListedPort, 12);
AT(IswListedPort, type, 11);
SIZE(IswModules, 1816);
AT(IswModules, count, 8);
AT(IswModules, modules[0].first, 24);
AT(IswModules, modules[1].end, 192);
SIZE(IswPortKey, 16);
ROOM(IswPhantomPort, 88);
AT(IswPhantomPort, localPort, 8);
AT(IswPhantomPort, state, 20);
AT(IswPhantomPort, type, 28);
AT(IswPhantomPort, cost, 40);
AT(IswPhantomPort, classOfService, 80);
AT(IswPhantomPort, address, 84);
SIZE(IswAttachedPort, 24);
AT(IswAttachedPort, port, 16);
