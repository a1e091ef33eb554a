#include "core/requests/operations.h"

#include <algorithm>

#include <mox/metadata.h>
#include <mox/operation.h>

#include "core/kit/repeated_set.h"
#include "core/requests/opcodes.h"
#include "core/streams/streams.h"
#include "platform/allocated.h"
#include "platform/switch/wwn.h"
#include "tarix/ct.h"

namespace mox {

// Runs one operation on one object at another switch. With a list, the answer's objects go into it; without one, the
// answer replaces the object's contents.
static MOX_Result mox_ProcessRemoteReq(MOX_Session*, const uint8_t* targetWwn, int32_t opcode, MOX_Instance&,
                                       MOX_InstanceList* out);

namespace {

// The first is for operations on one object and plain enumerations, the second for operations on associations and for
// Rename.
const mox_obj_err_t methodNotSupported = libraryError(MOX_METHOD_NOT_SUPPORTED, "method not supported");
const mox_obj_err_t associationNotSupported = libraryError(MOX_NOT_SUPPORTED, "method not supported");

const MOX_OperationTable* operationsOf(const MOX_Instance& instance)
{
    return instance.localClass ? instance.localClass->entry.operations : nullptr;
}

MOX_Result missingParameters()
{
    return failure(MOX_INVALID_PARAMETER, "NULL parameters");
}

// A class without the slot is an error of the object, not a failure of the call.
MOX_Result notSupported(MOX_Session* session, MOX_Instance& instance, int32_t opcode, const mox_obj_err_t& error)
{
    addOperationError(session, instance, opcode, error);
    return success();
}

// Calls a class's slot. If the provider runs out of memory, that becomes the result.
template <typename Slot, typename... Arguments>
MOX_Result callSlot(Slot* slot, Arguments... arguments)
{
    return guarded([&] { return slot(arguments...); });
}

// Calls a slot that returns a list or streams its rows.
template <typename Slot, typename... Arguments>
MOX_Result callEnumeration(MOX_InstanceList* out, Slot* slot, MOX_Session* session, Arguments... arguments)
{
    return guarded([&] { return runEnumeration(*session, out, [&] { return slot(session, arguments...); }); });
}

// Returns a list of one object, with an error if there is one.
MOX_Result listWithError(MOX_Session* session, const uint8_t* targetWwn, const MOX_ClassId& id, MOX_InstanceList* out,
                         int32_t opcode, const mox_obj_err_t* error)
{
    return guarded([&] {
        auto [result, instance] = newInstance(session, targetWwn, id);
        if (failed(result))
            return result;
        if (error)
            addOperationError(session, *instance, opcode, *error);
        *out = listOf(std::move(instance));
        return success();
    });
}

void discard(MOX_InstanceList* list)
{
    freeList(*list);
    *list = nullptr;
}

// Enumerates whole objects, or only their keys.
MOX_Result enumerate(MOX_Session* session, const MOX_ClassId* id, const uint8_t* targetWwn, MOX_InstanceList* out,
                     int32_t opcode, MOX_EnumerateSlot* MOX_OperationTable::*slot)
{
    if (!session || !id || !targetWwn || !out)
        return missingParameters();
    *out = nullptr;
    if (!mox_isWWNLocal(targetWwn)) {
        auto [result, instance] = newInstance(session, targetWwn, *id);
        return failed(result) ? result : mox_ProcessRemoteReq(session, targetWwn, opcode, *instance, out);
    }
    const auto* found = classByName(id->name);
    if (!found || !found->entry.operations)
        return failure(MOX_NOT_SUPPORTED, "class not recognized");
    if (!(found->entry.operations->*slot))
        return listWithError(session, targetWwn, *id, out, opcode, &methodNotSupported);
    const auto result = callEnumeration(out, found->entry.operations->*slot, session, id, targetWwn, out);
    if (failed(result))
        discard(out);
    return result;
}

// The standard answer of an enumeration that has found nothing is one object without properties.
bool isEmptyAnswer(MOX_InstanceList list)
{
    return !list || !*list || (*list)->properties.empty();
}

bool hasError(const MOX_Instance& instance)
{
    return MOX_CheckErrors(nullptr, &instance, 0, nullptr, nullptr, 0) != 0;
}

// Enumerates the keys, then gets the selected properties of each object.
MOX_Result defaultEnumerateSelectedInstances(MOX_Session* session, const MOX_ClassEntry& entry, const MOX_ClassId* id,
                                             const uint8_t* targetWwn, MOX_InstanceList* out,
                                             const MOX_Instance& selection)
{
    *out = nullptr;
    const auto* operations = entry.operations;
    if (!operations || !operations->enumerateInstanceKeys)
        return failure(MOX_NOT_SUPPORTED,
                       "Cannot use defaultEnumerateSelectedInstances. enumerateInstanceKeys not implemented");
    const NotStreamed keys;
    if (const auto result = callEnumeration(out, operations->enumerateInstanceKeys, session, id, targetWwn, out);
        failed(result))
        return result;
    if (!operations->get)
        return failure(MOX_NOT_SUPPORTED, "Cannot use defaultEnumerateSelectedInstances. getInstance not implemented");
    if (isEmptyAnswer(*out))
        return success();
    for (auto* instance = *out; *instance; ++instance) {
        if (hasError(**instance))
            continue;
        for (const auto& property : selection.properties) {
            const MOX_Property empty{property->id};
            const auto added = MOX_AddProperty(session, *instance, &empty);
            if (added.code == MOX_NO_RESOURCES) // others: the object has it already, or cannot have it
                return added;
        }
        const auto result = callSlot(operations->get, session, targetWwn, *instance);
        if (failed(result) && !holdsError((*instance)->operationError)) {
            addOperationError(session, **instance, MOX_OP_ENUMERATE_SELECTED_INSTANCES,
                              libraryError(result.code, result.text));
        }
    }
    return success();
}

// Puts a copy of the source before the associated instances.
MOX_Result withSourceFirst(MOX_Session* session, const MOX_Instance& source, MOX_InstanceList* out)
{
    MOX_Instance* clone = nullptr;
    const auto result = MOX_CloneObject(session, &clone, &source);
    InstancePtr first(clone);
    if (failed(result)) {
        discard(out);
        return result;
    }
    size_t count = 0;
    while (*out && (*out)[count])
        ++count;
    auto* longer = realloc(*out, (count + 2) * sizeof(MOX_Instance*));
    if (!longer) {
        discard(out);
        return failure(MOX_NO_RESOURCES, "not enough system resources");
    }
    *out = static_cast<MOX_InstanceList>(longer);
    std::copy_backward(*out, *out + count, *out + count + 1);
    (*out)[0] = first.release();
    (*out)[count + 1] = nullptr;
    return success();
}

// Asks another switch for the objects of one association. The request names only that one.
MOX_Result askForAssociated(MOX_Session* session, const uint8_t* targetWwn, const MOX_ClassId& associated,
                            MOX_Instance& instance, MOX_InstanceList* out, int32_t opcode)
{
    std::vector<Association> meant(1);
    meant[0].classId = associated;
    instance.associations.swap(meant);
    const auto result = mox_ProcessRemoteReq(session, targetWwn, opcode, instance, out);
    instance.associations.swap(meant);
    return result;
}

MOX_Result enumerateAssociated(MOX_Session* session, const uint8_t* targetWwn, const MOX_ClassId* associated,
                               MOX_Instance* instance, MOX_InstanceList* out, int32_t opcode,
                               MOX_EnumerateAssociatedSlot* MOX_OperationTable::*slot)
{
    if (!session || !targetWwn || !associated || !instance || !out)
        return missingParameters();
    *out = nullptr;
    if (!mox_isWWNLocal(targetWwn))
        return guarded([&] { return askForAssociated(session, targetWwn, *associated, *instance, out, opcode); });
    const auto* operations = operationsOf(*instance);
    if (!operations || !(operations->*slot))
        return listWithError(session, targetWwn, *associated, out, opcode, &associationNotSupported);
    const NotStreamed list(!(session->flags & MOX_SESSION_COLLECT)); // a stream has no place for the source object
    const auto result = callEnumeration(out, operations->*slot, session, targetWwn, associated, instance, out);
    if (failed(result)) {
        discard(out);
        return result;
    }
    return withSourceFirst(session, *instance, out);
}

// The four operations that change associations work only on this switch. An object of another one gets an error.
MOX_Result changeAssociated(MOX_Session* session, const uint8_t* targetWwn, MOX_Instance* instance,
                            const MOX_ClassId* associated, MOX_InstanceList instances, int32_t opcode,
                            MOX_ChangeAssociatedSlot* MOX_OperationTable::*slot)
{
    if (!session || !targetWwn || !instance || !associated || !instances)
        return missingParameters();
    if (!mox_isWWNLocal(targetWwn))
        return notSupported(session, *instance, opcode, associationNotSupported);
    if (!instance->localClass)
        return failure(MOX_NOT_SUPPORTED, "Invalid CLASS in the request");
    const auto* operations = operationsOf(*instance);
    if (!operations || !(operations->*slot))
        return notSupported(session, *instance, opcode, associationNotSupported);
    return callSlot(operations->*slot, session, targetWwn, instance, associated, instances);
}

// Replaces the contents of the caller's instance by the answer of another switch.
void takeContents(MOX_Instance& instance, MOX_Instance& answer)
{
    instance.newKeys.clear(); // they point into the properties that are replaced
    instance.propertyErrors.clear();
    std::swap(instance.localClass, answer.localClass);
    std::swap(instance.isLocal, answer.isLocal);
    instance.placeOf.swap(answer.placeOf);
    instance.placeByName.swap(answer.placeByName);
    instance.properties.swap(answer.properties);
    instance.propertyErrors.swap(answer.propertyErrors);
    instance.newKeys.swap(answer.newKeys);
    instance.associations.swap(answer.associations);
    instance.numKeyProperties = answer.numKeyProperties;
    instance.operationError = answer.operationError;
    instance.operationErrorOpcode = answer.operationErrorOpcode;
    instance.objectError = answer.objectError;
}

struct RequestOwner {
    MOX_Session* session;
    MOX_Request request{};
    ~RequestOwner() { mox_FreeRequest(session, &request); }
};

MOX_Result readAnswer(MOX_Session* session, const uint8_t* targetWwn, const char* reply, int32_t length,
                      MOX_Instance& instance, MOX_InstanceList* out)
{
    RequestOwner owner{session};
    auto& answer = owner.request;
    const auto result = MOX_DecodeXML(session, reply, length, targetWwn, &answer);
    if (failed(result))
        return result;
    auto& objects = answer.op.objects;
    const bool isReply = answer.replyMarker == 1;
    if (out && isReply) {
        *out = std::exchange(objects.instances, nullptr);
        objects.count = 0;
        return success();
    }
    if (!isReply || !objects.instances || !objects.instances[0])
        return failure(MOX_NOT_FOUND, "no object in the reply of the switch");
    takeContents(instance, *objects.instances[0]);
    return success();
}

} // namespace

MOX_Request mox_CreateRequest(int32_t opcode, MOX_InstanceList objects, int32_t count)
{
    MOX_Request request{};
    request.op.opcode = opcode;
    request.op.objects = {{}, objects, count};
    return request;
}

static MOX_Result askOtherSwitch(MOX_Session* session, const uint8_t* targetWwn, int32_t opcode, MOX_Instance& instance,
                                 MOX_InstanceList* out)
{
    MOX_Instance* objects[] = {&instance, nullptr};
    auto request = mox_CreateRequest(opcode, objects, 1);
    char* text = nullptr;
    int32_t length = 0;
    auto result = MOX_EncodeXML(session, &text, &length, &request);
    const Allocated<char> document(text);
    if (failed(result))
        return result;
    char* answer = nullptr;
    int32_t answerLength = 0;
    result = MOX_CtRequest(targetWwn, static_cast<uint16_t>(opcode), text, length, &answer, &answerLength);
    const Allocated<char> reply(answer);
    return failed(result) ? result : readAnswer(session, targetWwn, answer, answerLength, instance, out);
}

MOX_Result mox_ProcessRemoteReq(MOX_Session* session, const uint8_t* targetWwn, int32_t opcode, MOX_Instance& instance,
                                MOX_InstanceList* out)
{
    if (out)
        *out = nullptr;
    return guarded([&] { return askOtherSwitch(session, targetWwn, opcode, instance, out); });
}

} // namespace mox

