// Passwords and other secrets among the properties: those whose row in the class's .def file says ".secret = 1".
// Replies show them without a value, whatever a provider leaves in them.
#pragma once

#include <mox/instance.h>

namespace mox {

inline bool isSecret(const MOX_PropertyDesc& descriptor)
{
    return descriptor.secret != 0;
}

// Returns what a reply shows of a property. The value still belongs to the property.
inline MOX_Property withoutSecret(const MOX_Property& property)
{
    return isSecret(*property.id) ? MOX_Property{property.id, {}, property.unsupported} : property;
}

// Overwrites the value of a secret and leaves its texts empty. Other properties stay as they are.
void wipeSecret(MOX_Property&);

// Overwrites the secrets of a request's object when the operation ends, and leaves them empty.
class SecretsGuard {
public:
    explicit SecretsGuard(MOX_Instance& instance) : instance(instance) {}
    ~SecretsGuard();
    SecretsGuard(const SecretsGuard&) = delete;
    SecretsGuard& operator=(const SecretsGuard&) = delete;

private:
    MOX_Instance& instance;
};

} // namespace mox
