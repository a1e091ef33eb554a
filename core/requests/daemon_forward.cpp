#include "core/requests/daemon_forward.h"

#include <algorithm>
#include <cstdlib>
#include <cstring>
#include <string_view>

#include <mox/request.h>

#include "core/async/async_record.h"
#include "platform/result.h"
#include "platform/services.h"
#include "platform/system/shared_segment.h"
#include "platform/text/beginnings.h"

using namespace mox;

// Classes whose state is held by the daemon.
static constexpr std::string_view daemonClasses[] = {
    "Zorvant_VLAN", "Zorvant_LLDP", "Zorvant_Media", "Zorvant_IFStats", "Zorvant_QosCosMap", "Zorvant_QosCEEMap",
};

int32_t isMOXDContextRequired(const char* className)
{
    const auto isNamed = [className](std::string_view prefix) { return beginsWith(className, prefix); };
    return className && std::ranges::any_of(daemonClasses, isNamed);
}

static MOX_Result takeReply(const DocumentReply& answer, char** reply, int32_t* replyLength)
{
    const int32_t length = answer.document.length;
    if (length <= 0)
        return answer.result;
    auto segment = SharedSegment::adopt(answer.document.segment);
    segment.removeWhenLeft();
    if (!segment.data())
        return failure(MOX_NO_RESOURCES, "could not attach to shared memory");
    if (static_cast<size_t>(length) > segment.size())
        return failure(MOX_NOT_FOUND, "return struct size mismatch");
    char* copy = static_cast<char*>(malloc(size_t(length) + 1));
    if (!copy)
        return failure(MOX_NO_RESOURCES, "cannot allocate memory for response");
    memcpy(copy, segment.data(), length);
    copy[length] = '\0';
    *reply = copy;
    *replyLength = length;
    return answer.result;
}

MOX_Result mox::runInDaemon(const MOX_AsyncRecord& caller, std::string_view document, char** reply,
                            int32_t* replyLength)
{
    SharedSegment segment(document.size() + 1 + sizeof caller);
    if (!segment.exists())
        return failure(MOX_NO_RESOURCES, "could not create new shared memory");
    if (!segment.data())
        return failure(MOX_NO_RESOURCES, "could not attach to shared memory");
    segment.removeWhenLeft(); // the document may hold passwords
    memcpy(segment.data(), document.data(), document.size());
    mox_writeAsyncRecord(&caller, segment.data() + document.size() + 1);

    const auto daemon = serviceAddress(daemonService);
    const auto message = swapOrder(DocumentMessage{segment.id(), static_cast<int32_t>(document.size())});
    constexpr int32_t timeLimit[2] = {60, 0};
    DocumentReply answer{};
    int32_t answerLength = sizeof answer;
    const int status =
        ipcSendRcv(&daemon, runDocumentMessage, &message, sizeof message, &answer, &answerLength, timeLimit);
    if (status != 0)
        return failure(MOX_NOT_FOUND, "ipcSendRcv failed", status);
    if (answerLength != sizeof answer)
        return failure(MOX_NOT_FOUND, "return struct size mismatch");
    answer = swapOrder(answer);
    answer.result.text[sizeof answer.result.text - 1] = '\0';
    return takeReply(answer, reply, replyLength);
}

MOX_Result MOX_ProcessXMLRequestThruMoxd(MOX_Session* session, int32_t logicalSwitch, const char* document,
                                         int32_t length, char** reply, int32_t* replyLength)
{
    if (!document || length < 0 || !reply || !replyLength)
        return failure(MOX_INVALID_PARAMETER, "NULL data");
    MOX_AsyncRecord caller{};
    if (session)
        describeCaller(caller, *session, nullptr, nullptr);
    caller.context.logicalSwitch = logicalSwitch;
    return runInDaemon(caller, {document, static_cast<size_t>(length)}, reply, replyLength);
}
