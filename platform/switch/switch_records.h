// The shared records of the current logical switch, and the names that the switch services know it by.
#pragma once

#include "platform/switch/wwn.h"
#include "tarix/records.h"
#include "tarix/switch.h"

namespace mox {

// What the switch and port services take for the current logical switch.
SwitchHandle switchHandle();
Wwn switchWwn();
bool switchIsDisabled(); // many settings can only be changed then

// The records of all ports and logical switches; NULL when this process cannot see them.
const ChassisRecords* chassisRecords();
// Of the current logical switch; NULL as above.
const SwitchRecord* switchRecord();
// Which ports belong to the current logical switch; NULL when there is no such switch.
const PortMap* portMap();

} // namespace mox
