// Lists of arguments for messages. Each argument is sent as its length and its bytes.
#include "tarix/ipc_args.h"

#include <cstdlib>

#include "platform/big_endian.h"
#include "tarix/standin/call.h"

using namespace tarix;

static void* copyOf(std::string_view bytes)
{
    auto* block = static_cast<char*>(malloc(bytes.size() + 1));
    bytes.copy(block, bytes.size());
    return block;
}

int vyxIpcArgsEncode(const VyxIpcArgs* arguments, void** message, int32_t* length)
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    mox::RecordWriter encoded;
    for (int i = 0; i < arguments->count; ++i) {
        const auto& [data, size] = arguments->items[i];
        encoded.i32(size).bytes({static_cast<const char*>(data), size_t(size)});
    }
    *message = copyOf(encoded.str());
    *length = int32_t(encoded.size());
    return 0;
}

int vyxIpcSendRcv(const IpcAddress* address, int32_t number, const void* message, int32_t length, VyxIpcArgs** reply,
                  const int32_t timeLimit[2])
{
    std::string bytes(256 * 1024, '\0');
    auto size = int32_t(bytes.size());
    if (const int status = ipcSendRcv(address, number, message, length, bytes.data(), &size, timeLimit))
        return status;
    auto& arguments = *(*reply = static_cast<VyxIpcArgs*>(calloc(1, sizeof **reply)));
    mox::RecordReader reader(bytes.data(), size);
    while (reader.left() > 0 && arguments.count < std::ssize(arguments.items)) {
        const auto item = reader.bytes(reader.u32());
        arguments.items[arguments.count++] = {copyOf(item), int32_t(item.size())};
    }
    return 0;
}

void vyxIpcArgsDestroy(VyxIpcArgs* reply)
{
    for (int i = 0; i < reply->count; ++i)
        free(reply->items[i].data);
    *reply = {};
}
