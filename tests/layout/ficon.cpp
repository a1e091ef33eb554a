#include "tarix/ficu.h"
#include "tarix/ficu_cup.h"
#include "tests/layout/statements.h"

// ---- tarix/ficu_cup.h
ROOM(FicuHandle, 4);
SIZE(FicuResponse, 156);
AT(FicuResponse, text, 24);
SIZE(FicuAlerts, 52);
AT(FicuAlerts, reserved, 48);
SIZE(FicuAlertRequest, 12);
AT(FicuAlertRequest, client, 8);
ROOM(FicuAllegiance, 8);
AT(FicuAllegiance, startTime, 4);
SIZE(FicuPdcm, 32);
SIZE(FicuPortNames, 9224);
AT(FicuPortNames, entries[0].port, 12);
AT(FicuPortNames, entries[1].name, 52);
SIZE(FicuConfiguration::Port, 64);
AT(FicuConfiguration::Port, pdcm, 4);
AT(FicuConfiguration::Port, name, 36);
SIZE(FicuConfiguration, 16456);
AT(FicuConfiguration, codePage, 4);
AT(FicuConfiguration, description, 21);
AT(FicuConfiguration, switchName, 46);
AT(FicuConfiguration, ports, 72);

// ---- tarix/ficu.h
SIZE(FicuPortNotice, 28);
AT(FicuPortNotice, port, 16);
AT(FicuPortNotice, reserved, 20);
