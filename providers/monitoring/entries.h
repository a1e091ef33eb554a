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

} // namespace mox::monitoring
