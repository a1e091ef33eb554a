#include "tests/layout/statements.h"

#include "tarix/isc.h"
#include "tarix/port_tracker.h"
#include "tarix/snmp.h"
#include "tarix/ts.h"

SIZE(IscRegistration, 64);
AT(IscRegistration, instance, 16);
AT(IscRegistration, kind, 60);

SIZE(IscRequest, 24);
AT(IscRequest, operation, 8);
AT(IscRequest, length, 12);
AT(IscRequest, data, 20);

SIZE(IscResponse, 24);
AT(IscResponse, status, 8);
AT(IscResponse, length, 12);
AT(IscResponse, data, 20);

SIZE(IscWait, 12);
AT(IscWait, response, 8);

FUNCTION(abll_get_list, void(void**, int32_t*, int32_t*));

SIZE(AgtCfgRecord, 10504);
SIZE(SnmpEngineIdEntry, 36);
AT(SnmpEngineIdEntry, length, 32);

SIZE(MibCapRow, 836);
AT(MibCapRow, name, 50);
AT(MibCapRow, mask, 156);
AT(MibCapRow, inAccessGateway, 172);
AT(MibCapRow, traps, 176);
SIZE(MibCapRow::Trap, 20);
AT(MibCapRow::Trap, bit, 4);
AT(MibCapRow::Trap, severity, 12);

SIZE(TsKeyEntry, 536);
