#include "tests/layout/statements.h"

#include "tarix/frame_log.h"
#include "tarix/logs.h"
#include "tarix/ras_catalogue.h"

SIZE(DiscardQuery, 32);
SIZE(DiscardRecord, 572);
AT(DiscardRecord, txPort, 12);
AT(DiscardRecord, rxPort, 24);
AT(DiscardRecord, source, 36);
AT(DiscardRecord, destinationEntity, 308);
SIZE(Discards, 686408);
AT(Discards, records, 8);
SIZE(DiscardStatus, 8);

SIZE(RasLogQuery, 64);
AT(RasLogQuery, count, 8);
AT(AuditConfiguration, classes, 12);
AT(AuditConfiguration, enabled, 64);
ROOM(AuditConfiguration, 68);
SIZE(QuietTime, 24);
AT(QuietTime, days, 14);

AT(RasMessage, severity, 12);
AT(RasMessage, name, 16);
SIZE(RasFilter, 16);
AT(RasFilter, id, 12);
SIZE(RasMessageKey, 12);
SIZE(RasModuleKey, 12);
SIZE(modlog_list, 336 * 8);
