// What the classes of media, trunks and counters have in common.
#pragma once

#include "core/kit/required.h"
#include "platform/ports/port_lists.h"
#include "platform/ports/ports.h"

namespace mox {

inline constexpr char switchClassName[] = "Zorvant_Switch";

// What the key SystemName holds.
inline std::string systemName(const Wwn& owner = switchWwn())
{
    return wwnText(seenByAdminDomain(owner).data());
}

// The three keys that say whose object it is, and of what class.
inline void setSystemKeys(MOX_Session* session, MOX_Instance& object, const std::string& system)
{
    const auto& id = object.classId;
    set(session, object, *MOX_getPropertyIdByName(&id, "SystemCreationClassName"), switchClassName);
    set(session, object, *MOX_getPropertyIdByName(&id, "SystemName"), system);
    set(session, object, *MOX_getPropertyIdByName(&id, "CreationClassName"), &id.name[0]);
}

// A member of the logical switch that is of no special type, such as FCoE.
inline bool isPlainPort(int32_t port)
{
    constexpr uint8_t harmlessType = 0x4;
    return findPort(port) && (portType(port) & ~harmlessType) == 0;
}

inline SlotPort placeOf(int32_t port)
{
    SlotPort place{-1, -1};
    fportGetSlot(switchHandle(), port, &place.slot, nullptr, &place.port);
    return place;
}

inline std::string slotPortText(int32_t port)
{
    const auto place = placeOf(port);
    return format("%d/%d", place.slot, place.port);
}

} // namespace mox
