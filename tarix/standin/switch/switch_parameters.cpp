// Names and fabric parameters of logical switches.
#include <cctype>
#include <cstdio>
#include <cstring>
#include <string_view>

#include "tarix/standin/call.h"
#include "tarix/standin/used_memory.h"
#include "tarix/switch.h"
#include "tarix/fabric.h"
#include "tarix/ipadm.h"

using namespace tarix;

namespace {

constexpr int refused = -1;
constexpr int sameName = -3;
constexpr int nameOfPort = -134;
constexpr uint16_t badCharacter = 31;
constexpr uint16_t nameInUse = 33;

bool isAllowed(std::string_view name)
{
    for (const char c : name)
        if (!isalnum(static_cast<unsigned char>(c)) && !strchr("-._", c))
            return false;
    return isalpha(static_cast<unsigned char>(name[0]));
}

const std::pair<const int, Port>* portNamed(std::string_view name)
{
    for (const auto& port : model().ports)
        if (port.second.name == name)
            return &port;
    return nullptr;
}

} // namespace

int ipAdmSwitchNameSet(int logicalSwitch, const SwitchNameRequest* request, SwitchNameReply* reply)
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    LogicalSwitch* named = findSwitch(logicalSwitch);
    if (!named)
        return refused;
    const std::string_view name = request->name;
    *reply = usedMemory<SwitchNameReply>();
    reply->code = 0;
    if (name == named->name)
        return sameName;
    if (portNamed(name))
        return nameOfPort;
    for (const auto& [number, other] : model().switches) {
        if (other.name == name) {
            reply->code = nameInUse;
            reply->fabricId = other.fabricId;
            return refused;
        }
    }
    if (!isAllowed(name)) {
        reply->code = badCharacter;
        return refused;
    }
    named->name = name;
    return 0;
}

const char* mapErrorToStr(int code)
{
    const Call call(__func__);
    return code == badCharacter ? "The name has a character that is not allowed" : "The name was not accepted";
}

int isSwnameDupPortname(const char* name, char message[256])
{
    const Call call(__func__);
    const auto* port = portNamed(name);
    if (port)
        snprintf(message, 256, "Port %d is named %s;", port->first, name);
    return port != nullptr;
}

int ffabOpSet(const FabricParameters* parameters)
{
    const Call call(__func__);
    if (!call.fails)
        model().records.switches[getMySwitch()].fabric = *parameters;
    return call.code;
}

int ffabInterOpSet(const InteropParameters* parameters)
{
    const Call call(__func__);
    if (!call.fails)
        model().records.switches[getMySwitch()].interop = *parameters;
    return call.code;
}
