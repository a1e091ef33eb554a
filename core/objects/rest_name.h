// Names of the metadata as REST documents have them.
#pragma once

#include <string>
#include <string_view>

#include "core/objects/instance.h"

namespace mox {

// Whether the calling thread has asked for names in camel case.
bool usesCamelCase();

// The REST name of a class or a property, in camel case if the calling thread has asked for that. Without a REST name
// it is the plain name.
class RestName {
public:
    RestName(const char* restName, const char* name) : shown(restName && *restName ? restName : name ? name : "")
    {
        if (!usesCamelCase())
            return;
        mox_getCamelCase(shown.data(), converted);
        shown = converted;
    }
    explicit RestName(const MOX_Instance& object) : RestName(object.classId.restName, object.classId.name) {}
    explicit RestName(const MOX_PropertyDesc& property) : RestName(property.restName, property.name) {}
    RestName(const RestName&) = delete;
    RestName& operator=(const RestName&) = delete;
    operator std::string_view() const { return shown; }
    std::string string() const { return std::string(shown); }

private:
    std::string_view shown;
    char converted[106];
};

// The name of one item of a list. Without one, as in some class modules, it is that of the list.
inline const char* itemName(const MOX_PropertyDesc& list)
{
    return *list.restItemName ? list.restItemName : list.restName;
}

} // namespace mox
