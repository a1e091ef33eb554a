// The Ethernet configuration service, and its answers about the whole switch.
#include <cstdio>
#include <cstdlib>
#include <cstring>

#include "tarix/standin/call.h"
#include "tarix/standin/daemons.h"
#include "tarix/standin/ethernet/ethernet_service.h"
#include "tarix/standin/presets.h"
#include "tarix/standin/registry.h"
#include "tarix/standin/switch/settings.h"
#include "tarix/ucid.h"

using namespace tarix;

UcidAnswer::UcidAnswer(int service, int message, Handler handler) : service(service), message(message), handler(handler)
{
    registered<const UcidAnswer*>().push_back(this);
}

namespace {

using Reply = std::optional<std::string>;

EthernetSwitch& ethernet()
{
    return model().part<EthernetSwitch>();
}

const PresetShare share(Stage::Hardware, [](Preset preset) {
    ethernet().lacpCapable = ethernet().fcoeCapable = preset == Preset::Chassis;
});

const UcidAnswer forwarder(UCID_FCOE, 9, [](const std::string& request) -> Reply {
    if (wordOf(request, 0) != 20)
        return {};
    std::string reply = std::string(12, '\0') + "02:0a:0b:00:01:fc";
    reply.resize(32);
    return reply + words({int32_t(ethernet().enodes), model().records.switches[servedSwitch().number].domain});
});

const UcidAnswer enodes(UCID_FCOE, 2, [](const std::string& request) -> Reply {
    ethernet().enodes = wordOf(request, 1);
    return words({0});
});

const UcidAnswer lacpSystem(UCID_LACP, 11, [](const std::string& request) -> Reply {
    if (wordOf(request, 0) != 16)
        return {};
    return words({0, 0, 0, 0, int32_t(uint32_t{ethernet().lacpPriority} << 16 | 0x020a), 0x0b000180});
});

const UcidAnswer lacpPriority(UCID_LACP, 7, [](const std::string& request) -> Reply {
    if (wordOf(request, 0) != 0x200)
        return {};
    ethernet().lacpPriority = uint16_t(wordOf(request, 1));
    return words({0});
});

} // namespace

int is_lacp_capable_switch()
{
    const Call call(__func__);
    return call.fails ? call.code : ethernet().lacpCapable;
}

int is_switch_FCoE_capable()
{
    const Call call(__func__);
    return call.fails ? call.code : ethernet().fcoeCapable;
}

int mox_ValidateEnode(uint32_t count, char refusal[256])
{
    const Call call(__func__);
    const uint32_t limit = ethernet().fcoeCapable ? 1600 : 0;
    if (!call.fails && count <= limit)
        return 0;
    snprintf(refusal, 256, "The switch admits at most %u ENodes", limit);
    return call.fails ? call.code : -1;
}

int ucid_make_vyx_ipc_call(int service, int message, const void* request, int length, void** reply, int* replyLength,
                           int, UcidError*)
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    const std::string bytes(static_cast<const char*>(request), length);
    for (const UcidAnswer* one : registered<const UcidAnswer*>()) {
        const auto answer = one->service == service && one->message == message ? one->handler(bytes) : Reply();
        if (!answer)
            continue;
        *replyLength = int(answer->size());
        *reply = answer->empty() ? nullptr : memcpy(malloc(answer->size()), answer->data(), answer->size());
        return 0;
    }
    return -1;
}
