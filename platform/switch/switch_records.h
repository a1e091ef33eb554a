// The shared records of the current logical switch, and the values by which services of the switch OS know it.
#pragma once

#include "platform/switch/wwn.h"
#include "tarix/records.h"
#include "tarix/switch.h"

namespace mox {

// Returns NULL when there is no such logical switch.
inline const SwitchInstance* switchInstance(int logicalSwitch)
{
    return logicalSwitch >= 0 && logicalSwitch < switchRecordLimit ? tarix_fcsw_instances[logicalSwitch] : nullptr;
}

// The handle of the current logical switch, which the switch and port services take.
SwitchHandle switchHandle();
Wwn switchWwn();
bool switchIsDisabled(); // many settings can only be changed when it is

// Returns the records of all ports and logical switches, or NULL when this process cannot see them.
const ChassisRecords* chassisRecords();
// Returns the record of the current logical switch, or NULL when this process cannot see it.
const SwitchRecord* switchRecord();
// Whether a logical switch can have the fabric id, and a switch of this fabric the domain id.
constexpr bool isFabricId(int64_t id)
{
    return id >= 1 && id <= 128;
}
bool isDomainId(int64_t id);

// Returns which ports belong to the current logical switch, or NULL when there is no such switch.
const PortMap* portMap();

} // namespace mox
