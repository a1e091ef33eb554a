// What the classes of identity and access share: their error records and their checks of a request.
#pragma once

#include <initializer_list>

#include "core/kit/fill_from.h"
#include "core/kit/refusals.h"
#include "platform/allocated.h"
#include "platform/application_error.h"
#include "tarix/resolver.h"

// Other families have helpers of the same names.
namespace mox::inline identity_access {

constexpr char invalidParameters[] = "Invalid input parameters";

inline mox_obj_err_t invalidValue(std::string_view text)
{
    return libraryError(MOX_INVALID_PARAMETER, text);
}

// As refuse(), and the successful result has a text.
[[noreturn]] inline void refuseSaying(const ObjectRequest& request, const mox_obj_err_t& error, std::string_view text)
{
    request.reportOperation(error);
    fail(MOX_SUCCESS, text);
}

// For frames that serve several classes with the same indexes; NULL when the request does not have it.
inline MOX_Property* propertyAt(const ObjectRequest& request, int32_t index)
{
    for (const auto& property : request.instance.properties)
        if (property->id->index == index)
            return property.get();
    return nullptr;
}

// No longer than that, and without line ends or other control characters: fit for a line of a file, or for one
// answer to a command.
inline bool isOneLine(std::string_view text, size_t longest)
{
    return text.size() <= longest && std::ranges::none_of(text, [](unsigned char c) { return c < ' ' || c == 0x7f; });
}

// The same, and no command takes it for an option.
inline bool isPlainValue(std::string_view text, size_t longest)
{
    return isOneLine(text, longest) && !text.starts_with('-');
}

// The resolver's message for what is neither an address nor the name of a host; nothing for those.
inline std::optional<std::string> hostFault(const std::string& host, int serverKind)
{
    constexpr int unknownHost = 4;
    int reason = 0;
    if (validate_ipaddress_ex(host.c_str(), &reason) != unknownHost)
        return std::nullopt;
    return textFrom<128>([&](char* message, int) { get_fqdn_err(reason, message, serverKind); });
}

} // namespace mox::inline identity_access
