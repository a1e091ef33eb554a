// Names of the metadata as REST documents have them.
#pragma once

#include <string>
#include <string_view>

#include "core/objects/instance.h"

namespace mox {

// The REST name of a class or a property, in camel case if the calling thread has asked for that. Without a REST name
// it is the plain name.
class RestName {
public:
    RestName(const char* restName, const char* name)
    {
        mox_getCamelCase(restName && *restName ? restName : name ? name : "", text);
    }
    explicit RestName(const MOX_Instance& object) : RestName(object.classId.restName, object.classId.name) {}
    explicit RestName(const MOX_PropertyDesc& property) : RestName(property.restName, property.name) {}
    operator std::string_view() const { return text; }
    std::string string() const { return text; }

private:
    char text[106];
};

// The name of one item of a list. Without one, as in some class modules, it is that of the list.
inline const char* itemName(const MOX_PropertyDesc& list)
{
    return *list.restItemName ? list.restItemName : list.restName;
}

} // namespace mox
