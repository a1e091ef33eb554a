// The security settings of the chassis are those of logical switch 0.
#pragma once

#include <optional>

#include "platform/guards.h"
#include "platform/result.h"
#include "tarix/config.h"
#include "tarix/switch.h"

namespace mox {

// Makes logical switch 0 and its configuration the current ones until the scope ends.
class InDefaultSwitch {
public:
    InDefaultSwitch()
    {
        if (getMySwitch() == 0)
            return;
        guard.emplace(0);
        if (configInit() >= 0)
            return;
        leave();
        fail(MOX_FAILED, "The configuration of the chassis cannot be read");
    }
    ~InDefaultSwitch()
    {
        if (guard)
            leave();
    }

private:
    void leave()
    {
        guard.reset();
        bestEffort(configInit());
    }

    std::optional<LogicalSwitchGuard> guard;
};

} // namespace mox
