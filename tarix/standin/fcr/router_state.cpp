// The state of the FC router, and its LSAN tags.
#include <algorithm>
#include <cstdlib>

#include "tarix/isw.h"
#include "tarix/standin/fcr/service.h"

using namespace tarix;

// Turns the router on or off and hands out its LSAN tags as a list.
int isw_set_fcr_state(int state)
{
    return withRouter(__func__, [&](Router& router) -> int {
        if (state != ISW_ENABLED && state != ISW_DISABLED)
            return ISW_BAD_ARGUMENT;
        const auto isEnabled = [](const auto& port) {
            return port.second.admin == 1 && !(model().records.ports[port.first].flags & PortRecord::DISABLED);
        };
        // An EX-port blocks this if its configuration has it enabled and its port is not disabled;
        // it need not be online. Enabling has no such condition.
        if (state == ISW_DISABLED && std::ranges::any_of(router.exPorts, isEnabled))
            return ISW_BUSY;
        router.state = uint16_t(state);
        return 0;
    });
}

int isw_get_lsan_tag(LsanTagList** out)
{
    return withRouter(__func__, [&](Router& router) {
        auto* list = *out = static_cast<LsanTagList*>(calloc(1, sizeof(LsanTagList)));
        // Tags that do not fit the list's array are left out, and the count covers only those
        // copied.
        list->count = int32_t(std::min(router.lsanTags.size(), std::size(list->tags)));
        std::copy_n(router.lsanTags.begin(), list->count, list->tags);
        return 0;
    });
}