using namespace mox;

MOX_Result MOX_GetInstance(MOX_Session* session, const uint8_t* targetWwn, MOX_Instance* instance)
{
    if (!session || !targetWwn || !instance)
        return missingParameters();
    if (!mox_isWWNLocal(targetWwn))
        return mox_ProcessRemoteReq(session, targetWwn, MOX_OP_GET, *instance, nullptr);
    if (const auto known = mox_is_valid_local_class(instance); failed(known))
        return known;
    if (mox_getNumberOfNonKeyProperties(instance) <= 0) {
        const auto result = guarded([&] { return addClassProperties(session, *instance, true); });
        if (failed(result))
            return result;
    }
    const auto* operations = operationsOf(*instance);
    if (!operations || !operations->get)
        return notSupported(session, *instance, MOX_OP_GET, methodNotSupported);
    return callSlot(operations->get, session, targetWwn, instance);
}

MOX_Result MOX_SetInstance(MOX_Session* session, MOX_Instance* instance, const uint8_t* targetWwn)
{
    if (!session || !instance || !targetWwn)
        return missingParameters();
    if (!mox_isWWNLocal(targetWwn))
        return mox_ProcessRemoteReq(session, targetWwn, MOX_OP_SET, *instance, nullptr);
    const bool onlyKeys = mox_getNumberOfNonKeyProperties(instance) <= 0;
    if (instance->properties.empty() || (onlyKeys && isRestObject(*session, *instance)))
        return failure(MOX_FAILED, "No settable data");
    const auto* operations = operationsOf(*instance);
    if (!operations || !operations->set)
        return notSupported(session, *instance, MOX_OP_SET, methodNotSupported);
    return guarded([&] {
        RunningSet running(session, *instance);
        const auto result = operations->set(session, instance, targetWwn);
        running.end(result);
        return result;
    });
}

