// Zorvant_Blade: the list of slots, and the method SwapBlade.
#include "providers/chassis/blades/blade.h"

#include "core/kit/enumeration.h"
#include "core/kit/method_objects.h"
#include "core/kit/required.h"
#include "platform/switch/em_objects.h"
#include "platform/switch/hardware.h"
#include "platform/switch/switch_records.h"
#include "platform/switch/system_module.h"
#include "tarix/ham.h"

using namespace mox;

namespace {

// The inventory also holds other objects and absent ones. All three conditions are needed, or they
// would show up as blades.
bool is_blade(const EmObject& object)
{
    return object.objectClass == EM_CLASS_BLADE && !object.absent && object.usable;
}

void mox_CreateBladeObjectKeys(MOX_Session* session, ListBuilder& list, int32_t slot)
{
    set(session, list.addBare(), ZORVANT_BLADE_SLOTNUMBER_ID, slot);
}

// Numbers the slots from 1, except that a single slot gets 0: a count of 8 gives 1 to 8, a count
// of 1 gives just 0.
MOX_Result listSlots(MOX_Session* session, ListBuilder& list)
{
    int slots = 0;
    if (const int status = em_get_slot_count(&slots))
        return list.error(monitorError(status, "unable to get total blade count"));
    for (int32_t slot = 1; slot <= slots; ++slot)
        mox_CreateBladeObjectKeys(session, list, slots == 1 ? 0 : slot);
    return list.finish(IfNone::NoEntries);
}

// Takes the slot number from the unit in each blade's inventory. If one inventory cannot be read,
// the whole enumeration fails instead of leaving that blade out.
MOX_Result listBlades(MOX_Session* session, ListBuilder& list)
{
    std::vector<EmObject> objects;
    if (mox_getAllEmObjects(objects) != 0)
        return list.error(monitorError(-1, "Could not get EM inventory"));
    for (const auto& object : objects) {
        if (!is_blade(object))
            continue;
        EmInventory blade{};
        if (const int status = em_obj_inventory(object.handle, &blade))
            return failure(status);
        mox_CreateBladeObjectKeys(session, list, blade.unit);
    }
    return list.finish(IfNone::NoEntries);
}

struct Outcome {
    std::string message;
    int32_t severity;
    int32_t code;
};

// Never returns an empty list: there is one outcome for success, and at least one for a failure.
std::vector<Outcome> swapBlades(uint32_t slot, uint32_t otherSlot)
{
    // The module is needed only for the platform test. It lives until the end of the if statement
    // and is gone before the swap begins.
    if (const OpenModule system; !system.opened)
        return {{"Failed to open sysmod", MOX_ERROR, -1}};
    else if (!sysCfgIsSlotBased(system.module))
        return {{"Operation is not support on this platform", MOX_ERROR, -1}};

    int waiting = 0;
    const int status = fswitchPerformBladeSwap(switchHandle(), slot, otherSlot, &waiting);
    if (status == 0)
        return {{"Success", 0, 0}};
    std::vector<Outcome> refusals;
    // The library updates waiting with each call, and the loop ends when it reaches 0. left starts
    // at the first count and falls even when a message cannot be read, so 3 waiting messages mean
    // at most 3 calls.
    for (int left = waiting; left > 0 && waiting > 0; --left) {
        const char* message = nullptr;
        int code = 0;
        if (fswitchBladeSwapGetErrorMsg(switchHandle(), &waiting, &message, &code) == 0)
            refusals.push_back({message ? message : "", MOX_ERROR, code});
    }
    // Covers a failed swap for which no message could be fetched, so the client still sees the
    // status.
    if (refusals.empty())
        refusals.push_back({"Blade swap failed", MOX_ERROR, status});
    return refusals;
}

InstancePtr setup_error_object(MOX_Session* session, const uint8_t* targetWwn, const Outcome& outcome)
{
    auto status = newObject(session, targetWwn, ZORVANT_ERROR_ID);
    set(session, *status, ZORVANT_ERROR_MSG_ID, outcome.message);
    set(session, *status, ZORVANT_ERROR_SEVERITY_ID, outcome.severity);
    set(session, *status, ZORVANT_ERROR_REASONCODE_ID, outcome.code);
    return status;
}

} // namespace

