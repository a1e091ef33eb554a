#include "core/objects/secrets.h"

#include <cstring>
#include <string_view>

#include "core/objects/instance.h"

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

SecretsGuard::~SecretsGuard()
{
    for (const auto& property : instance.properties) {
        if (char* text = isSecret(*property->id) ? property->value.string : nullptr)
            explicit_bzero(text, strlen(text));
    }
}

} // namespace mox
