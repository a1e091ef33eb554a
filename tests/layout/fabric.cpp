#include "tarix/ad.h"
#include "tarix/ct.h"
#include "tarix/fspf.h"
#include "tarix/name_server.h"
#include "tarix/zone_transaction.h"
#include "tests/layout/statements.h"

// ---- tarix/ad.h
AT(AdMembers, portCount, 80);
AT(AdMembers, ports, 92);
AT(AdMembers, switches, 100);
SIZE(AdRequest, 64);
AT(AdRequest, switches, 12);

// ---- tarix/ct.h
AT(CtUnit, frameHeader, 4);
AT(CtUnit, header, 12);
AT(CtUnit, payload, 20);
AT(CtUnit, frameType, 32);

// ---- tarix/fspf.h
SIZE(FspfDomain, 80);
AT(FspfDomain, outPorts, 20);
SIZE(FspfRoutes::Route, 236);
AT(FspfRoutes::Route, inPorts, 4);
SIZE(FspfRoutes, 3788);
AT(FspfRoutes, routes, 12);
ROOM(FspfErrors, 108);
AT(FspfErrors, domainsLeft, 8);
AT(FspfErrors, logicalIslRestricted, 76);

// ---- tarix/name_server.h
SIZE(NsSymbolicName, 256);
SIZE(NsDevice, 620);
AT(NsDevice, portWwn, 4);
AT(NsDevice, nodeName, 276);
AT(NsDevice, classesOfService, 556);
AT(NsDevice, fabricPortWwn, 608);
AT(NsDevice, deviceType, 616);
SIZE(NsEntry, 628);
SIZE(nsEntryInternal, 812);
#pragma GCC diagnostic ignored "-Winvalid-offsetof" // the record has a base
AT(nsEntryInternal, portIndex, 620);
AT(nsEntryInternal, flags, 628);
AT(nsEntryInternal, registration, 768);
AT(nsEntryInternal, permanentPortWwn, 801);

// ---- tarix/zone_transaction.h
ROOM(ZoneTransaction, 8);
AT(ZoneTransaction, isAbortable, 4);
