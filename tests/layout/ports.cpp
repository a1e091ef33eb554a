/*
 * Fixes the layout of the media, port and trunk records while compiling, in one section for each
 * header of the library. Nothing here runs or produces data. The sections do not depend on one
 * another, so a failed statement points at the one member or size that moved.
 */
#include "tarix/gbic.h"
#include "tarix/port_address.h"
#include "tarix/port_config.h"
#include "tarix/port_health.h"
#include "tarix/port_link.h"
#include "tarix/trunk.h"
#include "tests/layout/statements.h"

// ---- tarix/gbic.h
SIZE(MediaRecord, 176);
AT(MediaRecord, transitions, 4);
AT(MediaRecord, lowWarnings, 9);
AT(MediaRecord, identification, 16);
AT(MediaRecord, temperature, 156);
AT(MediaRecord, rxPower, 172);
ROOM(MediaHealthTable, 14404);
AT(MediaHealthTable, state, 4);
AT(MediaHealthTable, diagnostics, 7204);

// ---- tarix/port_health.h
SIZE(PortSample, 88);
AT(PortSample, state, 8);
AT(PortSample, totalTime, 16);
AT(PortSample, downTime, 28);
// An offset inside element 1 also holds the size of element 0, which a statement about element 0
// would miss.
AT(PortSample, times[1].up, 44);
AT(PortSamples, ports, 4);
AT(PortHardwareHealth, count, 4);
AT(PortHardwareHealth, ports[0].port, 12);
AT(PortHardwareHealth, ports[0].state, 32);
// Together with ports[0].port at 12 this sets the distance between two ports to 60 - 12 = 48
// bytes.
AT(PortHardwareHealth, ports[1].port, 60);
SIZE(PeerBeaconRequest, 24);
AT(PeerBeaconRequest, frequency, 16);
AT(PeerBeaconRequest, colours, 17);

// ---- tarix/port_link.h
ROOM(PortBufferUsage, 280);
AT(PortBufferUsage, allocated, 8);
AT(PortBufferUsage, reserved, 20);
AT(PortBufferUsage, averageTx, 32);
AT(PortBufferUsage, ports, 52);

// ---- tarix/port_config.h
SIZE(PortConfigText, 648);
AT(PortConfigText, text, 4);
SIZE(DportRequest, 36);
AT(DportRequest, ports, 4);
AT(DportRequest, dwdm, 30);
AT(DportRequest, port, 32);
SIZE(DportReply, 16);

// ---- tarix/port_address.h
SIZE(PortAreas, 1028);
AT(PortAreas, areas[1].area, 8);

// ---- tarix/trunk.h
SIZE(TrunkEntry, 8);
AT(TrunkInfo, count, 64);
SIZE(TrunkAreaNotice, 20);
SIZE(TrunkPerfRecord, 136);
AT(TrunkPerfRecord, members, 8);
// The members take the bytes from 8 up to here, 64 in all.
AT(TrunkPerfRecord, memberCount, 72);
AT(TrunkPerfRecord, bandwidth, 80);
AT(TrunkPerfRecord, txThroughput, 104);
AT(TrunkPerfRecord, capacity, 128);
