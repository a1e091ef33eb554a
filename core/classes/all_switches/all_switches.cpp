#include "core/classes/all_switches/all_switches.h"

#include <algorithm>
#include <utility>

#include "core/classes/all_switches/classes.h"
#include "core/kit/provider.h"
#include "core/streams/streams.h"

using namespace mox;

namespace {

constexpr char switchKey[] = "VFID";
constexpr char objectList[] = "ObjList";

// Finds the class whose objects are listed. It must support the operation.
template <typename Slot>
const MOX_ClassEntry& wrappedClass(const char* name, Slot* MOX_OperationTable::*slot)
{
    const auto* found = classByName(name);
    if (!found || !found->entry.operations || !(found->entry.operations->*slot))
        fail(MOX_NOT_SUPPORTED, "class not recognized");
    return found->entry;
}

const mox_obj_err_t* firstError(const MOX_Instance& object)
{
    if (isFailure(object.operationError))
        return &*object.operationError;
    if (isFailure(object.objectError))
        return &*object.objectError;
    for (const auto& [property, error] : object.propertyErrors)
        if (isFailure(error))
            return &error;
    return nullptr;
}

// Copies the first error of the listed objects to the outer one, since replies show only the outer one's errors.
void showFirstError(MOX_Session* session, MOX_Instance& wrapper, int32_t opcode, MOX_InstanceList objects)
{
    for (; objects && *objects; ++objects) {
        if (const auto* error = firstError(**objects)) {
            addOperationError(session, wrapper, opcode, *error);
            return;
        }
    }
}

struct ListOwner {
    MOX_InstanceList list = nullptr;
    ~ListOwner() { freeList(list); }
};

// Takes the listed objects over. One without properties stands for an empty answer and is left out.
InstanceList takeObjects(const ListOwner& owner)
{
    auto* end = owner.list;
    while (end && *end)
        ++end;
    std::reverse(owner.list, end); // taken from the end, so that the owner can free the others when memory is short
    InstanceList list;
    while (end != owner.list)
        if (InstancePtr taken(std::exchange(*--end, nullptr)); !taken->properties.empty())
            list.add(std::move(taken));
    return list;
}

MOX_Result enumerate(MOX_Session* session, const MOX_ClassId* id, const uint8_t* targetWwn, MOX_InstanceList* out,
                     const char* wrapped, MOX_EnumerateSlot* MOX_OperationTable::*slot)
{
    if (session->currentFabricId < 0)
        fail(MOX_NOT_FOUND, "The fabric id of the switch could not be read", session->currentFabricId);
    const auto& entry = wrappedClass(wrapped, slot);
    ListOwner objects;
    {
        const NotStreamed whileAsking;
        const auto call = [&] { return (entry.operations->*slot)(session, entry.classId, targetWwn, &objects.list); };
        check(runEnumeration(*session, &objects.list, call));
    }
    auto wrapper = newObject(session, targetWwn, *id);
    set(session, *wrapper, *MOX_getPropertyIdByName(id, switchKey), session->currentFabricId);
    showFirstError(session, *wrapper, MOX_OP_ENUMERATE_INSTANCES, objects.list);
    setObjects(property(session, *wrapper, *MOX_getPropertyIdByName(id, objectList)), takeObjects(objects));
    *out = listOf(std::move(wrapper));
    return success();
}

constexpr char trunks[] = "Zorvant_RestTrunkShow";
constexpr char switches[] = "Zorvant_Switch";
constexpr char gigEPorts[] = "Zorvant_SwitchGigEPort";

} // namespace

MOX_Result mox::mox_EnumerateVfAllInstances(MOX_Session* session, const MOX_ClassId* id, const uint8_t* targetWwn,
                                            MOX_InstanceList* out, const char* wrapped)
{
    return enumerate(session, id, targetWwn, out, wrapped, &MOX_OperationTable::enumerateInstances);
}

MOX_Result mox::mox_EnumerateVfAllInstanceKeys(MOX_Session* session, const MOX_ClassId* id, const uint8_t* targetWwn,
                                               MOX_InstanceList* out, const char* wrapped)
{
    return enumerate(session, id, targetWwn, out, wrapped, &MOX_OperationTable::enumerateInstanceKeys);
}

