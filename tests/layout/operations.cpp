/*
 * Checks at compile time the sizes and offsets of the host, ping and path records, so a shifted
 * member stops the build before any test runs.
 */
#include "tests/layout/statements.h"

#include "tarix/cfgupdown.h"
#include "tarix/fabric_probes.h"

SIZE(P2aHost, 1176);
AT(P2aHost, protocol, 768);
AT(P2aHost, slot, 780);
AT(P2aHost, request, 912);

AT(FcPingRequest, destinationWwn, 16);
AT(FcPingRequest, flags, 32);
SIZE(FcPingStatistics, 32);
AT(FcPingStatistics, sent, 4);
AT(FcPingReply, zoning, 2);
AT(FcPingReply, destination, 36);

SIZE(PathInfoRequest, 48);
AT(PathInfoRequest, hopLimit, 28);
AT(PathInfoRequest, timeout, 36);
