// Lists the objects of classes that exist only on a chassis with slots, and only for REST clients.
#pragma once

#include "core/kit/enumeration.h"
#include "providers/chassis/hardware.h"
#include "tarix/chassis.h"

namespace mox {

// These classes have no keys, so their only object is listed with its values.
inline MOX_Result enumerateChassisContainer(MOX_Session* session, const MOX_ClassId& id, const uint8_t* targetWwn,
                                            MOX_InstanceList* out, MOX_Result (*fill)(MOX_Session*, MOX_Instance&))
{
    ListBuilder list(session, &id, targetWwn, out);
    if (!isRestSession(session))
        return failure(MOX_NO_RESOURCES);
    if (isSlotBased())
        list.add([&](MOX_Instance& object) { return fill(session, object); });
    else
        addOperationError(session, list.addBare(), MOX_OP_CREATE, notOnThisPlatform()); // clients expect this opcode
    return list.finish(IfNone::NullList);
}

} // namespace mox