MOX_Result mox::mox_GetVfAllInstance(MOX_Session* session, const uint8_t* targetWwn, MOX_Instance& wrapper,
                                     const char* wrapped)
{
    if (!wrapper.find(switchKey)) {
        addObjectError(session, wrapper, libraryError(MOX_MISSING_KEY, "missing VFID property"));
        return failure(MOX_INVALID_PARAMETER, "Parameter not found");
    }
    const auto* list = wrapper.find(objectList);
    if (!list) {
        addObjectError(session, wrapper, libraryError(MOX_MISSING_KEY, "missing ObjList property"));
        return success();
    }
    const auto& entry = wrappedClass(wrapped, &MOX_OperationTable::get);
    const auto objects = list->value.objects.items;
    for (auto* object = objects; object && *object; ++object) {
        if (mox_getNumberOfNonKeyProperties(*object) <= 0)
            check(addClassProperties(session, **object, true));
        check(entry.operations->get(session, targetWwn, *object));
    }
    showFirstError(session, wrapper, MOX_OP_GET, objects);
    return success();
}

MOX_Result mox::mox_GetVfAllRestTrunkInstance(MOX_Session* session, const uint8_t* targetWwn, MOX_Instance* wrapper)
{
    return mox_GetVfAllInstance(session, targetWwn, *wrapper, trunks);
}

MOX_Result mox::mox_EnumerateVfAllRestTrunkInstanceKeys(MOX_Session* session, const MOX_ClassId* id,
                                                        const uint8_t* targetWwn, MOX_InstanceList* out)
{
    return mox_EnumerateVfAllInstanceKeys(session, id, targetWwn, out, trunks);
}

MOX_Result mox::mox_GetVfAllSwitchInstance(MOX_Session* session, const uint8_t* targetWwn, MOX_Instance* wrapper)
{
    return mox_GetVfAllInstance(session, targetWwn, *wrapper, switches);
}

MOX_Result mox::mox_EnumerateVfAllSwitchInstanceKeys(MOX_Session* session, const MOX_ClassId* id,
                                                     const uint8_t* targetWwn, MOX_InstanceList* out)
{
    return mox_EnumerateVfAllInstanceKeys(session, id, targetWwn, out, switches);
}

MOX_Result mox::mox_GetVfAllSwitchGigEPortInstance(MOX_Session* session, const uint8_t* targetWwn,
                                                   MOX_Instance* wrapper)
{
    return mox_GetVfAllInstance(session, targetWwn, *wrapper, gigEPorts);
}

MOX_Result mox::mox_EnumerateVfAllSwitchGigEPortInstanceKeys(MOX_Session* session, const MOX_ClassId* id,
                                                             const uint8_t* targetWwn, MOX_InstanceList* out)
{
    return mox_EnumerateVfAllInstanceKeys(session, id, targetWwn, out, gigEPorts);
}

MOX_Result mox::mox_EnumerateVfAllNsInfoInstances(MOX_Session* session, const MOX_ClassId* id, const uint8_t* targetWwn,
                                                  MOX_InstanceList* out)
{
    return mox_EnumerateVfAllInstances(session, id, targetWwn, out, "Zorvant_NsInfo");
}

MOX_Result mox::mox_EnumerateVfAllFabricViewInstances(MOX_Session* session, const MOX_ClassId* id,
                                                      const uint8_t* targetWwn, MOX_InstanceList* out)
{
    return mox_EnumerateVfAllInstances(session, id, targetWwn, out, "Zorvant_FabricView");
}

MOX_Result mox::mox_EnumerateVfAllGigEStatsInstances(MOX_Session* session, const MOX_ClassId* id,
                                                     const uint8_t* targetWwn, MOX_InstanceList* out)
{
    return mox_EnumerateVfAllInstances(session, id, targetWwn, out, "Zorvant_GigEStats");
}

MOX_Result mox::mox_EnumerateVfAllSwitchFCPortStatsInstances(MOX_Session* session, const MOX_ClassId* id,
                                                             const uint8_t* targetWwn, MOX_InstanceList* out)
{
    return mox_EnumerateVfAllInstances(session, id, targetWwn, out, "Zorvant_SwitchFCPortStats");
}

MOX_Result mox::mox_EnumerateVfAllEffectiveConfInstances(MOX_Session* session, const MOX_ClassId* id,
                                                         const uint8_t* targetWwn, MOX_InstanceList* out)
{
    return mox_EnumerateVfAllInstances(session, id, targetWwn, out, "Zorvant_effectiveConfiguration");
}

MOX_Result mox::mox_EnumerateVfAllDefinedConfInstances(MOX_Session* session, const MOX_ClassId* id,
                                                       const uint8_t* targetWwn, MOX_InstanceList* out)
{
    return mox_EnumerateVfAllInstances(session, id, targetWwn, out, "Zorvant_definedConfiguration");
}
