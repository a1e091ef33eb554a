// Change a setting of the calling thread, and restore it at the end of the scope.
#pragma once

#include "tarix/switch.h"

namespace mox {

// Returns false when there is no such logical switch.
[[nodiscard]] inline bool selectSwitch(int logicalSwitch)
{
    setMySwitch(logicalSwitch);
    return getMySwitch() == logicalSwitch;
}

// Selects another logical switch and its configuration.
class LogicalSwitchGuard {
public:
    LogicalSwitchGuard();                           // only remembers the current one
    explicit LogicalSwitchGuard(int logicalSwitch); // throws a Failure when there is no such switch, or no record of it
    ~LogicalSwitchGuard();
    LogicalSwitchGuard(const LogicalSwitchGuard&) = delete;
    LogicalSwitchGuard& operator=(const LogicalSwitchGuard&) = delete;

private:
    int saved;
};

// Selects another Admin Domain.
class AdminDomainGuard {
public:
    explicit AdminDomainGuard(int adminDomain);
    ~AdminDomainGuard();
    AdminDomainGuard(const AdminDomainGuard&) = delete;
    AdminDomainGuard& operator=(const AdminDomainGuard&) = delete;

private:
    int saved;
};

} // namespace mox
