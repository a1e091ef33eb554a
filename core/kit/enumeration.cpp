#include "core/kit/enumeration.h"

#include <mox/operation.h>

#include "platform/switch/switch_records.h"

namespace mox {

ListBuilder::ListBuilder(MOX_Session* session, const MOX_ClassId* id, const uint8_t* targetWwn, MOX_InstanceList* out)
    : session(session), id(id), targetWwn(targetWwn), out(out)
{
    if (!session || !id || !out)
        fail(MOX_INVALID_PARAMETER);
    *out = nullptr;
}

ListBuilder::ListBuilder(MOX_Session* session, const MOX_ClassId* id, MOX_InstanceList* out)
    : ListBuilder(session, id, nullptr, out)
{
    ownWwn = switchWwn();
    targetWwn = ownWwn.data();
}

MOX_Instance& ListBuilder::addBare()
{
    list.add(newObject(session, targetWwn, *id));
    return *list[list.size() - 1];
}

MOX_Instance& ListBuilder::add()
{
    auto& object = addBare();
    check(MOX_AddAllProperties(session, &object));
    return object;
}

MOX_Result ListBuilder::finish(IfNone form)
{
    if (list.size() > 0 || form == IfNone::NoEntries)
        *out = list.release();
    else if (form == IfNone::AddEmptyList)
        return mox_AddEmptyList(session, targetWwn, id, out);
    return success();
}

MOX_Result ListBuilder::error(const mox_obj_err_t& record, int32_t opcode)
{
    return mox_AddEnumerateError(session, targetWwn, id, out, opcode, &record);
}

} // namespace mox
