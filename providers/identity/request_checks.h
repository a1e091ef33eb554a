// What the classes of identity and access share: their error records and their checks of a request.
#pragma once

#include "core/kit/fill_from.h"
#include "core/kit/refusals.h"
#include "platform/allocated.h"
#include "platform/application_error.h"
#include "platform/text/values.h"
#include "tarix/resolver.h"

// Keeps these helpers apart from those of the same names in other families.
namespace mox::inline identity_access {

constexpr char invalidParameters[] = "Invalid input parameters";

inline mox_obj_err_t invalidValue(std::string_view text)
{
    return libraryError(MOX_INVALID_PARAMETER, text);
}

// Finds a property by its index, for code that serves several classes with the same indexes. NULL when the request
// lacks it.
inline MOX_Property* propertyAt(const ObjectRequest& request, int32_t index)
{
    for (const auto& property : request.instance.properties)
        if (property->id->index == index)
            return property.get();
    return nullptr;
}

// Whether the text is no longer than `longest` and free of line ends and other control characters: fit for a line of
// a file, or for an answer to a command.
inline bool isOneLine(std::string_view text, size_t longest)
{
    return text.size() <= longest && !hasControlCharacter(text);
}

// Returns the resolver's message for a text that is neither an address nor the name of a known host.
inline std::optional<std::string> hostFault(const std::string& host, int serverKind)
{
    constexpr int unknownHost = 4;
    int reason = 0;
    if (validate_ipaddress_ex(host.c_str(), &reason) != unknownHost)
        return std::nullopt;
    return textFrom<128>([&](char* message, int) { get_fqdn_err(reason, message, serverKind); });
}

} // namespace mox::inline identity_access