static MOX_Result createOrDelete(MOX_Session* session, MOX_Instance* instance, const uint8_t* targetWwn, int32_t opcode,
                                 MOX_ChangeSlot* MOX_OperationTable::*slot)
{
    if (!session || !instance || !targetWwn)
        return missingParameters();
    if (!mox_isWWNLocal(targetWwn))
        return mox_ProcessRemoteReq(session, targetWwn, opcode, *instance, nullptr);
    if (!instance->localClass)
        return failure(MOX_NOT_SUPPORTED);
    const auto* operations = operationsOf(*instance);
    if (!operations || !(operations->*slot))
        return notSupported(session, *instance, opcode, methodNotSupported);
    return callSlot(operations->*slot, session, instance, targetWwn);
}

MOX_Result MOX_CreateInstance(MOX_Session* session, const uint8_t* targetWwn, MOX_Instance* instance)
{
    return createOrDelete(session, instance, targetWwn, MOX_OP_CREATE, &MOX_OperationTable::create);
}

MOX_Result MOX_DeleteInstance(MOX_Session* session, MOX_Instance* instance, const uint8_t* targetWwn)
{
    return createOrDelete(session, instance, targetWwn, MOX_OP_DELETE, &MOX_OperationTable::deleteInstance);
}

MOX_Result MOX_RenameInstance(MOX_Session* session, const uint8_t* targetWwn, MOX_Instance* instance)
{
    if (!session || !targetWwn || !instance)
        return missingParameters();
    if (!mox_isWWNLocal(targetWwn))
        return mox_ProcessRemoteReq(session, targetWwn, MOX_OP_RENAME, *instance, nullptr);
    if (const auto known = mox_is_valid_local_class(instance); failed(known))
        return known;
    const auto* operations = operationsOf(*instance);
    if (!operations || !operations->rename)
        return notSupported(session, *instance, MOX_OP_RENAME, associationNotSupported);
    return callSlot(operations->rename, session, targetWwn, instance);
}

