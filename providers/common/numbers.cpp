#include "providers/common/numbers.h"

#include <limits>

#include "platform/log.h"

namespace mox {
namespace {

// The whole text as a number; beyond 32 bits the nearest limit.
std::optional<int32_t> decimal(const char* text)
{
    char* end = nullptr;
    const long value = text ? strtol(text, &end, 10) : 0;
    if (!end || end == text || *end != '\0')
        return std::nullopt;
    using Limits = std::numeric_limits<int32_t>;
    return static_cast<int32_t>(std::clamp<long>(value, Limits::min(), Limits::max()));
}

} // namespace

std::optional<int32_t> mox_validate_strtol(MOX_Session* session, MOX_Instance& instance,
                                           const MOX_PropertyDesc& descriptor, const char* text, int32_t lower,
                                           int32_t upper, const char* name)
{
    const auto value = decimal(text);
    if (value && *value >= lower && *value <= upper)
        return value;
    const auto error = libraryError(MOX_INVALID_PARAMETER, format("Invalid value for %s specified in request.", name));
    MOX_AddError(session, &instance, MOX_OP_NONE, &descriptor, &error);
    MOX_LOG(3, "%s: %s is no number from %d to %d\n", name, text ? text : "(null)", lower, upper);
    return std::nullopt;
}

} // namespace mox
