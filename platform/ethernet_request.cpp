#include "platform/ethernet_request.h"

#include <cstdlib>
#include <cstring>
#include <new>

#include "platform/allocated.h"

namespace mox {

namespace {

std::string textOf(const EthernetMessage& message, const UcidError& error)
{
    char text[256]{};
    ucid_lib_map_errnum_to_string(message.service, message.number, &error, text, sizeof text);
    return {text, strnlen(text, sizeof text)};
}

EthernetReply ask(decltype(ucid_make_vyx_ipc_call) call, const EthernetMessage& message, const RecordWriter& request,
                  size_t room)
{
    EthernetReply reply{message};
    if (!request.ok()) {
        reply.status = reply.error.number = ethernetRequestUnfit;
        return reply;
    }
    void* block = room ? calloc(room, 1) : nullptr;
    if (room && !block)
        throw std::bad_alloc();
    const auto offered = reinterpret_cast<uintptr_t>(block);
    int length = 0;
    reply.status = call(message.service, message.number, request.str().data(), static_cast<int>(request.size()), &block,
                        &length, message.mode, &reply.error);
    const Allocated<void> owner(block);
    reply.hasData = block;
    if (block) {
        size_t size = std::max(length, 0);
        if (reinterpret_cast<uintptr_t>(block) == offered) // the service may fill it without giving a length
            size = size == 0 ? room : std::min(size, room);
        reply.data.assign(static_cast<const char*>(block), size);
    }
    return reply;
}

} // namespace

std::string EthernetReply::errorText() const
{
    return textOf(message, error);
}

EthernetReply askEthernetService(const EthernetMessage& message, const RecordWriter& request)
{
    return ask(ucid_make_vyx_ipc_call, message, request, 0);
}

EthernetReply askStandbyEthernetService(const EthernetMessage& message, const RecordWriter& request, size_t replyRoom)
{
    return ask(ucid_make_vyx_ipc_call_standby, message, request, replyRoom);
}

std::string ethernetErrorText(const EthernetMessage& message, int32_t errorNumber)
{
    return textOf(message, {errorNumber, 0, sizeof(UcidError), "ucid_util"});
}

} // namespace mox
