// Starts the authentication of links again.
#include "core/kit/list_values.h"
#include "core/kit/method_objects.h"
#include "platform/switch/features.h"
#include "platform/text/comma_lists.h"
#include "platform/text/numbers.h"
#include "providers/identity/fcsp/classes.h"
#include "providers/identity/fcsp/fcsp.h"

using namespace mox;

namespace {

// Turns "slot/port" into the security library's form, which leaves out slot 0.
std::optional<std::string> portItem(std::string_view text)
{
    constexpr size_t longestItem = 7;
    const size_t slash = text.find('/');
    const auto slot = parseNumber<uint8_t>(text.substr(0, slash));
    if (slash == text.npos || !slot)
        return std::nullopt;
    const std::string port(text.substr(slash + 1));
    const auto item = *slot == 0 ? port : format("%d/%s", *slot, port.c_str());
    if (port.empty() || port.find_first_of(",/") != port.npos || item.size() > longestItem)
        return std::nullopt;
    return item;
}

std::string portList(const ObjectRequest& request)
{
    constexpr size_t longestList = 4095;
    const auto* given = find(request.instance, ZORVANT_AUTHCONFIG_AUTHENTICATIONINITSLOTPORTS_ID);
    if (!given)
        return "";
    const auto entries = listedEntries(*given);
    std::vector<std::string> items;
    for (const auto& entry : entries) {
        const bool isAll = entries.size() == 1 && textOfEntry(entry) == "all-e-ports";
        const auto item = isAll ? "allE" : portItem(textOfEntry(entry));
        if (idOfEntry(entry) != "port" || !item)
            request.refuse(MOX_INVALID_PARAMETER, invalidParameters);
        items.push_back(*item);
    }
    const auto list = joinListWithin(items, longestList);
    if (!list)
        request.refuse(MOX_INVALID_PARAMETER, invalidParameters);
    return *list;
}

void authenticateAgain(const ObjectRequest& request)
{
    constexpr int badPorts = -3;
    if (inAccessGatewayMode())
        request.refuse(MOX_INVALID_PARAMETER, "Invalid reqest URI");
    if (request.requiredText(ZORVANT_AUTHCONFIG_ACTION_ID, "Missing key property: Action") != "authentication-init")
        request.refuse(MOX_INVALID_PARAMETER, "Invalid input paramters");
    char message[AUTH_MESSAGE_ROOM] = "";
    if (const int code = authReAuthenticate(portList(request).c_str(), message, 1); code < 0)
        request.refuse(securityError(code, code == badPorts && !message[0] ? invalidParameters : textOfField(message)));
}

} // namespace

MOX_Result mox::mox_AuthenticationConfiguration(MOX_Session* session, const uint8_t*, MOX_Operation* operation)
{
    constexpr auto inputs = eachOf("Zorvant_AuthConfig", "Not an instance of Zorvant_AuthConfig class");
    forEachInput(session, operation, inputs, authenticateAgain);
    return success();
}
