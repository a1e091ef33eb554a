// Passwords and other secrets among the properties.
#pragma once

#include <mox/instance.h>

namespace mox {

// Texts that clients send and nobody is shown again: their names end in "password" or "secret".
bool isSecret(const MOX_PropertyDesc&);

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