MOX_Result MOX_EnumerateInstances(MOX_Session* session, const MOX_ClassId* id, const uint8_t* targetWwn,
                                  MOX_InstanceList* out)
{
    return enumerate(session, id, targetWwn, out, MOX_OP_ENUMERATE_INSTANCES, &MOX_OperationTable::enumerateInstances);
}

MOX_Result MOX_EnumerateInstanceKeys(MOX_Session* session, const MOX_ClassId* id, const uint8_t* targetWwn,
                                     MOX_InstanceList* out)
{
    return enumerate(session, id, targetWwn, out, MOX_OP_ENUMERATE_INSTANCE_KEYS,
                     &MOX_OperationTable::enumerateInstanceKeys);
}

MOX_Result MOX_EnumerateSelectedInstances(MOX_Session* session, const MOX_ClassId* id, const uint8_t* targetWwn,
                                          MOX_InstanceList* out, MOX_Instance* selection)
{
    if (!session || !id || !targetWwn || !out || !selection)
        return missingParameters();
    *out = nullptr;
    if (!mox_isWWNLocal(targetWwn))
        return mox_ProcessRemoteReq(session, targetWwn, MOX_OP_ENUMERATE_SELECTED_INSTANCES, *selection, out);
    const auto* found = classByName(id->name);
    if (!found)
        return failure(MOX_NOT_SUPPORTED, "class not recognized");
    const auto* operations = found->entry.operations;
    const auto result =
        operations && operations->enumerateSelectedInstances
            ? callEnumeration(out, operations->enumerateSelectedInstances, session, id, targetWwn, out, selection)
            : guarded([&] {
                  return defaultEnumerateSelectedInstances(session, found->entry, id, targetWwn, out, *selection);
              });
    if (failed(result))
        discard(out);
    return result;
}

