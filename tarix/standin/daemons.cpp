/*
 * Lets daemons of the switch answer messages inside this process. Static DaemonAnswer objects
 * register handlers by service and message, and askDaemon tries the matching ones in the order of
 * registration until one replies. wordOf and words convert between host integers and the
 * big-endian words of the messages.
 */
#include "tarix/standin/daemons.h"

#include <algorithm>
#include <cstring>

#include <endian.h>

#include "tarix/standin/call.h"
#include "tarix/standin/registry.h"

namespace tarix {

namespace {

struct Answer {
    std::string service;
    int32_t message;
    DaemonAnswer::Handler handler;
};

} // namespace

DaemonAnswer::DaemonAnswer(const char* service, int32_t message, Handler handler)
{
    registered<Answer>().push_back({service, message, handler});
}

uint32_t wordOf(const std::string& data, size_t index)
{
    uint32_t word = 0;
    // Word 1 needs 8 bytes, so data of 7 bytes gives 0 for it. memcpy is used because the bytes
    // need not be aligned.
    if (data.size() >= (index + 1) * sizeof word)
        memcpy(&word, data.data() + index * sizeof word, sizeof word);
    return be32toh(word);
}

std::string words(std::initializer_list<int32_t> values)
{
    std::string data;
    for (const int32_t value : values) {
        const uint32_t word = htobe32(static_cast<uint32_t>(value));
        data.append(reinterpret_cast<const char*>(&word), sizeof word);
    }
    return data;
}

bool isDaemon(const std::string& service)
{
    return std::ranges::count(registered<Answer>(), service, &Answer::service) > 0;
}

std::optional<std::string> askDaemon(const std::string& service, const IpcRequest& request)
{
    const Call call(service.c_str());
    if (call.fails)
        return {};
    // An empty string counts as a reply too, because only the presence of a value is tested.
    for (const Answer& answer : registered<Answer>())
        if (answer.message == request.message && answer.service == service)
            if (auto reply = answer.handler(request))
                return reply;
    return {};
}

} // namespace tarix
