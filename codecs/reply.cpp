#include "codecs/reply.h"

#include <new>

#include "core/objects/secrets.h"
#include "platform/lists.h"

namespace mox {
namespace {

constexpr int32_t errorTextSize = 256;

// Also corrects the count, which callers read after encoding.
Objects countedObjects(MOX_InstanceList instances, int32_t& count)
{
    const auto objects = objectsOf(instances, count);
    count = static_cast<int32_t>(objects.size());
    return objects;
}

// Calls a function with the class name and the objects of each association that the document shows.
template <typename Visit>
void forEachAssociation(MOX_Instance& object, Associations shown, Visit visit)
{
    for (auto& association : object.associations) {
        auto objects = countedObjects(association.instances, association.count);
        if (shown == Associations::Beside && !objects.empty())
            objects = objects.subspan(1);
        if (association.classId.name[0])
            visit(association.classId.name, objects);
        if (shown == Associations::First)
            return;
    }
}

void visitError(ReplyForm& form, const mox_obj_err_t& error, const MOX_PropertyDesc* property, int32_t opcode)
{
    if (holdsError(error))
        form.error(error, property, opcode);
}

void visitProperties(ReplyForm& form, const MOX_Instance& object, bool showsSecrets)
{
    for (const auto& property : object.properties) {
        form.property(showsSecrets ? *property : withoutSecret(*property));
        if (const auto* error = object.errorOf(property.get()))
            visitError(form, *error, property->id, MOX_OP_NONE);
    }
    for (const auto& newKey : object.newKeys)
        form.newKey(showsSecrets ? *newKey.newValue : withoutSecret(*newKey.newValue));
}

MOX_Result firstErrorOf(Objects objects, Associations associations)
{
    MOX_Result error{};
    for (auto* object : objects) {
        if (MOX_CheckErrors(nullptr, object, MOX_CHECK_PROPERTY_ERRORS, &error.code, error.text, errorTextSize))
            return error;
        if (associations == Associations::None)
            continue;
        forEachAssociation(*object, associations, [&](const char*, Objects associated) {
            if (!failed(error))
                error = firstErrorOf(associated, associations);
        });
        if (failed(error))
            return error;
    }
    return error;
}

} // namespace

Answer::Answer(MOX_Operation& operation, Shown shown) : operation(operation), shown(shown)
{
    for (auto& set : NodesOf<MOX_ObjArray>{operation.results})
        sets.push_back(countedObjects(set.instances, set.count));
    if (sets.empty())
        sets.push_back(countedObjects(operation.objects.instances, operation.objects.count));
    for (const auto set : sets)
        objectCount += set.size();
}

Shown shownOf(int32_t opcode, bool isReply)
{
    switch (opcode) {
    case MOX_OP_ENUMERATE_ASSOCIATED_INSTANCES:
    case MOX_OP_ENUMERATE_ASSOCIATED_INSTANCE_KEYS:
        return {isReply ? Associations::Beside : Associations::All, !isReply};
    case MOX_OP_CREATE_ASSOCIATED_INSTANCES:
    case MOX_OP_DELETE_ASSOCIATED_INSTANCES:
    case MOX_OP_SET_ASSOCIATED_INSTANCE:
    case MOX_OP_GET_ASSOCIATED_INSTANCE:
        return {Associations::First, !isReply};
    default:
        return {Associations::None, !isReply};
    }
}

void walk(Objects objects, Shown shown, ReplyForm& form)
{
    const auto associations = shown.associations;
    for (auto* object : objects) {
        form.openObject(*object);
        visitError(form, object->operationError, nullptr, object->operationErrorOpcode);
        visitError(form, object->objectError, nullptr, MOX_OP_NONE);
        visitProperties(form, *object, shown.secrets);
        if (associations == Associations::First || associations == Associations::All) {
            forEachAssociation(*object, associations, [&](const char* className, Objects associated) {
                form.openAssociation(className, associated.size());
                walk(associated, shown, form);
                form.closeAssociation();
            });
        }
        form.closeObject();
        if (associations == Associations::Beside) {
            forEachAssociation(*object, associations,
                               [&](const char*, Objects associated) { walk(associated, shown, form); });
        }
    }
}

void walk(const Answer& answer, ReplyForm& form)
{
    for (const auto set : answer.sets)
        walk(set, answer.shown, form);
}

MOX_Result firstError(std::span<const Answer> answers)
{
    for (const auto& answer : answers) {
        for (const auto set : answer.sets) {
            if (const auto error = firstErrorOf(set, answer.shown.associations); failed(error))
                return error;
        }
    }
    return success();
}

void handOut(TextBuffer& document, char** text, int32_t* length)
{
    if (document.size() >= INT32_MAX)
        throw std::bad_alloc();
    *length = static_cast<int32_t>(document.size()) + 1;
    *text = document.release();
}

MOX_Result encodeReply(Encode encode, MOX_Session* session, MOX_Request* request, char** text, int32_t* length,
                       const char* noMemory)
try {
    if (!session || !text || !length || !request)
        return failure(MOX_INVALID_PARAMETER, "NULL parameters");
    *text = nullptr;
    *length = 0;
    const PlainLocale locale;
    return encode(*session, *request, text, length);
} catch (const Failure& refused) { // by the budget of the request
    return refused.result;
} catch (const std::bad_alloc&) {
    return failure(MOX_NO_RESOURCES, noMemory);
}

} // namespace mox