MOX_Result MOX_EnumerateAssociatedInstances(MOX_Session* session, const uint8_t* targetWwn,
                                            const MOX_ClassId* associated, MOX_Instance* instance,
                                            MOX_InstanceList* out)
{
    return enumerateAssociated(session, targetWwn, associated, instance, out, MOX_OP_ENUMERATE_ASSOCIATED_INSTANCES,
                               &MOX_OperationTable::enumerateAssociatedInstances);
}

MOX_Result MOX_EnumerateAssociatedInstanceKeys(MOX_Session* session, const uint8_t* targetWwn,
                                               const MOX_ClassId* associated, MOX_Instance* instance,
                                               MOX_InstanceList* out)
{
    return enumerateAssociated(session, targetWwn, associated, instance, out, MOX_OP_ENUMERATE_ASSOCIATED_INSTANCE_KEYS,
                               &MOX_OperationTable::enumerateAssociatedInstanceKeys);
}

MOX_Result MOX_CreateAssociatedInstances(MOX_Session* session, const uint8_t* targetWwn, MOX_Instance* instance,
                                         const MOX_ClassId* associated, MOX_InstanceList instances)
{
    return changeAssociated(session, targetWwn, instance, associated, instances, MOX_OP_CREATE_ASSOCIATED_INSTANCES,
                            &MOX_OperationTable::createAssociatedInstances);
}

MOX_Result MOX_DeleteAssociatedInstances(MOX_Session* session, const uint8_t* targetWwn, MOX_Instance* instance,
                                         const MOX_ClassId* associated, MOX_InstanceList instances)
{
    return changeAssociated(session, targetWwn, instance, associated, instances, MOX_OP_DELETE_ASSOCIATED_INSTANCES,
                            &MOX_OperationTable::deleteAssociatedInstances);
}

MOX_Result MOX_SetAssociatedInstance(MOX_Session* session, const uint8_t* targetWwn, MOX_Instance* instance,
                                     const MOX_ClassId* associated, MOX_InstanceList instances)
{
    return changeAssociated(session, targetWwn, instance, associated, instances, MOX_OP_SET_ASSOCIATED_INSTANCE,
                            &MOX_OperationTable::setAssociatedInstance);
}

