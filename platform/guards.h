// Settings of the calling thread, changed for a while and always put back.
#pragma once

namespace mox {

// Works on another logical switch.
class LogicalSwitchGuard {
public:
    LogicalSwitchGuard();                           // only remembers the current one
    explicit LogicalSwitchGuard(int logicalSwitch); // throws a Failure when there is no such switch
    ~LogicalSwitchGuard();
    LogicalSwitchGuard(const LogicalSwitchGuard&) = delete;
    LogicalSwitchGuard& operator=(const LogicalSwitchGuard&) = delete;

private:
    int saved;
};

// Works in another Admin Domain.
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
