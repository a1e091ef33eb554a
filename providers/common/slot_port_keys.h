// Keys that name a port by its slot and its number in the slot.
#pragma once

#include "core/objects/instance.h"
#include "platform/ports/port_lists.h"

namespace mox {

// Reads "slot/port" in digits only. Unlike process_slotport_str, it does not take "1/4/7" for port 1/4.
std::optional<SlotPort> plainSlotPort(std::string_view);

enum class PortKind { FC = 2, GE = 3 };

// The properties that name a port: one text, or two numbers in older requests.
struct SlotPortKeys {
    const MOX_PropertyDesc& slotPort;
    const MOX_PropertyDesc& slot;
    const MOX_PropertyDesc& port;
};

// Reads the keys and checks that the port exists. Errors are reported on the object.
MOX_Result mox_get_slot_port_key_values(MOX_Session*, MOX_Instance&, const SlotPortKeys&, SlotPort& out, PortKind);

} // namespace mox