MOX_Result MOX_GetAssociatedInstance(MOX_Session* session, const uint8_t* targetWwn, MOX_Instance* instance,
                                     const MOX_ClassId* associated, MOX_InstanceList instances)
{
    return changeAssociated(session, targetWwn, instance, associated, instances, MOX_OP_GET_ASSOCIATED_INSTANCE,
                            &MOX_OperationTable::getAssociatedInstance);
}

MOX_Result MOX_ValidateCache(MOX_Session* session, MOX_Instance* instance, const MOX_Token* token)
{
    if (!session || !instance)
        return failure(MOX_INVALID_PARAMETER, "NULL parameter(s)");
    const auto* operations = operationsOf(*instance);
    if (!operations || !operations->validateCache)
        return failure(MOX_NOT_SUPPORTED, "Callback not supported");
    return callSlot(operations->validateCache, session, token);
}

// Always succeeds: rights are checked when a request is executed.
MOX_Result MOX_IsAccessAllowed(void)
{
    return success();
}

// Gets each object of a key enumeration, except those with errors. The first failure ends it.
static MOX_Result getEach(MOX_Session* session, const uint8_t* targetWwn, MOX_InstanceList* out)
{
    for (auto* instance = *out; *instance; ++instance) {
        if (hasError(**instance))
            continue;
        const auto result = MOX_GetInstance(session, targetWwn, *instance);
        if (failed(result)) {
            discard(out);
            return result;
        }
    }
    return success();
}

static bool isMissingSlotList(const MOX_Instance& first)
{
    return first.operationErrorOpcode == MOX_OP_ENUMERATE_INSTANCE_KEYS;
}

MOX_Result mox_DefaultEnumerateInstances(MOX_Session* session, const MOX_ClassId* id, const uint8_t* targetWwn,
                                         MOX_InstanceList* out)
{
    if (!out)
        return failure(MOX_INVALID_PARAMETER, "Invalid parameter - objects cannot be NULL");
    const auto result = MOX_EnumerateInstanceKeys(session, id, targetWwn, out);
    if (failed(result) || isEmptyAnswer(*out) || isMissingSlotList(***out))
        return result;
    return getEach(session, targetWwn, out);
}

MOX_Result mox_DefaultEnumerateAssociatedInstances(MOX_Session* session, const uint8_t* targetWwn,
                                                   const MOX_ClassId* associated, MOX_Instance* instance,
                                                   MOX_InstanceList* out)
{
    const auto* operations = instance ? operationsOf(*instance) : nullptr;
    if (!session || !out || !operations)
        return failure(MOX_INVALID_PARAMETER, "Invalid parameter - objects cannot be NULL");
    *out = nullptr;
    if (!operations->enumerateAssociatedInstanceKeys)
        return notSupported(session, *instance, MOX_OP_ENUMERATE_ASSOCIATED_INSTANCES, associationNotSupported);
    const auto result = callEnumeration(out, operations->enumerateAssociatedInstanceKeys, session, targetWwn,
                                        associated, instance, out);
    if (failed(result))
        discard(out);
    if (!*out || !**out || isMissingSlotList(***out))
        return result;
    return getEach(session, targetWwn, out);
}

MOX_Result mox_AddEnumerateError(MOX_Session* session, const uint8_t* targetWwn, const MOX_ClassId* id,
                                 MOX_InstanceList* out, int32_t opcode, const mox_obj_err_t* error)
{
    if (!session || !id || !out || !error)
        return missingParameters();
    return listWithError(session, targetWwn, *id, out, opcode, error);
}

MOX_Result mox_AddEmptyList(MOX_Session* session, const uint8_t* targetWwn, const MOX_ClassId* id,
                            MOX_InstanceList* out)
{
    if (!session || !id || !out)
        return missingParameters();
    return listWithError(session, targetWwn, *id, out, MOX_OP_NONE, nullptr);
}
