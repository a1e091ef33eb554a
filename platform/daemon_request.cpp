#include "platform/daemon_request.h"

#include "platform/services.h"

namespace mox {

static const void* payloadOf(const RecordWriter& request)
{
    return request.size() > 0 ? request.str().data() : nullptr;
}

DaemonReply askDaemon(const DaemonMessage& message, const RecordWriter& request)
{
    if (!request.ok())
        return {daemonRequestUnfit};
    const auto address = serviceAddress(message.service);
    const int32_t timeLimit[2] = {message.seconds, 0};
    int32_t length = message.replyRoom;
    DaemonReply reply{0, std::string(static_cast<size_t>(length), '\0')};
    reply.status = ipcSendRcv(&address, message.number, payloadOf(request), static_cast<int32_t>(request.size()),
                              reply.data.data(), &length, message.seconds ? timeLimit : nullptr);
    reply.data.resize(reply.status == 0 ? static_cast<size_t>(std::clamp(length, 0, message.replyRoom)) : 0);
    return reply;
}

int tellDaemon(const DaemonMessage& message, const RecordWriter& request)
{
    if (!request.ok())
        return daemonRequestUnfit;
    const auto address = serviceAddress(message.service);
    const int32_t timeLimit[2] = {message.seconds, 0};
    return ipcSend(&address, message.number, payloadOf(request), static_cast<int32_t>(request.size()),
                   message.seconds ? timeLimit : nullptr);
}

} // namespace mox
