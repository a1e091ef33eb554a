#include "tarix/ct.h"

#include <cstdlib>
#include <cstring>

#include "tarix/standin/text.h"
#include "tarix/standin/call.h"
#include "tarix/switch.h"
#include "tarix/standin/fabric/fabric.h"
#include "tarix/standin/fabric/hba_agents.h"
#include "tarix/standin/used_memory.h"

using namespace tarix;

namespace {

constexpr int frameHeaderLength = 24;
constexpr int replyHeaderLength = 16;

MOX_Result result(int code, const char* text)
{
    MOX_Result failed{code, 0, {}};
    strncpy(failed.text, text, sizeof failed.text - 1);
    return failed;
}

// The function that answers for a switch; empty when the switch is unknown or does not answer.
std::function<std::string(uint16_t, const Wwn&, const std::string&)> answerOf(const Wwn& wwn)
{
    for (const auto& [number, one] : model().switches)
        for (const auto& [domain, other] : one.part<Fabric>().switches)
            if (other.wwn == wwn && other.reachable)
                return other.answer;
    return {};
}

} // namespace

MOX_Result MOX_CtRequest(const uint8_t targetWwn[8], uint16_t opcode, const char* document, int32_t length,
                         char** reply, int32_t* replyLength)
{
    const Wwn target = wwnAt(targetWwn);
    *reply = nullptr;
    *replyLength = 0;

    decltype(answerOf(target)) answer;
    {
        const Call call(__func__);
        if (call.fails)
            return result(call.code, "");
        note(Event::Sent, "ct " + wwnText(targetWwn) + ' ' + std::to_string(opcode));
        answer = answerOf(target);
    }
    if (!answer)
        return result(MOX_NOT_FOUND, "switch does not answer");

    // The model is not locked here, because the other switch may need it for its answer.
    const std::string text = answer(opcode, target, std::string(document, length));
    *reply = static_cast<char*>(malloc(text.size() + 1));
    memcpy(*reply, text.c_str(), text.size() + 1);
    *replyLength = text.size();
    return {};
}

CtUnit* ct_malloc(int32_t length)
{
    const Call call(__func__);
    if (call.fails || length < 0)
        return nullptr;
    auto* unit = static_cast<CtUnit*>(calloc(1, sizeof(CtUnit) + frameHeaderLength + length));
    markUnread(unit->reserved0, unit->reserved28);
    unit->frameHeader = reinterpret_cast<uint8_t*>(unit + 1);
    unit->frameHeaderLength = frameHeaderLength;
    unit->header = unit->payload = unit->frameHeader + frameHeaderLength;
    unit->payloadLength = length;
    return unit;
}

void iu_free(CtUnit* unit)
{
    free(unit);
}

int ctCommand(const CtUnit* request, CtUnit** reply, uint32_t)
{
    *reply = nullptr;
    decltype(model().part<HbaAgents>().answer) answer;
    {
        const Call call(__func__);
        if (call.fails)
            return call.code;
        note(Event::Sent, "hba " + std::to_string(destinationOf(*request)));
        answer = model().part<HbaAgents>().answer;
    }
    const auto bytes = answer ? answer(*request) : std::nullopt;
    if (!bytes || bytes->size() < replyHeaderLength)
        return -1;
    *reply = ct_malloc(bytes->size());
    if (!*reply)
        return -1;
    memcpy((*reply)->header, bytes->data(), bytes->size());
    (*reply)->payload += replyHeaderLength;
    (*reply)->headerLength = replyHeaderLength;
    (*reply)->payloadLength -= replyHeaderLength;
    return 0;
}
