// Values that a request must have, beyond ObjectRequest::requiredText(). Without them the slot's call ends as refuse()
// ends it. The texts still belong to the property, and end with a NUL.
#pragma once

#include "core/kit/provider.h"

namespace mox {

// These return a value, or refuse the request with an error of the object.
inline std::string_view requiredKeyText(const ObjectRequest& request, const MOX_PropertyDesc& descriptor,
                                        std::string_view missing, int32_t code = MOX_MISSING_KEY)
{
    const auto text = findText(request.instance, descriptor);
    if (!text)
        refuseObject(request, code, missing);
    return *text;
}
inline int64_t requiredKeyInteger(const ObjectRequest& request, const MOX_PropertyDesc& descriptor,
                                  std::string_view missing)
{
    const auto number = findInteger(request.instance, descriptor);
    if (!number)
        refuseObject(request, MOX_MISSING_KEY, missing);
    return *number;
}

// Refuses the request with an error of the property, or of the operation if the request does not have the property.
[[noreturn]] inline void refuseProperty(const ObjectRequest& request, const MOX_PropertyDesc& descriptor,
                                        const mox_obj_err_t& error)
{
    if (!find(request.instance, descriptor))
        request.refuse(error);
    addPropertyError(request.session, request.instance, descriptor, error);
    throw Failure{success()};
}

// Returns a text that must be there and have at most `longest` characters. Otherwise the operation gets an error:
// MOX_MISSING_KEY or MOX_INVALID_PARAMETER.
inline std::string_view requiredWithin(const ObjectRequest& request, const MOX_PropertyDesc& descriptor, size_t longest,
                                       std::string_view missing, std::string_view tooLong)
{
    const auto text = request.requiredText(descriptor, missing);
    if (text.size() > longest)
        request.refuse(MOX_INVALID_PARAMETER, tooLong);
    return text;
}

} // namespace mox
