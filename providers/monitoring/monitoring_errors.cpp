#include "providers/monitoring/monitoring_errors.h"

#include "platform/allocated.h"

namespace mox {

mox_obj_err_t monitoringError(int32_t code, int32_t severity)
{
    char text[256] = {};
    mapCliErrToStr(code, text, sizeof text);
    return platformError(code, textOfField(text), severity, MOX_AREA_PELK);
}

mox_obj_err_t wordyError(int32_t code, const void* context, int32_t severity)
{
    char text[256] = {};
    mapCliErrToStrWrapper(code, text, sizeof text, context);
    return platformError(code, textOfField(text), severity, MOX_AREA_PELK);
}

mox_obj_err_t monitoringErrorOrWarning(int32_t code)
{
    return monitoringError(code, code > MD_HIGHEST_ERROR ? MOX_WARNING : MOX_ERROR);
}

mox_obj_err_t monitoringRefusal(std::string_view text, int32_t code)
{
    return platformError(code, text, MOX_ERROR, MOX_AREA_PELK);
}

void reportFirst(const ObjectRequest& request, const mox_obj_err_t& error)
{
    const auto& earlier = *request.instance.operationError;
    if (!holdsError(earlier) || (!isFailure(earlier) && isFailure(error)))
        request.reportOperation(error);
}

void isItValidHttpRequest(const ObjectRequest& request, std::initializer_list<int32_t> indexes)
{
    for (const auto& property : request.instance.properties) {
        if (std::ranges::find(indexes, property->id->index) == indexes.end())
            fail(MOX_INVALID_PARAMETER, "Input parameters are invalid");
    }
}

} // namespace mox
