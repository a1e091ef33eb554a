// What controlling D_Port tests and reading their results share.
#pragma once

#include "platform/ports/port_lists.h"
#include "providers/operations/diagnostics.h"
#include "tarix/dport.h"

namespace mox::dport {

struct KeyedPort {
    SlotPort place{-1, -1}; // what the key does not give, or not as a number, names no port
    bool hasForeignEntry = false;
};

// From the SlotPort key; nothing when it is absent or has no entries.
std::optional<KeyedPort> slotPortKey(const MOX_Instance&);
// From a "slot/port" text; nothing when it is absent.
std::optional<KeyedPort> nameKey(const MOX_Instance&, const MOX_PropertyDesc&);

// The user port, or one of these.
constexpr int32_t noSuchPort = -1;
constexpr int32_t notPhysical = -2;
int32_t mox_checkPortDiagPort(SlotPort);

constexpr const char* notPhysicalText = "Slot/Port is not a physical Slot/Port in this switch";
constexpr const char* missingKeyText = "SlotPort key property missing";

// With the library's text for the code, unless one is given.
mox_obj_err_t dportError(int32_t code, const char* text = nullptr);

} // namespace mox::dport
