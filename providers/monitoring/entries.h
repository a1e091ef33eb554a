// Helpers for classes whose objects each show one entry of a service's table.
#pragma once

#include "core/kit/enumeration.h"
#include "core/kit/required.h"
#include "providers/monitoring/monitoring_errors.h"
#include "providers/monitoring/monitoring_values.h"

namespace mox::monitoring {

// Shows a text field of the entry.
template <auto field>
void getText(auto& get)
{
    get.value(textOfField(get.from.*field));
}

inline std::string portIdText(uint32_t portId)
{
    return format("0x%06x", portId);
}

// Like monitoringError, but with the longer texts that the library has for some of its codes.
inline mox_obj_err_t wordyError(int32_t code, const void* context = nullptr, int32_t severity = MOX_ERROR)
{
    char text[256] = {};
    mapCliErrToStrWrapper(code, text, sizeof text, context);
    return platformError(code, textOfField(text), severity, MOX_AREA_PELK);
}

} // namespace mox::monitoring
