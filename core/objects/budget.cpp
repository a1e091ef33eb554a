/*
 * Counts what one request uses and ends a call with MOX_NO_RESOURCES when it goes over a limit.
 * The outermost RequestBudget of a thread becomes current and clears answer; without one, nothing
 * is counted. beforeCall() and afterCall() go in pairs around a call, since the second counts the
 * commands started since the first. Objects give their bytes back when they are destroyed, while
 * large values and texts stay counted until the next request.
 */
#include "core/objects/budget.h"

#include <mutex>
#include <optional>
#include <type_traits>

#include <mox/operation.h>

#include "core/objects/answer_budget.h"
#include "platform/result.h"
#include "platform/system/child.h"
#include "tarix/records.h"
#include "tarix/switch.h"

namespace mox {
namespace {

constexpr char tooMuchData[] = "The request asks for too much data";
constexpr char tooManyObjects[] = "The request holds or asks for too many objects";

thread_local RequestBudget* current = nullptr;

// What the current request has read, and what it holds. It has no destructor: the C library ends the process when it
// has no memory to register one for a thread.
struct Answer {
    // Set even by a charge of 0 bytes, and chargeText() counts the switches that have a value.
    std::optional<size_t> values[logicalSwitchLimit]; // bytes of large values, by logical switch
    size_t objectsAndTexts = 0;                       // bytes held now
    bool hasRead = false;
    bool hasChanged = false; // such a request gets its reply, however large it is
};
static_assert(std::is_trivially_destructible_v<Answer>);
thread_local Answer answer;

// Needs a lock, since the switch's processor has no atomic operations on 64 bits.
uint64_t nextNumber()
{
    static std::mutex mutex;
    static uint64_t last = 0;
    const std::lock_guard lock(mutex);
    return ++last;
}

} // namespace

RequestBudget::RequestBudget()
{
    if (!current) {
        // ObjectCharge compares this number, because a later budget may lie at the same address.
        number = nextNumber();
        current = this;
        answer = {};
    }
}

RequestBudget::~RequestBudget()
{
    if (current == this)
        current = nullptr;
}

void RequestBudget::beforeCall(int32_t opcode, const char* className)
{
    if (!current)
        return;
    const bool enumerates = opcode == MOX_OP_ENUMERATE_INSTANCES || opcode == MOX_OP_ENUMERATE_INSTANCE_KEYS ||
                            opcode == MOX_OP_ENUMERATE_SELECTED_INSTANCES;
    if (enumerates && ++current->enumerations[{getMySwitch(), className}] > enumerationsOfClass)
        fail(MOX_NO_RESOURCES, "The request enumerates a class too often");
    // Checked before the call only, so one call may go over the limit, and the next one fails.
    if (current->readCommands >= commandsOfReads || current->changeCommands >= commandsOfChanges)
        fail(MOX_NO_RESOURCES, "The request starts too many commands");
    current->childrenBeforeCall = childrenOfThread();
}

void RequestBudget::afterCall(bool wasRead)
{
    if (!current)
        return;
    (wasRead ? answer.hasRead : answer.hasChanged) = true;
    (wasRead ? current->readCommands : current->changeCommands) += childrenOfThread() - current->childrenBeforeCall;
    // take() has failed already, but the class may have caught that, so the call fails here at the
    // latest.
    if (current->hasRefusedObject)
        fail(MOX_NO_RESOURCES, tooManyObjects);
}

void chargeAnswer(const MOX_Instance& object, MOX_InstanceList results)
{
    if (!current)
        return;
    auto& held = answer.values[getMySwitch()];
    held = held.value_or(0) + largeValueBytes(object) + largeValueBytes(results);
    if (held > answerBytes)
        fail(MOX_NO_RESOURCES, tooMuchData);
}

void chargeText(size_t bytes)
{
    if (!current || !answer.hasRead || answer.hasChanged)
        return;
    size_t held = answer.objectsAndTexts += bytes;
    size_t logicalSwitches = 0;
    for (const auto& bytesOfValues : answer.values) {
        held += bytesOfValues.value_or(0);
        logicalSwitches += bytesOfValues.has_value();
    }
    // Each switch with large values adds 264 MiB. With 100 MiB of values on each of two switches
    // and 300 MiB of objects and texts, 500 is within 528; with one such switch, 400 exceeds 264.
    if (held > requestBytes * std::max<size_t>(logicalSwitches, 1))
        fail(MOX_NO_RESOURCES, tooMuchData);
}

void ObjectCharge::take(size_t bytes)
{
    if (!current)
        return;
    logicalSwitch = getMySwitch();
    size_t& used = current->bytes[logicalSwitch];
    if (used + bytes > RequestBudget::objectBytes) {
        current->hasRefusedObject = true;
        fail(MOX_NO_RESOURCES, tooManyObjects);
    }
    used += bytes;
    answer.objectsAndTexts += bytes;
    // Overwritten, not added up, so call take() once for each charge.
    taken = bytes;
    budget = current->number;
}

ObjectCharge::~ObjectCharge()
{
    // An object may outlive its request, and then the current budget has never counted it.
    if (!current || current->number != budget)
        return;
    current->bytes[logicalSwitch] -= taken;
    answer.objectsAndTexts -= taken;
}

} // namespace mox
