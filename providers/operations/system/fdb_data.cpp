// Passes a program's own request to the request daemon.
#include <mox/maintenance.h>

#include "platform/services.h"

int32_t mox_getFdbData(int32_t, const char request[12], void* reply, int32_t replySize)
{
    constexpr int32_t fdbDataMessage = 38;
    constexpr int32_t requestSize = 12;
    constexpr int32_t timeLimit[2] = {15, 0};
    const auto daemon = mox::serviceAddress(mox::daemonService);
    return ipcSendRcv(&daemon, fdbDataMessage, request, requestSize, reply, &replySize, timeLimit);
}
