#include "core/secrets.h"

#include <string_view>

#include "core/class_table.h"

namespace mox {

static bool namesSecret(const char* name)
{
    const std::string_view text = name ? name : "";
    for (std::string_view ending : {"password", "secret"}) {
        if (text.size() >= ending.size() && sameText(text.substr(text.size() - ending.size()), ending))
            return true;
    }
    return false;
}

bool isSecret(const MOX_PropertyDesc& descriptor)
{
    return descriptor.type == mox_ptype_string && descriptor.access != MOX_READ &&
           (namesSecret(descriptor.name) || namesSecret(descriptor.restName));
}

} // namespace mox
