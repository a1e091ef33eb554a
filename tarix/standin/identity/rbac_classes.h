// The RBAC classes. Each is a group of commands, with the management classes that do the same.
#pragma once

#include <span>
#include <string_view>
#include <vector>

#include "tarix/standin/identity/accounts.h"

namespace tarix {

struct CommandGroup {
    const char* name;
    Context context;
    std::vector<const char*> commands; // each with the options "show" and "set"
    std::vector<const char*> stems;    // how the names of its management classes begin, after "Zorvant_"
    bool ofEveryRole = false;
};

std::span<const CommandGroup> commandGroups();
const CommandGroup* findCommandGroup(const char* name); // in any letter case; NULL for none
const CommandGroup& commandGroupOf(std::string_view managementClass);

// The permission of a role on an RBAC class. Roles that administrators define list RBAC classes. Those of the system
// list management classes, of which the one with the weakest access decides.
Access permissionOn(const Role&, const CommandGroup&);

} // namespace tarix
