// The security settings of the chassis are those of logical switch 0.
#pragma once

#include <optional>

#include "platform/guards.h"
#include "tarix/config.h"
#include "tarix/switch.h"

namespace mox {

// Until the scope ends, logical switch 0 and its configuration are the current ones.
class InDefaultSwitch {
public:
    InDefaultSwitch()
    {
        if (getMySwitch() != 0) {
            guard.emplace(0);
            configInit();
        }
    }
    ~InDefaultSwitch()
    {
        if (guard) {
            guard.reset();
            configInit();
        }
    }

private:
    std::optional<LogicalSwitchGuard> guard;
};

} // namespace mox
