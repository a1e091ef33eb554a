/*
 * Checks at compile time the records for the port log, the release, routing and delays.
 */
#include "tests/layout/statements.h"

#include "tarix/portlog.h"
#include "tarix/product.h"
#include "tarix/routing.h"

SIZE(PortLogRequest, 12);
AT(PortLogRequest, size, 8);

AT(ReleaseInfo, version, 36);
ROOM(ReleaseInfo, 164);

SIZE(RouteCapabilities, 272);
AT(RouteCapabilities, current, 6);
AT(RouteCapabilities, count, 8);
AT(RouteCapabilities, option, 12);
AT(RouteCapabilities, policies[0].id, 20);
AT(RouteCapabilities, policies[0].supported, 28);
AT(RouteCapabilities, policies[1].id, 36);

AT(IodDelays, entries[0].delay, 12);
// The whole element is named here, so this is the start of entry 1, right behind the delay at 12.
AT(IodDelays, entries[1], 16);
