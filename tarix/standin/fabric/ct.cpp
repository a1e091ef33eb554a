#include "tarix/ct.h"

#include <cstdlib>
#include <cstring>

#include "tarix/standin/text.h"
#include "tarix/standin/call.h"
#include "tarix/switch.h"
#include "tarix/standin/fabric/fabric.h"

using namespace tarix;

namespace {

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
