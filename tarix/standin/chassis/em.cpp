#include "tarix/em.h"

#include <cstdio>
#include <cstring>

#include "tarix/optional.h"
#include "tarix/standin/call.h"
#include "tarix/standin/chassis/inventory.h"

using namespace tarix;

namespace {

// Of a logical switch that has got another WWN.
struct FactoryWwn {
    std::optional<Wwn> wwn;
};

} // namespace

int em_GetOneInventory(int type, int unit, EmInventory* inventory)
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    const auto found = model().part<Inventory>().units.find({type, unit});
    if (found == model().part<Inventory>().units.end())
        return -113;
    *inventory = found->second;
    return 0;
}

int em_get_hil_led_blade_disabled(const EmInventory* blade)
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    const auto found = model().part<Inventory>().units.find({EM_CLASS_BLADE, blade->unit});
    return found == model().part<Inventory>().units.end() || found->second.state != EM_ON;
}

int em_get_slot_count(int* count)
{
    const Call call(__func__);
    if (!call.fails)
        *count = model().chassis.slots;
    return call.code;
}

int em_IsTelcoModel(int* flag)
{
    const Call call(__func__);
    if (!call.fails)
        *flag = model().chassis.telco;
    return call.code;
}

int em_IsSupplierBrandedSwitch(int)
{
    const Call call(__func__);
    return call.fails ? call.code : model().chassis.supplierBranded;
}

int em_GetEnclosureModel(uint32_t size, char* text)
{
    const Call call(__func__);
    if (!call.fails)
        snprintf(text, size, "%s", model().chassis.enclosure.c_str());
    return call.code;
}

int em_GetSwitchWWN(int logicalSwitch, uint8_t wwn[8])
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    const LogicalSwitch* asked = findSwitch(logicalSwitch);
    if (!asked && logicalSwitch != -1)
        return -1;
    memcpy(wwn, asked ? asked->wwn.data() : model().chassis.wwn.data(), 8);
    return 0;
}

int em_GetFactoryWWN(int logicalSwitch, uint8_t wwn[8])
{
    const Call call(__func__);
    LogicalSwitch* asked = findSwitch(logicalSwitch);
    if (call.fails || !asked)
        return call.fails ? call.code : -1;
    memcpy(wwn, asked->part<FactoryWwn>().wwn.value_or(asked->wwn).data(), 8);
    return 0;
}

int em_SetSwitchWWN(const uint8_t wwn[8])
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    LogicalSwitch* current = currentSwitch();
    if (!current)
        return -118;
    auto& factory = current->part<FactoryWwn>().wwn;
    factory = factory.value_or(current->wwn);
    memcpy(current->wwn.data(), wwn, 8);
    return 0;
}

int em_CommitSwitchWWN()
{
    const Call call(__func__);
    return call.code;
}

int hil_get_wwn_alloc(int use, uint32_t* offset)
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    constexpr int ofChassis = 3;
    if (use != ofChassis || !model().chassis.wwnOffset)
        return -10;
    *offset = *model().chassis.wwnOffset;
    return 0;
}
