// The RBAC classes: each groups commands, and the management classes that do the same jobs.
#pragma once

#include <span>
#include <string>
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
const CommandGroup* findCommandGroup(const char* name); // in any case; NULL for none
const CommandGroup& commandGroupOf(std::string_view managementClass);

// An administrator's role lists RBAC classes. One of the system lists management classes, and the weakest counts.
Access permissionOn(const Role&, const CommandGroup&);

} // namespace tarix
