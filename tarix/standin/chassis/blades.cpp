#include "tarix/blades.h"

#include <algorithm>
#include <cstdlib>
#include <cstring>

#include "tarix/standin/call.h"
#include "tarix/standin/chassis/inventory.h"
#include "tarix/standin/chassis/settings.h"
#include "tarix/standin/ethernet/extension.h"
#include "tarix/standin/fabric/links.h"
#include "tarix/standin/ports/settings.h"
#include "tarix/standin/used_memory.h"

using namespace tarix;

namespace {

constexpr int extensionBlade = 186;

const EmInventory* bladeIn(int slot)
{
    const auto& units = model().part<Inventory>().units;
    const auto found = units.find({EM_CLASS_BLADE, slot});
    return found == units.end() || found->second.state == EM_VACANT ? nullptr : &found->second;
}

bool isExtensionSlot(int slot)
{
    return bladeIn(slot) && (bladeIn(slot)->bladeType >> 8 & 0xffff) == extensionBlade;
}

std::vector<int> extensionSlots()
{
    std::vector<int> slots;
    for (int slot = 0; slot <= model().chassis.slots; ++slot)
        if (isExtensionSlot(slot))
            slots.push_back(slot);
    return slots;
}

int supports(const char* function, int slot, int mode, std::initializer_list<int> modes)
{
    const Call call(function);
    return call.fails ? call.code : isExtensionSlot(slot) && std::ranges::count(modes, mode);
}

// Returns the modes of a running extension blade. For any other slot it returns NULL and sets the service's last error.
EsmBladeConfig* configOf(int slot)
{
    if (!isExtensionSlot(slot) || bladeIn(slot)->state != EM_ON) {
        lastEsmText() = "The slot has no extension blade that is ready";
        return nullptr;
    }
    auto usual = usedMemory<EsmBladeConfig>();
    usual.slot = slot;
    usual.veMode = ESM_10VE;
    usual.geMode = ESM_GE_COPPER;
    usual.appMode = ESM_APP_FCIP;
    usual.changes = 0;
    return &model().part<BladeSettings>().modes.try_emplace(slot, usual).first->second;
}

int portsIn(const auto& ports, int slot)
{
    return int(std::ranges::count_if(ports, [&](const auto& port) { return port.second.slot == slot; }));
}

void swapSettings(int port, int otherPort)
{
    Port &one = model().ports.at(port), &other = model().ports.at(otherPort);
    std::swap(one.name, other.name);
    std::swap(one.configuration, other.configuration);
    std::swap(one.speed, other.speed);
    std::swap(one.part<PortSettings>(), other.part<PortSettings>());
    std::swap(one.part<PortBinding>(), other.part<PortBinding>());

    PortRecord &record = model().records.ports[port], &otherRecord = model().records.ports[otherPort];
    std::swap(record.area, otherRecord.area);
    std::swap(record.disableReason, otherRecord.disableReason);
    const uint32_t change = (record.flags ^ otherRecord.flags) & PortRecord::DISABLED;
    record.flags ^= change;
    otherRecord.flags ^= change;
    for (const int changed : {port, otherPort}) {
        updateAddress(changed);
        updateLink(changed);
    }
}

} // namespace

int fswitchPortsOnBlade(SwitchHandle, int slot)
{
    const Call call(__func__);
    return call.fails ? call.code : portsIn(model().ports, slot);
}

int fbladeNumGePortsGet(int slot)
{
    const Call call(__func__);
    return call.fails ? call.code : portsIn(model().gePorts, slot);
}

int fswitchPerformBladeSwap(SwitchHandle, uint32_t slot, uint32_t otherSlot, int* messages)
{
    const Call call(__func__);
    *messages = 0;
    if (call.fails)
        return call.code;
    auto& refusals = model().part<BladeSettings>().swapRefusals;
    refusals.clear();
    for (const uint32_t one : {slot, otherSlot})
        if (portsIn(model().ports, int(one)) == 0)
            refusals.push_back({1, "Slot " + std::to_string(one) + " has no port blade"});
    if (slot == otherSlot)
        refusals.push_back({2, "A blade cannot be swapped with itself"});
    if (refusals.empty() && bladeIn(int(slot))->bladeType != bladeIn(int(otherSlot))->bladeType)
        refusals.push_back({3, "The blades are of different types"});
    *messages = int(refusals.size());
    if (*messages > 0)
        return -1;

    for (const auto& [number, port] : model().ports)
        for (const auto& [otherNumber, other] : model().ports)
            if (port.slot == int(slot) && other.slot == int(otherSlot) && port.portInSlot == other.portInSlot)
                swapSettings(number, otherNumber);
    return 0;
}

int fswitchBladeSwapGetErrorMsg(SwitchHandle, int* messages, const char** text, int* code)
{
    const Call call(__func__);
    const auto& refusals = model().part<BladeSettings>().swapRefusals;
    if (call.fails || *messages < 1 || size_t(*messages) > refusals.size())
        return call.fails ? call.code : -1;
    const auto& next = refusals[refusals.size() - size_t((*messages)--)];
    *code = next.first;
    *text = next.second.c_str();
    return 0;
}

int esm_is_extn_blade(int bladeId)
{
    return bladeId == extensionBlade;
}

int esm_is_extn_slot(int slot)
{
    const Call call(__func__);
    return call.fails ? call.code : isExtensionSlot(slot);
}

int esm_supported_appmode(int slot, int mode)
{
    return supports(__func__, slot, mode, {ESM_APP_FCIP, ESM_APP_HYBRID});
}

int esm_supported_vemode(int slot, int mode)
{
    return supports(__func__, slot, mode, {ESM_10VE, ESM_20VE});
}

int esm_supported_gemode(int slot, int mode)
{
    return supports(__func__, slot, mode, {ESM_GE_COPPER, ESM_GE_OPTICAL});
}

int esm_bladecfg_get_mode(int, int slot, EsmBladeConfig* out)
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    if (!configOf(slot))
        return -1;
    *out = *configOf(slot);
    return 0;
}

int esm_bladecfg_modify(int, int slot, const EsmBladeConfig* change)
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    EsmBladeConfig* config = configOf(slot);
    if (!config)
        return -1;
    if (change->changes & EsmBladeConfig::VE_MODE)
        config->veMode = change->veMode;
    if (change->changes & EsmBladeConfig::APP_MODE)
        config->appMode = change->appMode;
    if (change->changes & EsmBladeConfig::GE_MODE)
        config->geMode = change->geMode;
    return change->changes & (EsmBladeConfig::VE_MODE | EsmBladeConfig::APP_MODE) ? esmRestartNeeded : 0;
}

int esm_tunnel_ha_status(int, int slot, int, EsmHaStatus** out)
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    std::vector<EsmProcessorStatus> processors;
    for (const int one : extensionSlots()) {
        for (const uint16_t processor : {0, 1}) {
            if (slot != -1 && slot != one)
                continue;
            auto& status = processors.emplace_back(usedMemory<EsmProcessorStatus>());
            status.slot = uint16_t(one);
            status.processor = processor;
            strcpy(status.version, "9.2.0");
        }
    }
    // One block: the entries follow the record.
    *out = static_cast<EsmHaStatus*>(malloc(sizeof **out + processors.size() * sizeof processors[0]));
    **out = usedMemory<EsmHaStatus>();
    (*out)->count = int32_t(processors.size());
    (*out)->entries = reinterpret_cast<EsmProcessorStatus*>(*out + 1);
    std::ranges::copy(processors, (*out)->entries);
    return 0;
}
