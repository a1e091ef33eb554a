#include "tarix/daemons.h"

#include <cstring>
#include <map>

#include <endian.h>

#include "tarix/call.h"

namespace tarix {
namespace {

uint32_t wordOf(const std::string& data, size_t index)
{
    uint32_t word = 0;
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

// The fabric service: message 30 {command, value} is about the choice of the principal switch.
std::optional<std::string> answerAsFabricService(const IpcRequest& request)
{
    const Call call("FABRIC_IPC");
    if (call.fails || request.message != 30)
        return {};
    auto& selection = currentSwitch()->fabric.principalSelection;
    const auto value = static_cast<int32_t>(wordOf(request.data, 1));
    switch (wordOf(request.data, 0)) {
    case 0:
        selection = {};
        break;
    case 1:
        selection = {true, value};
        break;
    case 3:
        return words({selection.enabled, selection.priority, 0});
    case 4:
        note(Event::Run, "build fabric");
        break;
    default:
        return words({-1, 0, 0});
    }
    return words({0, 0, 0});
}

// The web front end: message 19 {change} says that the zoning is another one now.
std::optional<std::string> answerAsWebFrontEnd(const IpcRequest& request)
{
    const Call call("tessilor");
    if (call.fails || request.message != 19)
        return {};
    note(Event::Run, "notice zoning change " + std::to_string(wordOf(request.data, 0)));
    return "";
}

const std::map<std::string, IpcService::Handler> daemons = {
    {"FABRIC_IPC", answerAsFabricService},
    {"tessilor", answerAsWebFrontEnd},
};

} // namespace

const IpcService::Handler* findDaemon(const std::string& service)
{
    const auto daemon = daemons.find(service);
    return daemon == daemons.end() ? nullptr : &daemon->second;
}

} // namespace tarix
