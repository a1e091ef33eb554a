// Shared by the code that controls D_Port tests and the code that reads their results.
#pragma once

#include "platform/ports/port_lists.h"
#include "providers/operations/diagnostics.h"
#include "tarix/dport.h"

namespace mox::dport {

struct KeyedPort {
    SlotPort place{-1, -1}; // -1 for a part that is missing or not a number
    bool hasForeignEntry = false;
};

// Reads the port in the SlotPort key. Returns nothing if the key is missing or empty.
std::optional<KeyedPort> slotPortKey(const MOX_Instance&);
// Reads the port in a "slot/port" text. Returns nothing if the property is missing.
std::optional<KeyedPort> nameKey(const MOX_Instance&, const MOX_PropertyDesc&);

// mox_checkPortDiagPort returns the number of the user port, or one of these codes.
constexpr int32_t noSuchPort = -1;
constexpr int32_t notPhysical = -2;
int32_t mox_checkPortDiagPort(SlotPort);

constexpr const char* notPhysicalText = "Slot/Port is not a physical Slot/Port in this switch";
constexpr const char* missingKeyText = "SlotPort key property missing";

// Makes an error record with the given text, or with the platform's text for the code.
mox_obj_err_t dportError(int32_t code, const char* text = nullptr);

} // namespace mox::dport
