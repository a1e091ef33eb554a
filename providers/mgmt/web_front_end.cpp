#include <mox/web_front_end.h>

#include "platform/daemon_request.h"
#include "platform/log.h"

using namespace mox;

int32_t teslLSoperationNotify(int32_t notice, int32_t fabricId)
try {
    constexpr DaemonMessage message{.service = "tessilor", .number = 31, .replyRoom = 4, .seconds = 15};
    const auto reply = askDaemon(message, RecordWriter().i32(notice).i32(fabricId));
    const int32_t answer = reply.reader().i32();
    MOX_LOG(4, "rc = %d, recv= %d, status = %d:%d ", reply.status, answer, notice, fabricId);
    return reply.status < 0 ? reply.status : answer;
} catch (...) {
    return daemonRequestUnfit;
}
