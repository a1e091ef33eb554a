// Whether the FC router runs, and its LSAN tags.
#include <algorithm>
#include <cstdlib>

#include "tarix/isw.h"
#include "tarix/standin/call.h"
#include "tarix/standin/fcr/router.h"

using namespace tarix;

namespace {

constexpr int noRouter = -5;

} // namespace

int isw_set_fcr_state(int state)
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    constexpr int enabled = 1;
    constexpr int disabled = 2;
    auto& router = model().part<RouterService>();
    if (!router)
        return noRouter;
    if (state != enabled && state != disabled)
        return -22;
    const auto isEnabled = [](const auto& port) { return port.second.admin == enabled; };
    if (state == disabled && std::ranges::any_of(router->exPorts, isEnabled))
        return -16;
    router->state = uint16_t(state);
    return 0;
}

int isw_get_lsan_tag(LsanTagList** out)
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    const auto& router = model().part<RouterService>();
    if (!router)
        return noRouter;
    auto* list = *out = static_cast<LsanTagList*>(calloc(1, sizeof(LsanTagList)));
    list->count = int32_t(std::min(router->lsanTags.size(), std::size(list->tags)));
    std::copy_n(router->lsanTags.begin(), list->count, list->tags);
    return 0;
}
