// Which port a request means, for the classes that have an object for each FC port.
#pragma once

#include <cstdint>
#include <optional>

#include "core/kit/provider.h"
#include "platform/ports/ports.h"

namespace mox {

// The keys that can name it: its WWN, or "slot/port" for REST clients.
struct PortKeys {
    const MOX_PropertyDesc& deviceId;
    const MOX_PropertyDesc& slotPort;
};

// The port that has that WWN; negative when no port of this switch has.
int32_t portWithWwn(const Wwn&);

// The port's number, negative for a name that no port has. Nothing without a key, or when its text is
// no "slot/port".
std::optional<int32_t> namedPort(const MOX_Instance&, const PortKeys&);

// Ports that serve the encryption of others on some switches: REST clients cannot have them.
bool isReservedForEncryption(int32_t port);
extern const mox_obj_err_t reservedForEncryption;

// Whether the request's Admin Domain may change the port.
bool mayChangePort(int32_t port);

// The index that a port has unless it was swapped or put into a trunk area.
int32_t getDefaultIndex(int32_t port);

// The index that frames for a port are sent to: high ports share those of others.
int32_t destinationIndex(int32_t port);

} // namespace mox
