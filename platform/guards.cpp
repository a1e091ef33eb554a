#include "platform/guards.h"

#include "platform/log.h"
#include "platform/result.h"
#include "tarix/config.h"
#include "tarix/geps.h"

namespace mox {

LogicalSwitchGuard::LogicalSwitchGuard() : saved(getMySwitch())
{
}

LogicalSwitchGuard::LogicalSwitchGuard(int logicalSwitch) : LogicalSwitchGuard()
{
    if (logicalSwitch >= switchRecordLimit)
        fail(MOX_NOT_FOUND, format("Logical switch %d cannot be managed: the highest one is %d", logicalSwitch,
                                   switchRecordLimit - 1));
    if (logicalSwitch == saved)
        return;
    // If the selection fails, nothing may run on the current logical switch instead, nor with its configuration.
    if (!selectSwitch(logicalSwitch))
        fail(MOX_NOT_FOUND, format("Logical switch %d cannot be selected", logicalSwitch));
    if (configInit() < 0)
        fail(MOX_FAILED, format("The configuration of logical switch %d cannot be read", logicalSwitch));
}

LogicalSwitchGuard::~LogicalSwitchGuard()
{
    if (getMySwitch() != saved && (!selectSwitch(saved) || configInit() < 0))
        MOX_LOG(Important, "Logical switch %d cannot be selected again", saved);
}

AdminDomainGuard::AdminDomainGuard(int adminDomain) : saved(geps_ad_code())
{
    if (adminDomain != saved)
        gset_ad_code(adminDomain);
}

AdminDomainGuard::~AdminDomainGuard()
{
    gset_ad_code(saved);
}

} // namespace mox
