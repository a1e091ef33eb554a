// Who may use the classes of a family.
#pragma once

#include <map>
#include <string>
#include <vector>

namespace tarix {

// What a role may do with objects of a class.
enum class Access { None = 0, Observe = 1, Modify = 3 };

enum class Context {
    LogicalSwitch,
    Chassis,
    ChassisToChange, // served in the logical switch, but a change needs the chassis role too
};

// A static object of this type defines where classes are served, and which roles have other than their usual access to
// them.
struct ClassRights {
    ClassRights(std::vector<std::string> classes, Context, std::map<std::string, Access> byRole = {});

    std::vector<std::string> classes;
    Context context;
    std::map<std::string, Access> byRole;
};

} // namespace tarix
