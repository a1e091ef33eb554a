#include <mox/plugin_kit/switch.h>

#include <algorithm>

#include "platform/switch/em_objects.h"
#include "platform/switch/features.h"
#include "platform/switch/switch_records.h"
#include "providers/plugin_kit/results.h"
#include "tarix/chassis.h"
#include "tarix/em.h"
#include "tarix/ham.h"
#include "tarix/isw.h"
#include "tarix/ls.h"
#include "tarix/trace.h"
#include "tarix/ucid.h"

using namespace mox;

namespace {

constexpr int32_t ethernetBlade = 74;
constexpr int32_t bladesWithoutFicon[] = {19, 36, 39};

bool anySlot(bool (*test)(int32_t slot))
{
    for (int32_t slot = 1; slot <= getNumberOfSlots(); ++slot) {
        if (test(slot))
            return true;
    }
    return false;
}

bool canRoute(int32_t slot)
{
    return fswitchisFCRCapable(switchHandle(), slot) == 1;
}

bool runsFcoe(int32_t slot)
{
    EmInventory blade{};
    return em_GetOneInventory(EM_CLASS_BLADE, slot, &blade) == 0 && getBladeId(blade.bladeType) == ethernetBlade &&
           blade.state == EM_ON && em_get_hil_led_blade_disabled(&blade) == 0;
}

} // namespace

int32_t isFCRSupported()
{
    if (!hasFabricTag() || !(isPizzaBoxType(sysconModel()) ? canRoute(0) : anySlot(canRoute)))
        return 0;
    return !VF_ENABLED() || ls_get_attribute(getMySwitch(), "BSW", nullptr) != 0;
}

int32_t isFCREnabled()
{
    uint16_t state = 0;
    return isw_get_fcr_state(&state) == 0 && state == ISW_ENABLED;
}

int32_t isFCoEEnabled()
{
    if (vyxconfig_ethsw_supported() <= 0 || ls_get_sys_attribute("ETHSW_ENABLED", nullptr) <= 0)
        return 0;
    return isPizzaBoxType(sysconModel()) || anySlot(runsFcoe);
}

int32_t isFiconDisabledBlade(int32_t slot)
{
    EmInventory blade{};
    return em_GetOneInventory(EM_CLASS_BLADE, slot, &blade) == 0 &&
           std::ranges::count(bladesWithoutFicon, getBladeId(blade.bladeType)) > 0;
}

int32_t mox_Fid2Swno(int32_t fabricId)
{
    constexpr int32_t searched = 16;
    for (int32_t logicalSwitch = 0; logicalSwitch < searched; ++logicalSwitch)
        if (fabricId > 0 && ls_get_attribute(logicalSwitch, "FID", nullptr) == fabricId)
            return logicalSwitch;
    return -1;
}

int32_t getSwitchEnclosureModel(char* text, uint32_t size)
{
    if (!text)
        return -1;
    std::fill_n(text, size, '\0');
    return em_GetEnclosureModel(size, text);
}

int64_t getTraceDumpTime()
{
    TraceDumpStatus slots[12]{};
    const int slot = getThisCPSlot();
    if (slot < 0)
        return -1;
    trace_mgmt_init();
    if (trace_dump_get_status(slots, std::size(slots)) != 0 || slot >= static_cast<int>(std::size(slots)))
        return -1;
    return slots[slot].time;
}

int32_t mox_getAllEmObjects(EmObject** out)
{
    if (!out)
        return -1;
    *out = nullptr;
    return guardedWith(-1, [&] {
        std::vector<EmObject> objects;
        if (mox::mox_getAllEmObjects(objects) != 0)
            return -1;
        *out = plugin_kit::handOut<EmObject>(objects).release();
        return static_cast<int32_t>(objects.size());
    });
}

int32_t for_each_object(EmObject* objects, int32_t count, int32_t (*test)(EmObject*, int32_t zero))
{
    if (!objects || !test)
        return -1;
    int32_t passed = 0;
    for (int32_t left = count; left > 0; --left)
        passed += test(&objects[left - 1], 0) == 0;
    return passed;
}

int32_t getSensorByIndex(const EmObject* objects, int32_t count, int32_t n)
{
    for (int32_t i = 0; objects && i < count && n > 0; ++i) {
        const int32_t sensors = getObjNumSensors(objects[i]);
        if (n <= sensors)
            return getSensorID(objects[i], n);
        n -= sensors;
    }
    return -1;
}
