// slotconfig: powers a slot off or on, or restores its configuration.
#include "core/kit/required.h"
#include "platform/switch/hardware.h"
#include "providers/operations/slots/classes.h"
#include "providers/operations/slots/extension_errors.h"
#include "tarix/chassis.h"
#include "tarix/em_units.h"
#include "tarix/esm_maintenance.h"
#include "tarix/slots.h"
#include "tarix/switch.h"

using namespace mox;
using namespace mox::diagnostics;

namespace {

constexpr Word<> powerReasons[] = {
    {"request timed out", SLOT_TIMED_OUT},
    {"this operation is not supported on this slot", SLOT_NOT_SUPPORTED},
    {"not ready to power %s slot", SLOT_NOT_READY},
    {"invalid switch to power %s slot", SLOT_INVALID_SWITCH},
    {"invalid slot number", SLOT_INVALID},
    {"unable to power %s vacant slot", SLOT_VACANT},
    {"slot is already powered %s", SLOT_ALREADY_SO},
    {"slot must be powered off first", SLOT_NOT_OFF},
    {"not enough power to turn on slot", SLOT_LACKS_POWER},
    {"unable to power %s slot from standby CP", SLOT_FROM_STANDBY},
    {"unable to power off slot, DIAG is running post", SLOT_RUNS_POST},
    {"unable to power %s slot, busy processing a previous hotplug command", SLOT_BUSY},
    {"can't power %s slot, its switch is shutdown, try running switchstart", SLOT_SWITCH_SHUT_DOWN},
    {"unable to power off slot, software loading on this slot", SLOT_LOADING},
    {"unable to power off slot, the standby firmware does not support this action", SLOT_OLD_STANDBY},
    {"blade is not allowed to power off when chassis is running POST2. Please try after sometime", SLOT_RUNS_POST2},
};

mox_obj_err_t blade_pwroff_retreason(int32_t code, bool off)
{
    const auto reason = format(wordOfValue(powerReasons, code, "unable to power %s slot"), off ? "off" : "on");
    return platformError(code, reason, MOX_ERROR, MOX_AREA_ENVIRONMENTAL_MONITOR);
}

[[noreturn]] void refuseInvalid(const ObjectRequest& request, const char* text)
{
    refuseObject(request, MOX_INVALID_PARAMETER, text);
}

int32_t slotOf(const ObjectRequest& request)
{
    const auto slot = requiredKeyInteger(request, ZORVANT_SLOTCONFIG_SLOTNUMBER_ID, "slot number is absent");
    const int32_t slots = mox_getNumOfSlots();
    if (isSlotBased() ? slot < 1 || slot > slots : slot >= slots)
        refuseProperty(request, ZORVANT_SLOTCONFIG_SLOTNUMBER_ID,
                       libraryError(MOX_INVALID_PARAMETER, "invalid slot number"));
    return static_cast<int32_t>(slot);
}

bool asksForPower(const ObjectRequest& request)
{
    const auto* action = find(request.instance, ZORVANT_SLOTCONFIG_SLOTCFGACTION_ID);
    if (!action)
        refuseObject(request, MOX_MISSING_KEY, "action is missing from the input");
    if (textOf(*action) != "default" && textOf(*action) != "power")
        refuseInvalid(request, "invalid inputs provided for action.Valid values are default or power");
    return textOf(*action) == "power";
}

bool asksForReset(const ObjectRequest& request)
{
    const auto reset = findInteger(request.instance, ZORVANT_SLOTCONFIG_RESET_ID);
    if (reset && *reset != 1)
        refuseInvalid(request, *reset == 0 ? "operation not supported" : "invalid inputs provided for reset");
    return reset.has_value();
}

std::optional<bool> asksForOff(const ObjectRequest& request)
{
    if (!find(request.instance, ZORVANT_SLOTCONFIG_POWERSTATE_ID))
        return std::nullopt;
    const auto state = findText(request.instance, ZORVANT_SLOTCONFIG_POWERSTATE_ID);
    if (!state)
        refuseInvalid(request, "no input provided for powerstate");
    if (state != "off" && state != "on") {
        const auto text = format("incorrect mode \"%s\" provided.", std::string(*state).c_str());
        refuseAs(request, MOX_OP_SET, platformError(MOX_INVALID_PARAMETER, text, MOX_ERROR, MOX_AREA_REST));
    }
    return state == "off";
}

void power(const ObjectRequest& request, int32_t slot, bool off)
{
    if (slot == 0)
        refuseInvalid(request, "not supported on this platform");
    if (const int32_t code = (off ? em_SlotPowerOff : em_SlotPowerOn)(getMySwitch(), slot))
        refuseProperty(request, ZORVANT_SLOTCONFIG_POWERSTATE_ID, blade_pwroff_retreason(code, off));
    slotManualPoweroffSet(slot, off);
    if (!off)
        emUpdatePersistentBmp(slot, 0);
}

// Checks a blade and clears its extension configuration. Returns its id.
int32_t prepareBlade(const ObjectRequest& request, int32_t slot, bool reset)
{
    EmInventory blade{};
    if (const int32_t code = em_GetOneInventory(EM_CLASS_BLADE, slot, &blade); code != 0 && code != EM_NOT_PRESENT)
        refuseObject(request, MOX_FAILED, "unable to retrieve the type of the blade");
    if (blade.type == EM_CP_BLADE || blade.type == EM_CP_BLADE_2 || blade.type == EM_CORE_BLADE)
        refuseInvalid(request, "not supported on core and cp blades.");
    if (reset && (blade.state == EM_VACANT || blade.state == EM_INSERTED))
        refuseInvalid(request, "not supported on vacant or inserted slots.");
    if (reset && ls_mgr_set_sysmod_handle(nullptr) != 0)
        refuseInvalid(request, "sysmod handle failed.");
    requireCleared(request, esm_config_clear(ESM_SLOT_APPLICATION, ESM_CLEAR, slot, 1, 0));
    return static_cast<uint16_t>(blade.bladeType >> 8);
}

// Restores the configuration of a slot. With reset, its ports also return to the default switch. If a step fails, the
// earlier ones are not undone.
void restore(const ObjectRequest& request, int32_t slot, bool reset)
{
    constexpr size_t longestReason = 255;
    const int32_t bladeId = slot != 0 ? prepareBlade(request, slot, reset) : 0;
    restore_slot_to_portCfgDefault(slot);
    if (!reset)
        return;
    MOX_LsStatus status{};
    if (const int32_t code = ls_mgr_restore_slot_to_default(slot, &status, 0, 1))
        refuseAs(
            request, MOX_OP_SET,
            platformError(code, cutText(orEmpty(status.reason), longestReason), MOX_ERROR, MOX_AREA_VIRTUAL_FABRIC));
    if (slot != 0)
        hasm_update_bid(slot, bladeId);
}

void configureSlot(const ObjectRequest& request)
{
    const int32_t slot = slotOf(request);
    const bool isPower = asksForPower(request);
    const bool reset = asksForReset(request);
    const auto off = asksForOff(request);
    if (isPower ? reset : off.has_value())
        refuseInvalid(request, "use reset with default action and power-state with power action type");
    if (!isPower)
        return restore(request, slot, reset);
    if (off)
        power(request, slot, *off);
}

} // namespace

MOX_Result mox::mox_slotconfig(MOX_Session* session, const uint8_t*, MOX_Operation* operation)
{
    const SoleInput input{ZORVANT_SLOTCONFIG_ID.name, "invalid class name", "invalid number of objects",
                          "null object passed"};
    return withSoleInput(session, operation, input, configureSlot);
}
