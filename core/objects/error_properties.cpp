#include "core/objects/error_properties.h"

#include <array>

#include "core/objects/instance.h"
#include "core/objects/types.h"
#include "platform/text/numbers.h"
#include "platform/text/words.h"

namespace mox {
namespace {

enum class Field { Rc, Desc, Area, Severity, SeverityDesc };

// In the order in which they are written.
constexpr std::array<std::pair<std::string_view, Field>, 5> fields = {{
    {"_error_rc", Field::Rc},
    {"_error_desc", Field::Desc},
    {"_error_area", Field::Area},
    {"_error_severity", Field::Severity},
    {"_error_severity_desc", Field::SeverityDesc},
}};

struct Half {
    std::string_view prefix;
    MOX_ErrorHalf mox_obj_err_t::*half;
};
constexpr Half halves[] = {
    {"vyx", &mox_obj_err_t::platform},
    {"mox", &mox_obj_err_t::library},
};

// In the order in which a text is looked up.
constexpr Word<> severities[] = {
    {"Unknown", MOX_SEVERITY_UNKNOWN},
    {"Informational", MOX_INFORMATIONAL},
    {"Warning", MOX_WARNING},
    {"Error", MOX_ERROR},
};

ErrorProperty fieldOf(const MOX_ErrorHalf& half, Field field)
{
    switch (field) {
    case Field::Rc:
        return {{}, mox_ptype_sint32, half.rc, {}};
    case Field::Desc:
        return {{}, mox_ptype_string, 0, half.desc};
    case Field::Area:
        return {{}, mox_ptype_sint32, half.area, {}};
    case Field::Severity:
        return {{}, mox_ptype_sint32, half.severity, {}};
    default:
        return {{}, mox_ptype_string, 0, severityName(half.severity)};
    }
}

void store(MOX_ErrorHalf& half, Field field, const MOX_Property& value)
{
    const auto& type = propertyType(value.id->type);
    const bool isText = type.type == mox_ptype_string && value.value.string;
    const std::string_view text = isText ? value.value.string : "";
    const bool isNumber = type.kind == ValueKind::Integer && !type.isArray;
    const auto number = isNumber ? static_cast<int32_t>(readInteger(type, &value.value).bits) : 0;
    switch (field) {
    case Field::Rc:
        half.rc = number;
        break;
    case Field::Desc:
        copyText(half.desc, text);
        break;
    case Field::Area:
        half.area = number;
        break;
    case Field::Severity:
        half.severity = number;
        break;
    case Field::SeverityDesc:
        half.severity = valueOfWord(severities, text, Match::LeadingAnyCase).value_or(MOX_SEVERITY_UNKNOWN);
        break;
    }
}

// Finds the property that an error belongs to. A number in place of its name stands for the last property. NULL when
// the instance does not have it.
MOX_Property* failedProperty(const MOX_Instance& instance, const char* name)
{
    if (auto* property = instance.find(name))
        return property;
    return parseNumber(name ? name : "") && !instance.properties.empty() ? instance.properties.back().get() : nullptr;
}

mox_obj_err_t& recordOf(MOX_Instance& instance, MOX_Property* property)
{
    const int32_t place = instance.placeOfError(property);
    if (place >= 0)
        return instance.propertyErrors[place].error;
    mox_obj_err_t empty{};
    empty.platform.index = empty.library.index = -1;
    instance.addPropertyError(property, empty);
    return instance.propertyErrors.back().error;
}

mox_obj_err_t* recordNamed(MOX_Instance& instance, std::string_view name, int32_t opcode)
{
    if (name.find("mox_operation") != name.npos) {
        instance.operationErrorOpcode = opcode;
        return &instance.operationError.edit();
    }
    return name.find("mox_object") != name.npos ? &instance.objectError.edit() : nullptr;
}

struct FieldPlace {
    const Half* half = nullptr;
    Field field{};
};

// Finds the last field whose name occurs in the text. A field whose name begins with that of another follows it.
FieldPlace fieldIn(std::string_view name)
{
    FieldPlace place;
    for (const auto& half : halves) {
        for (const auto& [fieldName, field] : fields) {
            if (name.find(std::string(half.prefix).append(fieldName)) != name.npos)
                place = {&half, field};
        }
    }
    return place;
}

} // namespace

std::string_view severityName(int32_t severity)
{
    return wordOfValue(severities, severity, severities[0].word);
}

std::vector<ErrorProperty> mox_EncodeErrorProperties(const mox_obj_err_t& error, const MOX_PropertyDesc* property,
                                                     int32_t opcode)
{
    std::vector<ErrorProperty> result;
    for (const auto& [prefix, member] : halves) {
        const auto& half = error.*member;
        if (half.rc == 0)
            continue;
        std::string owner = property ? "mox_property." : opcode != MOX_OP_NONE ? "mox_operation." : "mox_object.";
        owner += prefix;
        std::string last;
        if (property)
            last = half.index == -1 ? std::string(".") + property->name : "." + std::to_string(half.index);
        for (const auto& [fieldName, field] : fields) {
            auto& added = result.emplace_back(fieldOf(half, field));
            added.name = (owner + std::string(fieldName) + last).substr(0, propertyNameLength - 1);
        }
    }
    return result;
}

MOX_Result mox_DecodeErrorProperty(MOX_Session* session, MOX_Instance* instance, const MOX_PropertyDesc* property,
                                   const MOX_Property* errorProperty, int32_t opcode)
{
    if (!session || !instance || !errorProperty || !errorProperty->id)
        return failure(MOX_INVALID_PARAMETER);
    return guarded([&] {
        const std::string_view name = errorProperty->id->name;
        mox_obj_err_t* record = nullptr;
        if (property) {
            auto* failed = failedProperty(*instance, property->name);
            if (!failed)
                return failure(MOX_NOT_FOUND, "Incorrect property name");
            record = &recordOf(*instance, failed);
        } else {
            record = recordNamed(*instance, name, opcode);
        }
        if (!record)
            return failure(MOX_NOT_FOUND, "could not find mox_obj_err_t instance");
        const auto place = fieldIn(name);
        if (!place.half)
            return failure(MOX_NOT_FOUND, "Incorrect error field", 10);
        auto& half = record->*place.half->half;
        store(half, place.field, *errorProperty);
        if (const auto index = parseNumber(name.substr(name.rfind('.') + 1)))
            half.index = *index;
        return success();
    });
}

} // namespace mox
