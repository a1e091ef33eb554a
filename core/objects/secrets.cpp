#include "core/objects/secrets.h"

#include <cstring>

#include "core/objects/instance.h"
#include "core/objects/types.h"

namespace mox {

static void wipe(char* text)
{
    if (text)
        explicit_bzero(text, strlen(text));
}

void wipeSecret(MOX_Property& property)
{
    if (!isSecret(*property.id))
        return;
    auto& value = property.value;
    const auto& type = propertyType(property.id->type);
    if (type.type == mox_ptype_string) {
        wipe(value.string);
    } else if (type.type == mox_ptype_string_array) {
        for (int32_t i = 0; value.strings.items && i < value.strings.count; ++i)
            wipe(value.strings.items[i]);
    } else if (type.type == mox_ptype_valuemap) {
        wipe(value.valueMap.value);
    } else if (type.kind == ValueKind::ValueMap || type.kind == ValueKind::NestedList) {
        for (int32_t i = 0; value.valueMaps.items && i < value.valueMaps.count; ++i)
            wipe(value.valueMaps.items[i].value);
    } else if (type.isArray) {
        if (value.numbers.items && value.numbers.count > 0)
            explicit_bzero(value.numbers.items, size_t(value.numbers.count) * type.size);
    } else if (type.kind != ValueKind::Objects) {
        explicit_bzero(&value, sizeof value);
    }
}

SecretsGuard::~SecretsGuard()
{
    for (const auto& property : instance.properties)
        wipeSecret(*property);
}

} // namespace mox
