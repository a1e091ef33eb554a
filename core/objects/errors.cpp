// Error records of instances.
#include <algorithm>
#include <cstdio>

#include "core/objects/instance.h"

using namespace mox;

namespace {

const MOX_ErrorHalf* propertyErrorWith(const MOX_Instance& instance, int32_t severity)
{
    for (const auto& entry : instance.propertyErrors) {
        if (const auto* half = halfWith(entry.error, severity))
            return half;
    }
    return nullptr;
}

bool isFurtherRecord(const MOX_Instance& instance, const PropertyError& entry)
{
    const auto* first = instance.errorOf(entry.property);
    return first && first != &entry.error;
}

// Sets a property's error, in place of an earlier one. If the property has a record that holds no error, that record is
// removed and the new error is dropped.
void attachToProperty(MOX_Instance& instance, MOX_Property* property, const mox_obj_err_t& error)
{
    const int32_t place = instance.placeOfError(property);
    if (place < 0)
        instance.addPropertyError(property, error);
    else if (holdsError(instance.propertyErrors[place].error))
        instance.propertyErrors[place].error = error;
    else
        instance.removePropertyError(place);
}

} // namespace

const MOX_ErrorHalf* mox::halfWith(const mox_obj_err_t& error, int32_t severity)
{
    for (const auto* half : {&error.platform, &error.library}) {
        if (half->rc != 0 && half->severity == severity)
            return half;
    }
    return nullptr;
}

void mox::addObjectError(MOX_Session*, MOX_Instance& instance, const mox_obj_err_t& error) noexcept
{
    instance.objectError = error;
}

void mox::addOperationError(MOX_Session* session, MOX_Instance& instance, int32_t opcode,
                            const mox_obj_err_t& error) noexcept
{
    if (opcode == MOX_OP_NONE)
        return addObjectError(session, instance, error);
    instance.operationError = error;
    instance.operationErrorOpcode = opcode;
}

void mox::addPropertyError(MOX_Session* session, MOX_Instance& instance, const MOX_PropertyDesc& descriptor,
                           const mox_obj_err_t& error)
{
    check(MOX_AddError(session, &instance, MOX_OP_NONE, &descriptor, &error));
}

MOX_Result MOX_AddError(MOX_Session* session, MOX_Instance* instance, int32_t opcode,
                        const MOX_PropertyDesc* descriptor, const mox_obj_err_t* error)
{
    if (!session || !instance || !error)
        return failure(MOX_INVALID_PARAMETER);
    if (descriptor) {
        auto* property = instance->find(descriptor->name);
        if (!property)
            return failure(MOX_NOT_FOUND, "Incorrect property name");
        return guarded([&] {
            attachToProperty(*instance, property, *error);
            return success();
        });
    }
    addOperationError(session, *instance, opcode, *error);
    return success();
}

MOX_Result MOX_AddPropertyError(MOX_Instance* instance, MOX_Property* property, const mox_obj_err_t* error)
{
    if (!instance || !property || !error)
        return failure(MOX_INVALID_PARAMETER);
    try {
        instance->addPropertyError(property, *error);
        return success();
    } catch (const std::bad_alloc&) {
        return failure(MOX_NO_RESOURCES, "No resources", ENOMEM);
    }
}

MOX_Result MOX_GetPropertyError(MOX_Session*, const MOX_Instance* instance, const MOX_PropertyDesc* descriptor,
                                mox_obj_err_t* out)
{
    if (!instance || !descriptor || !out)
        return failure(MOX_INVALID_PARAMETER);
    const auto* property = instance->find(descriptor->name);
    if (!property)
        return failure(MOX_NOT_FOUND, "Incorrect property name");
    const auto* error = instance->errorOf(property);
    if (!error)
        return failure(MOX_INVALID_PARAMETER, "Parameter not found");
    *out = *error;
    return success();
}

MOX_Result MOX_GetNextPropertyError(MOX_Session*, const MOX_Instance* instance, MOX_Property** cursor,
                                    mox_obj_err_t* out)
{
    if (!instance || !cursor || !out)
        return failure(MOX_INVALID_PARAMETER);
    const auto& errors = instance->propertyErrors;
    auto next = errors.begin();
    if (*cursor) {
        const int32_t place = instance->placeOfError(*cursor);
        next += std::max(place, 0);
        while (next != errors.end() && next->property != *cursor &&
               !((*cursor)->id && sameText(next->property->id->name, (*cursor)->id->name)))
            ++next;
        if (next != errors.end())
            ++next;
    }
    // Skips further records of the same property. The cursor is only the property, so the next call would start behind
    // its first record and return the same errors again.
    while (next != errors.end() && isFurtherRecord(*instance, *next))
        ++next;
    if (next == errors.end()) {
        *cursor = nullptr;
        return success();
    }
    *cursor = next->property;
    *out = next->error;
    return success();
}

MOX_Result MOX_GetObjError(MOX_Session*, const MOX_Instance* instance, int32_t* opcode, mox_obj_err_t* out)
{
    if (!instance || !out)
        return failure(MOX_INVALID_PARAMETER);
    if (opcode)
        *opcode = instance->operationErrorOpcode;
    *out = opcode ? *instance->operationError : *instance->objectError;
    return success();
}

int32_t MOX_CheckErrors(const MOX_Result* result, const MOX_Instance* instance, int32_t flags, int32_t* code,
                        char* text, int32_t textLength)
{
    const auto report = [&](int32_t rc, std::string_view description, int32_t where) {
        if (code)
            *code = rc;
        if (text && textLength > 0)
            copyText(text, textLength, description);
        return where;
    };
    if (result && failed(*result))
        return report(result->code, result->text, 1);
    if (!instance)
        return report(0, "", 0);
    if (const auto* half = halfWith(instance->objectError, MOX_ERROR))
        return report(half->rc, half->desc, 2);
    if (const auto* half = halfWith(instance->operationError, MOX_ERROR))
        return report(half->rc, half->desc, 3);
    if (flags & MOX_CHECK_PROPERTY_ERRORS) {
        if (const auto* half = propertyErrorWith(*instance, MOX_ERROR))
            return report(half->rc, half->desc, 4);
    }
    if (flags & MOX_CHECK_PROPERTY_WARNINGS) {
        if (const auto* half = propertyErrorWith(*instance, MOX_WARNING))
            return report(half->rc, half->desc, 4);
    }
    return report(0, "", 0);
}

void moxErrorToStr(const MOX_Result* result, char* text, int32_t size)
{
    if (result && text && size > 0)
        snprintf(text, size, "code = 0x%x, sub-code = 0x%x, description = %s", result->code, result->subcode,
                 result->text);
}