// Slots count from 1 on a slot-based system and from 0 on others: with 8 slots the valid ranges
// are 1 to 8 and 0 to 7.
bool mox::isValidSlot(int32_t slot)
{
    const int32_t slots = mox_getNumOfSlots();
    return isSlotBased() ? slot >= 1 && slot <= slots : slot >= 0 && slot < slots;
}

int32_t mox::getcp_number(int32_t slot)
{
    // Running control processors report their numbers. For others, the number follows from the first processor slot of
    // the model.
    if (const int number = getThisCPNum(); number >= 0 && slot == getThisCPSlot())
        return number;
    if (const int number = getPeerCPNum(); number >= 0 && slot == getPeerCPSlot())
        return number;
    constexpr struct {
        int32_t model;
        int32_t firstSlot;
    } layouts[] = {{62, 6}, {141, 6}, {77, 4}, {142, 4}, {165, 1}, {166, 1}, {179, 1}, {180, 1}, {200, 1}, {201, 1}};
    constexpr int32_t usualFirstSlot = 5;
    // For model 62, slot 7 gives 7 - 6 = 1. A model that is not in the table uses 5, so slot 5
    // gives 0.
    const int32_t model = sysconModel();
    for (const auto& layout : layouts)
        if (layout.model == model)
            return slot - layout.firstSlot;
    return slot - usualFirstSlot;
}

// Gives -1 when the lookup fails and 0 when no blade is present in the slot, so the two cases can
// be told apart.
int32_t mox::getbladePwrRT(int32_t slot)
{
    std::optional<EmChassisUnit> blade;
    const int status = findChassisUnit(blade, [&](const EmChassisUnit& unit) {
        // Other units carry unit numbers too. Without the type test, a fan numbered 3 could be
        // taken for the blade in slot 3.
        const bool isBlade = unit.type != EM_FAN && unit.type != EM_POWER_SUPPLY && unit.type != EM_WWN_CARD;
        return isBlade && unit.presence >= EmChassisUnit::PRESENT && unit.unit == slot;
    });
    return status != 0 ? -1 : blade ? blade->secondPower : 0;
}

// REST clients also get the empty slots.
MOX_Result mox::mox_EnumerateBladeInstanceKeys(MOX_Session* session, const MOX_ClassId* id, const uint8_t* targetWwn,
                                               MOX_InstanceList* out)
{
    ListBuilder list(session, id, targetWwn, out);
    return isRestSession(session) ? listSlots(session, list) : listBlades(session, list);
}

// Needs exactly two blades. The outcomes of the swap, failures included, go back as Zorvant_Error
// objects in the results, so the method itself returns success once a swap was tried.
MOX_Result mox::mox_SwapBlade(MOX_Session* session, const uint8_t* targetWwn, MOX_Operation* operation)
{
    if (operation->objects.count != 2)
        return failure(MOX_INVALID_PARAMETER, "Invalid no. of objects");

    constexpr MethodObjects blades{.className = "Zorvant_Blade",
                                   .foreignText = "Not an instance of Zorvant_Blade class",
                                   .foreignOpcode = MOX_OP_EXTRINSIC};
    // Filled in the order of the input objects. No swap is tried unless forEachInput accepts them.
    std::vector<uint32_t> slots;
    const bool named = forEachInput(session, operation, blades, [&](const ObjectRequest& blade) {
        const auto slot = requiredKeyInteger(blade, ZORVANT_BLADE_SLOTNUMBER_ID, "Slot No is absent");
        slots.push_back(static_cast<uint32_t>(slot));
    });
    if (!named)
        return success();

    InstanceList statuses;
    for (const auto& outcome : swapBlades(slots.at(0), slots.at(1)))
        statuses.add(setup_error_object(session, targetWwn, outcome));
    // release hands the list over to the operation, so statuses must not be used after this.
    addResults(*operation, statuses.release());
    return success();
}
