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

// Answers requests to the Ethernet service by walking a registry of static UcidAnswer objects
// until a handler with the right service and message gives a reply. Handlers read and change the
// switch-wide settings in the model. Both request functions first reset the shared exchange
// record, through which a handler learns about the standby and reports a refusal. Refusal texts
// are stored by number, so that the error can be turned into text after the call.
UcidAnswer::UcidAnswer(int service, int message, Handler handler) : service(service), message(message), handler(handler)
{
    // The registry keeps this address, so the object must outlive every request.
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

// The FCoE query handler in fcoe.cpp has the same service and message. Each passes on the codes it
// doesn't know, so their order of registration doesn't matter.
const UcidAnswer forwarder(UCID_FCOE, 9, [](const std::string& request) -> Reply {
    if (wordOf(request, 0) != 20)
        return {};
    std::string reply = std::string(12, '\0') + "02:0a:0b:00:01:fc";
    // 12 zero bytes and 17 characters make 29. Padding to 32 ends the text with zeros and puts the
    // next word at byte 32.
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
    // The priority fills the upper half of the word: 32768 gives 0x8000020a.
    return words({0, 0, 0, 0, int32_t(uint32_t{ethernet().lacpPriority} << 16 | 0x020a), 0x0b000180});
});

const UcidAnswer lacpPriority(UCID_LACP, 7, [](const std::string& request) -> Reply {
    if (wordOf(request, 0) != 0x200)
        return {};
    ethernet().lacpPriority = uint16_t(wordOf(request, 1));
    return words({0});
});

// The request that is being answered. The lock of the model protects it.
struct {
    bool onStandby = false;
    // 0 means no refusal, so a handler can't refuse with number 0.
    int refusal = 0;
} exchange;

int failWith(int number, UcidError* error)
{
    *error = {number, 0, sizeof *error, "ucid"};
    return number;
}

int answer(int service, int message, const void* request, int length, void** reply, int* replyLength, UcidError* error)
{
    const std::string bytes(static_cast<const char*>(request), length);
    for (const UcidAnswer* one : registered<const UcidAnswer*>()) {
        const auto given = one->service == service && one->message == message ? one->handler(bytes) : Reply();
        // Must come before the test for an empty reply, because a refusal also returns nothing and
        // would otherwise pass the message on.
        if (exchange.refusal)
            return failWith(exchange.refusal, error);
        if (!given)
            continue;
        const size_t size = std::min(given->size(), ethernet().longestReply);
        // Here *reply must already point to a block with room for the reply, and *replyLength
        // stays as the caller set it.
        if (exchange.onStandby && ethernet().standbyFillsBuffer) {
            memcpy(*reply, given->data(), size);
            return 0;
        }
        *replyLength = int(size);
        // The old block is freed, so on entry *reply must be null or come from malloc. The caller
        // owns the new one. An empty reply leaves the old pointer in place with length 0.
        if (size > 0)
            free(std::exchange(*reply, memcpy(malloc(size), given->data(), size)));
        return 0;
    }
    return failWith(-1, error);
}

} // namespace

Reply tarix::ucidRefusal(int number, const std::string& text)
{
    exchange.refusal = number;
    ethernet().errorTexts[number] = text;
    return {};
}

bool tarix::ucidAskedOnStandby()
{
    return exchange.onStandby;
}

int vyxconfig_ethsw_supported()
{
    const Call call(__func__);
    return call.fails ? call.code : model().chassis.ethernetService;
}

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
    // Without FCoE the limit is 0, so only a count of 0 passes.
    const uint32_t limit = ethernet().fcoeCapable ? 1600 : 0;
    if (!call.fails && count <= limit)
        return 0;
    snprintf(refusal, 256, "The switch admits at most %u ENodes", limit);
    return call.fails ? call.code : -1;
}

int ucid_make_vyx_ipc_call(int service, int message, const void* request, int length, void** reply, int* replyLength,
                           int, UcidError* error)
{
    const Call call(__func__);
    // Clears the refusal of the previous request, which would otherwise make this one fail at the
    // first registered answer.
    exchange = {};
    return call.fails ? failWith(call.code, error)
                      : answer(service, message, request, length, reply, replyLength, error);
}

int ucid_make_vyx_ipc_call_standby(int service, int message, const void* request, int length, void** reply,
                                   int* replyLength, int, UcidError* error)
{
    const Call call(__func__);
    exchange = {.onStandby = true};
    return call.fails ? failWith(call.code, error)
                      : answer(service, message, request, length, reply, replyLength, error);
}

void ucid_lib_map_errnum_to_string(int, int, const UcidError* error, char* text, int size)
{
    const Call call(__func__);
    const auto known = ethernet().errorTexts.find(error->number);
    if (known != ethernet().errorTexts.end())
        snprintf(text, size, "%s", known->second.c_str());
    else
        snprintf(text, size, "Error %d of the Ethernet service", error->number);
}
