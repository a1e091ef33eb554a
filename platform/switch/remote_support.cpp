#include "platform/switch/remote_support.h"

#include <cstdio>
#include <new>
#include <string>

#include "platform/allocated.h"
#include "platform/services.h"
#include "platform/switch/configuration.h"
#include "tarix/config.h"

using namespace mox;

namespace {

template <typename Value>
bool store(const char* key, const Value& value)
{
    if (storeConfig(key, value) >= 0)
        return true;
    printf("ConfigSet failed for %s\n", key);
    return false;
}

int32_t commit()
{
    return configUpdate() < 0 ? -1 : 0;
}

} // namespace

int32_t setDeviceKey(const char* key)
try {
    return key && store("mox.rmsv.devicekey", std::string(key)) ? commit() : -1;
} catch (const std::bad_alloc&) {
    return -1;
}

int32_t setReportInterval(int32_t interval)
{
    return store("mox.rmsv.interval", interval) ? commit() : -1;
}

int32_t getReportInterval(void)
{
    return configInteger("mox.rmsv.interval", 15);
}

int32_t setscgconfig(const MOX_SupportServer* server)
try {
    const bool stored = server && store("mox.rmsv.serverip", std::string(textOfField(server->address))) &&
                        store("mox.rmsv.serverport", server->port) &&
                        store("mox.rmsv.model", std::string(textOfField(server->model))) &&
                        store("mox.rmsv.serial", std::string(textOfField(server->serial)));
    return stored ? commit() : -1;
} catch (const std::bad_alloc&) {
    return -1;
}

int32_t updateMoxThread(const MOX_ThreadRecord* record)
{
    if (!record)
        return -1;
    const auto daemon = serviceAddress(daemonService);
    constexpr int32_t timeLimit[2] = {25, 0};
    char reply[256 + 1] = "";
    int32_t length = sizeof reply - 1;
    const int status = ipcSendRcv(&daemon, updateThreadMessage, record, sizeof *record, reply, &length, timeLimit);
    if (status != 0)
        return status;
    printf("%s\n", reply);
    return strcasestr(reply, "fail") ? -1 : 0;
}

int32_t sendKafkaHandler(void)
{
    return 0;
}
