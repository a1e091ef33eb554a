#include "core/objects/budget.h"

#include <atomic>

#include <mox/operation.h>

#include "core/objects/answer_budget.h"
#include "platform/result.h"
#include "platform/system/child.h"
#include "tarix/switch.h"

namespace mox {
namespace {

constexpr char tooManyObjects[] = "The request holds or asks for too many objects";

thread_local RequestBudget* current = nullptr;
thread_local std::map<int, size_t> answered; // to that request, by logical switch

} // namespace

RequestBudget::RequestBudget()
{
    static std::atomic<uint64_t> last = 0;
    if (!current) {
        number = ++last;
        current = this;
        answered.clear();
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
    const bool enumerates = opcode == MOX_OP_ENUMERATE_INSTANCES || opcode == MOX_OP_ENUMERATE_INSTANCE_KEYS;
    if (enumerates && ++current->enumerations[{getMySwitch(), className}] > enumerationsOfClass)
        fail(MOX_NO_RESOURCES, "The request enumerates a class too often");
    if (current->readCommands >= commandsOfReads || current->changeCommands >= commandsOfChanges)
        fail(MOX_NO_RESOURCES, "The request starts too many commands");
    current->childrenBeforeCall = childrenOfThread();
}

void RequestBudget::afterCall(bool wasRead)
{
    if (!current)
        return;
    (wasRead ? current->readCommands : current->changeCommands) += childrenOfThread() - current->childrenBeforeCall;
    if (current->hasRefusedObject)
        fail(MOX_NO_RESOURCES, tooManyObjects);
}

void chargeAnswer(const MOX_Instance& object, MOX_InstanceList results)
{
    if (current && (answered[getMySwitch()] += largeValueBytes(object) + largeValueBytes(results)) > answerBytes)
        fail(MOX_NO_RESOURCES, "The request asks for too much data");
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
    taken = bytes;
    budget = current->number;
}

ObjectCharge::~ObjectCharge()
{
    if (current && current->number == budget)
        current->bytes[logicalSwitch] -= taken;
}

} // namespace mox
