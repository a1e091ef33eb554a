#include "platform/switch/switch_records.h"

namespace mox {

namespace {

const SwitchInstance* currentInstance()
{
    return switchInstance(getMySwitch());
}

} // namespace

SwitchHandle switchHandle()
{
    const auto* instance = currentInstance();
    return instance ? instance->handle : SwitchHandle(-1);
}

Wwn switchWwn()
{
    Wwn wwn{};
    fgetNodeName(switchHandle(), wwn.data()); // no switch has the zero WWN
    return wwn;
}

bool switchIsDisabled()
{
    constexpr int disabled = 2;
    return fswitchStateGet(switchHandle()) == disabled;
}

const ChassisRecords* chassisRecords()
{
    if (chassis_mmap_info)
        return chassis_mmap_info;
    const auto* instance = currentInstance();
    if (!instance || !instance->records)
        instance = switchInstance(0);
    return instance ? instance->records : nullptr;
}

const SwitchRecord* switchRecord()
{
    auto* records = chassisRecords();
    const int current = getMySwitch();
    return records && current >= 0 && current < switchRecordLimit ? &records->switches[current] : nullptr;
}

bool isDomainId(int64_t id)
{
    const auto* record = switchRecord();
    return record && id >= (record->fabric.flags & FabricParameters::DOMAIN_ZERO_ALLOWED ? 0 : 1) &&
           id < record->domainLimit;
}

const PortMap* portMap()
{
    const auto* instance = currentInstance();
    return instance ? instance->ports : nullptr;
}

} // namespace mox
