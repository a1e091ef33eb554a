// Finds the port that a request names, for the classes that have an object for each FC port.
#pragma once

#include <cstdint>
#include <optional>

#include "core/kit/provider.h"
#include "platform/ports/ports.h"

namespace mox {

// The keys that can name a port: its WWN, or "slot/port" for REST clients.
struct PortKeys {
    const MOX_PropertyDesc& deviceId;
    const MOX_PropertyDesc& slotPort;
};

// The port of this switch with that WWN, or a negative number if there is none.
int32_t portWithWwn(const Wwn&);

// The number of the port that the keys name; negative if there is no such port. Nothing if there is no key, or if its
// text is no "slot/port".
std::optional<int32_t> namedPort(const MOX_Instance&, const PortKeys&);

// Whether the port is reserved for encrypting the traffic of others, as on some switches. REST clients cannot use it.
bool isReservedForEncryption(int32_t port);
extern const mox_obj_err_t reservedForEncryption;

// Whether the request's Admin Domain may change the port.
bool mayChangePort(int32_t port);

// The index that a port has unless it was swapped or put into a trunk area.
int32_t getDefaultIndex(int32_t port);

// The index that frames for a port are addressed to. Ports from 256 up share the indexes of lower ports.
int32_t destinationIndex(int32_t port);

} // namespace mox
