// What the classes of FC ports, media, trunks and counters have in common.
#pragma once

#include "core/kit/required.h"
#include "platform/application_error.h"
#include "platform/ports/slot_port_text.h"
#include "platform/ports/ports.h"
#include "platform/switch/system_name.h"

namespace mox {

inline constexpr char switchClassName[] = "Zorvant_Switch";

// Sets the three keys for the switch that the object belongs to, and for its class.
inline void setSystemKeys(MOX_Session* session, MOX_Instance& object, const std::string& system)
{
    const auto& id = object.classId;
    set(session, object, *MOX_getPropertyIdByName(&id, "SystemCreationClassName"), switchClassName);
    set(session, object, *MOX_getPropertyIdByName(&id, "SystemName"), system);
    set(session, object, *MOX_getPropertyIdByName(&id, "CreationClassName"), &id.name[0]);
}

// Whether the port belongs to the logical switch and has no special type, such as FCoE.
inline bool isPlainPort(int32_t port)
{
    return findPort(port) && hasPlainType(port);
}

// Whether it is a single F-port or any member of an F-port trunk.
inline bool isFPort(const PortRecord& record)
{
    return record.kind & PortRecord::F_TRUNK_MEMBER ||
           (record.kind & PortRecord::F_PORT && !(record.flags & PortRecord::NOT_F_PORT));
}

// Whether it is a single F-port or the master of an F-port trunk.
inline bool actsAsFPort(const PortRecord& record)
{
    const bool followsMaster = record.kind & PortRecord::F_TRUNK_MEMBER && !(record.kind & PortRecord::F_TRUNK_MASTER);
    return record.kind & PortRecord::F_PORT && !followsMaster && !(record.flags & PortRecord::NOT_F_PORT);
}

inline std::string slotPortOf(int32_t port)
{
    return slotPortText(placeOf(port));
}

} // namespace mox
