#include "core/kit/deprecated_leaves.h"

#include "core/objects/instance.h"
#include "core/objects/types.h"

namespace mox {
namespace {

enum Refused : int32_t { conflict = -1, badDeprecatedValue = -2, badValue = -3 };

int32_t numberOf(const MOX_Property& property)
{
    return static_cast<int32_t>(readInteger(propertyType(property.id->type), &property.value).bits);
}

bool isOneOf(mox_ptype type, std::initializer_list<mox_ptype> types)
{
    return std::find(types.begin(), types.end(), type) != types.end();
}

std::string reason(const MOX_DeprecatedLeaf& pair, int32_t result, const MOX_Property* deprecated,
                   const MOX_Property* newLeaf)
{
    if (result == conflict || (pair.bothPresent && !pair.match)) {
        if (!deprecated || !newLeaf)
            return {};
        return format("Invalid inputs used for deprecated leaf '%s' and new leaf '%s' with conflicting value.",
                      deprecated->id->restName, newLeaf->id->restName);
    }
    if (result == badDeprecatedValue && deprecated)
        return format("Invalid inputs used for leaf '%s' value:[%d].", deprecated->id->restName, pair.valueInt);
    return newLeaf ? format("Invalid inputs for leaf '%s'.", newLeaf->id->restName) : std::string();
}

} // namespace

int32_t mox_cmp_uint_booleanv2(MOX_DeprecatedLeaf& pair, const MOX_Property* deprecated, const MOX_Property* newLeaf,
                               const MOX_Property* base)
{
    pair.bothPresent = pair.match = false;
    if (!deprecated && !newLeaf && !base)
        return 0;
    pair.valueInt = -1;
    if (newLeaf)
        pair.valueInt = pair.newValue = newLeaf->value.boolean & 0xff;
    if (deprecated) {
        pair.valueInt = deprecated->value.uint8;
        if (pair.valueInt > 1)
            return badDeprecatedValue;
    }
    if (base) {
        if (isOneOf(base->id->type, {mox_ptype_boolean, mox_ptype_uint16, mox_ptype_uint32}))
            pair.valueInt = numberOf(*base) & 0xff;
        if (pair.valueInt != 0 && pair.valueInt != 1)
            return badValue;
    }
    pair.bothPresent = deprecated && newLeaf;
    pair.match = pair.bothPresent && pair.valueInt == pair.newValue;
    return pair.bothPresent && !pair.match ? conflict : 0;
}

int32_t mox_cmp_int_2_enum(MOX_DeprecatedLeaf& pair, const MOX_Property* deprecated, const MOX_Property* newLeaf,
                           const MOX_Property* base)
{
    pair.valueInt = 255;
    pair.bothPresent = pair.match = false;
    if (base) {
        if (isOneOf(base->id->type, {mox_ptype_sint16, mox_ptype_uint16, mox_ptype_uint32, mox_ptype_sint32}))
            pair.valueInt = numberOf(*base);
        return 0;
    }
    int32_t value = noEnumValue;
    if (deprecated) {
        pair.valueInt = static_cast<int16_t>(numberOf(*deprecated));
        pair.valueString = pair.convert(pair.valueInt, nullptr, &value);
        if (!pair.valueString)
            return badDeprecatedValue;
    }
    if (!newLeaf)
        return 0;
    pair.valueString = newLeaf->value.string;
    value = noEnumValue;
    if (pair.valueString)
        pair.convert(noEnumValue, pair.valueString, &value);
    if (value == noEnumValue)
        return badValue;
    pair.bothPresent = deprecated != nullptr;
    pair.match = pair.bothPresent && value == pair.valueInt;
    if (pair.bothPresent && !pair.match)
        return conflict;
    pair.valueInt = value;
    return 0;
}

MOX_Result mox_property_validate_v2(const MOX_Session& session, const MOX_Instance& instance,
                                    std::span<MOX_DeprecatedLeaf> table)
{
    for (auto& pair : table) {
        const auto* deprecated = instance.find(pair.deprecatedLeaf->name);
        const auto* newLeaf = instance.find(pair.newLeaf->name);
        const auto* base = instance.find(pair.base->name);
        if (!deprecated && !newLeaf && !base)
            continue;
        const int32_t result = pair.compare(pair, deprecated, newLeaf, base);
        if (result != 0) {
            return failure(MOX_INVALID_PARAMETER, isRestSession(session) ? reason(pair, result, deprecated, newLeaf)
                                                                         : "Invalid inputs used for leaf");
        }
    }
    return success();
}

MOX_DeprecatedLeaf* mox_get_deprecated_elem(std::span<MOX_DeprecatedLeaf> table, const MOX_PropertyDesc& base)
{
    const auto found = std::find_if(table.begin(), table.end(), [&](const auto& pair) { return pair.base == &base; });
    return found == table.end() ? nullptr : &*found;
}

int32_t mox_get_deprecated_valueint(std::span<MOX_DeprecatedLeaf> table, const MOX_PropertyDesc& base)
{
    return mox_get_deprecated_elem(table, base)->valueInt;
}

const char* mox_get_deprecated_valuestring(std::span<MOX_DeprecatedLeaf> table, const MOX_PropertyDesc& base)
{
    return mox_get_deprecated_elem(table, base)->valueString;
}

bool mox_get_deprecated_skip_once(std::span<MOX_DeprecatedLeaf> table, const MOX_PropertyDesc& base,
                                  int32_t propertyIndex)
{
    const auto* pair = mox_get_deprecated_elem(table, base);
    return pair->bothPresent && propertyIndex != pair->deprecatedLeaf->index;
}

} // namespace mox
