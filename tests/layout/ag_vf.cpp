/*
 * States the byte sizes of records for Access Gateways and logical switches, the offsets of their
 * members and the type of one function. The numbers belong together: a member that grows moves
 * those behind it and can change the size.
 */
#include "tests/layout/statements.h"

#include "tarix/ag.h"
#include "tarix/ls_mgr.h"
#include "tarix/msag.h"

// ---- Access Gateway

SIZE(AgPortList, 8);
AT(AgPortList, ports, 4);
AT(AgNPortInfo, address, 4);
AT(AgNPortInfo, online, 28);
AT(AgNPortInfo, staticFPorts, 40);
AT(AgNPortInfo, configuredFPortCount, 46);
AT(AgNPortInfo, attachedPortWwn, 48);
AT(AgNPortInfo, fabricName, 64);
AT(AgNPortInfo, attachedSwitchName, 84);
AT(AgNPortInfo, attachedPort, 596);
AT(AgFPortInfo, address, 4);
AT(AgFPortInfo, online, 28);
AT(AgFPortInfo, nPorts, 36);
AT(AgFPortInfo, loginExceeded, 44);
SIZE(AgFPortInfo::NPorts, 3);
SIZE(AgPortGroup, 92);
AT(AgPortGroup, name, 12);
AT(AgPortGroup, modes, 76);
AT(AgPortGroup, fPorts, 84);
SIZE(AgDevice, 24);
AT(AgDevices, devices, 8);
SIZE(AgAllowedDevices, 12);
AT(AgAllowedDevices, wwns, 8);
SIZE(AgWwnMapping, 36);
AT(AgWwnMapping, currentNPort, 32);

// ---- The Access Gateways of the fabric

SIZE(MsGatewayList, 12);
AT(MsGatewayList, gateways, 4);
SIZE(MsGateway, 1128);
AT(MsGateway, ipv4, 265);
// The offsets 265, 521 and 776 leave 256 bytes for ipv4 but at most 255 for ipv6.
AT(MsGateway, ipv6, 521);
AT(MsGateway, firmware, 776);
AT(MsGateway, switchType, 1068);
AT(MsGateway, edgeCount, 1100);
AT(MsGateway, edges, 1120);
SIZE(MsGatewayFPort, 16);
AT(MsGatewayFPort, portWwn, 8);
AT(MsGatewayEdge, linksSize, 264);
AT(MsGatewayEdge, links, 268);

// ---- Logical switches

SIZE(MOX_LsStatus, 2072);
AT(MOX_LsStatus, slot, 8);
AT(MOX_LsStatus, reason, 16);
AT(MOX_LsStatus, detail, 24);
SIZE(MOX_LsPortSet, 1804);
AT(MOX_LsPortSet, port, 4);
SIZE(MOX_LsMembership, 3612);
// From 4 to 3612 there are 3608 bytes, which is exactly two records of 1804, the size of
// MOX_LsPortSet.
AT(MOX_LsMembership, records, 4);
FUNCTION(ls_mgr_get_bs_info, void(MOX_LsInfo*));
