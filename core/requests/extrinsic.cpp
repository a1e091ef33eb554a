#include "core/requests/extrinsic.h"

#include <strings.h>

#include <new>

#include "platform/lists.h"

namespace mox {
namespace {

constexpr size_t methodNameLength = 41;

MethodInput firstOf(MOX_Session* session, MOX_Operation* operation, std::string_view className, int32_t errorOpcode,
                    std::string_view foreignClass)
{
    const auto& objects = operation->objects;
    auto* object = objects.instances ? objects.instances[0] : nullptr;
    if (!object)
        return {failure(MOX_INVALID_PARAMETER, "Null object passed")};
    if (std::string_view(object->classId.name).starts_with(className))
        return {success(), object};
    addOperationError(session, *object, errorOpcode, libraryError(MOX_INVALID_CLASS, foreignClass));
    return {success()};
}

} // namespace

const ExtrinsicMethod* findMethod(const char* name)
{
    for (const auto& method : extrinsicMethods) {
        if (name && strncasecmp(name, method.name, methodNameLength) == 0)
            return &method;
    }
    return nullptr;
}

MOX_Result mox_ExecuteExtrinsicOp(MOX_Session* session, const uint8_t* targetWwn, MOX_Operation& operation)
{
    const auto* method = findMethod(operation.opname);
    if (!method)
        return failure(MOX_NOT_SUPPORTED, "The Extrinsic opname not supported");
    return method->handler(session, targetWwn, &operation);
}

void addResults(MOX_Operation& operation, MOX_ObjArray* results)
{
    addTo(operation.results, results->links);
}

void addResults(MOX_Operation& operation, MOX_InstanceList objects)
{
    auto* results = static_cast<MOX_ObjArray*>(calloc(1, sizeof(MOX_ObjArray)));
    if (!results) {
        freeList(objects);
        throw std::bad_alloc();
    }
    results->instances = objects;
    results->count = -1;
    addResults(operation, results);
}

void addResult(MOX_Operation& operation, InstancePtr object)
{
    addResults(operation, listOf(std::move(object)));
}

MethodInput methodInput(MOX_Session* session, MOX_Operation* operation, std::string_view className,
                        std::string_view foreignClass)
{
    if (operation->objects.count > 1)
        return {failure(MOX_INVALID_PARAMETER, "Invalid number of objects")};
    return firstOf(session, operation, className, MOX_OP_EXTRINSIC, foreignClass);
}

MethodInput firstInput(MOX_Session* session, MOX_Operation* operation, std::string_view className,
                       int32_t foreignOpcode)
{
    return firstOf(session, operation, className, foreignOpcode, "Invalid class name");
}

} // namespace mox

int32_t mox_CreateObjArryInstance(MOX_ObjArray** out, int32_t count)
{
    if (!out || count < 0)
        return -1;
    auto* results = static_cast<MOX_ObjArray*>(calloc(1, sizeof(MOX_ObjArray)));
    auto* instances = static_cast<MOX_InstanceList>(calloc(size_t(count) + 1, sizeof(MOX_Instance*)));
    if (!results || !instances) {
        free(results);
        free(instances);
        return -1;
    }
    results->instances = instances;
    *out = results;
    return 0;
}
