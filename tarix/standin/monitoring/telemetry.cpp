// Telemetry.
#include <cstdio>

#include "tarix/standin/call.h"
#include "tarix/standin/monitoring/telemetry_settings.h"
#include "tarix/standin/switch/settings.h"
#include "tarix/telemetry.h"

using namespace tarix;

int collection_config_remove_all(int32_t* status)
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    servedSwitch().part<TelemetryCollections>().names.clear();
    return *status = 0;
}

int telClearConfig(const char* setting, int)
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    model().part<TelemetrySettings>().values.erase(setting);
    return 0;
}

void tel_err2str(int16_t code, char text[128])
{
    const Call call(__func__);
    snprintf(text, 128, "Telemetry error %d", code);
}
