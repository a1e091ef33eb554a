/*
 * States sizes and offsets of the records for extension, Ethernet, port channel and FCoE settings
 * and counters, with the types of two functions. Where one record lies inside another, a change to
 * the inner one also shows in the numbers of the outer one.
 */
#include "tests/layout/statements.h"

#include "tarix/esm.h"
#include "tarix/esm_ip.h"
#include "tarix/ethernet_port.h"
#include "tarix/fcoe.h"
#include "tarix/fcoe_config.h"
#include "tarix/ge_port.h"
#include "tarix/ge_state.h"
#include "tarix/lacp.h"
#include "tarix/ucid.h"

// ---- The extension manager

SIZE(EsmPortConfig, 128);
AT(EsmPortConfig, kind, 8);
AT(EsmPortConfig, speed, 20);
AT(EsmPortConfig, fecMode, 67);
AT(EsmPortConfig, protocol, 84);
AT(EsmPortConfig, validMask, 120);
SIZE(esm_ipaddr_rec, 104);
AT(esm_ipaddr_rec, unassigned, 38);
AT(esm_ipaddr_rec, vlan, 44);
AT(esm_ipaddr_rec, mtu, 48);
AT(esm_ipaddr_rec, status, 52);
AT(esm_ipaddr_rec, mask, 80);
SIZE(esm_iproute_rec, 88);
AT(esm_iproute_rec, unassigned, 8);
AT(esm_iproute_rec, dp, 14);
AT(esm_iproute_rec, status, 24);
AT(esm_iproute_rec, address, 40);
AT(esm_iproute_rec, gateway, 72);
SIZE(EsmPathProbe, 176);
AT(EsmPathProbe, node, 8);
AT(EsmPathProbe, uport, 12);
AT(EsmPathProbe, size, 52);
AT(EsmPathProbe, l2cos, 58);
AT(EsmPathProbe, options, 112);
AT(EsmPathReply, attempts, 116);
AT(EsmPathReply, mtu, 164);

// ---- Ports

ROOM(EthernetCounters, 136);
AT(EthernetCounters, pauseTimes, 104);
ROOM(GePortConfig, 4);
SIZE(GePortStatistics, 160);
AT(GePortStatistics, port, 2);
AT(GePortStatistics, mac, 8);
// The counters take the 144 bytes stated for GeCounters below: 16 plus 144 gives the 160 of the
// whole record.
AT(GePortStatistics, counters, 16);
SIZE(GeTraffic, 52);
AT(GeTraffic, pauseFrames, 48);
SIZE(GeCounters, 144);
AT(GeCounters, errors.fifoOverflow, 140);
FUNCTION(fgePortCfgGet, void(SwitchHandle, int, GePortConfig*, int));
FUNCTION(IsESMCapableFCIPSwitch, int(uint32_t));

// ---- The Ethernet service, port channels and FCoE

SIZE(UcidError, 40);
AT(UcidError, source, 12);
SIZE(UcidMembership, 120);
AT(UcidMembership, shortTimeout, 8);
AT(UcidMembership, interface, 16);
// The interface has 56 bytes, from 16 to 72, and the channel at most 40, from 72 to 112.
AT(UcidMembership, channel, 72);
AT(UcidMembership, hasTimeout, 112);
// An odd size is possible only with an alignment of one byte, so in an array the records follow
// each other every 49 bytes.
SIZE(LacpMember, 49);
SIZE(LagCounters, 168);
AT(LagCounters, in.multicast, 32);
AT(LagCounters, out.frames, 80);
AT(LagCounters, out.pause, 136);
AT(LagCounters, jabbers, 164);
SIZE(FcoeFabricMapConfig, 72);
AT(FcoeFabricMapConfig, vlan, 36);
AT(FcoeFabricMapConfig, keepAliveTimeout, 56);
ROOM(FcoeTransaction, 4);
