// Texts that a request cannot do without, beyond ObjectRequest::requiredText(). Each ends the slot's call as
// refuse() does. The texts stay the property's, and end with a NUL.
#pragma once

#include "core/kit/provider.h"

namespace mox {

// The error goes on the property; on the operation when the request does not have that property.
[[noreturn]] inline void refuseProperty(const ObjectRequest& request, const MOX_PropertyDesc& descriptor,
                                        const mox_obj_err_t& error)
{
    if (!find(request.instance, descriptor))
        request.refuse(error);
    addPropertyError(request.session, request.instance, descriptor, error);
    throw Failure{success()};
}

// A text that is not empty; else as refuseProperty.
inline std::string_view requiredOnProperty(const ObjectRequest& request, const MOX_PropertyDesc& descriptor,
                                           std::string_view missing, int32_t code = MOX_MISSING_KEY)
{
    const auto text = findText(request.instance, descriptor);
    if (!text || text->empty())
        refuseProperty(request, descriptor, libraryError(code, missing));
    return *text;
}

// A text that is there and no longer than that. Both are errors of the operation: MOX_MISSING_KEY and
// MOX_INVALID_PARAMETER.
inline std::string_view requiredWithin(const ObjectRequest& request, const MOX_PropertyDesc& descriptor, size_t longest,
                                       std::string_view missing, std::string_view tooLong)
{
    const auto text = request.requiredText(descriptor, missing);
    if (text.size() > longest)
        request.refuse(MOX_INVALID_PARAMETER, tooLong);
    return text;
}

} // namespace mox
