#include "core/kit/method_objects.h"

namespace mox {

// Returns whether to go on with the next object.
static bool handleInput(const ObjectRequest& request, const MethodObjects& inputs,
                        const std::function<void(const ObjectRequest&)>& handler)
{
    if (!matchesWord(request.instance.classId.name, inputs.className, inputs.match)) {
        addOperationError(request.session, request.instance, inputs.foreignOpcode,
                          libraryError(MOX_INVALID_CLASS, inputs.foreignText));
        return inputs.afterForeign == Then::GoOn;
    }
    try {
        handler(request);
        return true;
    } catch (const Failure& end) {
        check(end.result);
        return inputs.afterRefusal == Then::GoOn;
    }
}

bool forEachInput(MOX_Session* session, MOX_Operation* operation, const MethodObjects& inputs,
                  const std::function<void(const ObjectRequest&)>& handler)
{
    const auto& objects = operation->objects;
    for (int32_t i = 0; objects.count < 0 || i < objects.count; ++i) {
        if (auto* object = objects.instances ? objects.instances[i] : nullptr) {
            if (!handleInput({session, *object, inputs.opcode}, inputs, handler))
                return false;
        } else if (objects.count < 0) {
            break;
        } else if (inputs.ifNull == IfNull::Fail) {
            fail(MOX_INVALID_PARAMETER, "Null object passed");
        } else if (inputs.ifNull == IfNull::Stop) {
            return false;
        }
    }
    return true;
}

MOX_Result withSoleInput(MOX_Session* session, MOX_Operation* operation, const SoleInput& input,
                         const std::function<void(const ObjectRequest&)>& handler)
{
    const auto& objects = operation->objects;
    const bool hasFirst = objects.count != 0 && objects.instances && objects.instances[0];
    if (objects.count > 1 || (objects.count < 0 && hasFirst && objects.instances[1]))
        return failure(MOX_INVALID_PARAMETER, input.tooManyText);
    if (objects.count == 1 && !hasFirst)
        return failure(MOX_INVALID_PARAMETER, input.nullText);
    forEachInput(session, operation,
                 {.className = input.className, .foreignText = input.foreignText, .foreignOpcode = MOX_OP_EXTRINSIC},
                 handler);
    return success();
}

void addStatusResult(MOX_Session* session, const uint8_t* targetWwn, MOX_Operation& operation, const MOX_ClassId& id,
                     const MOX_PropertyDesc& descriptor, std::string_view text)
{
    auto status = newObject(session, targetWwn, id);
    set(session, *status, descriptor, text);
    addResult(operation, std::move(status));
}

} // namespace mox
