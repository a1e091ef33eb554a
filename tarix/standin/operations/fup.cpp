/*
 * Reports the firmware versions of one slot or of the whole switch. A version recorded for the
 * slot comes first; otherwise the running firmware's version is used, and primary and secondary
 * are the same.
 */
#include "tarix/fup.h"

#include <cstdio>

#include "tarix/standin/call.h"
#include "tarix/standin/operations/files.h"
#include "tarix/standin/operations/progress.h"

using namespace tarix;

int fup_retrieve(int slot, FupRecord* out, int)
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    constexpr int wholeSwitch = 153;
    const Chassis& chassis = model().chassis;
    // Slot numbers run from 0 to the number of slots, inclusive.
    if (slot != wholeSwitch && (slot < 0 || slot > chassis.slots))
        return -1;
    const auto own = model().part<Firmware>().bySlot.find(slot);
    const std::string running = runningFirmware();
    // Points into one of two strings that both outlive its use, so nothing is copied.
    const char* version = own == model().part<Firmware>().bySlot.end() ? running.c_str() : own->second.c_str();
    *out = {};
    FupApplication& system = out->applications[0];
    snprintf(system.name, sizeof system.name, "TVYX");
    snprintf(system.primaryVersion, sizeof system.primaryVersion, "%s", version);
    snprintf(system.secondaryVersion, sizeof system.secondaryVersion, "%s", version);
    FupApplication& partitions = out->applications[1]; // has no name; its versions lack the "v"
    // Adds 1 only if there is a "v" to skip: "v9.2.0" becomes "9.2.0".
    const char* number = version + (version[0] == 'v');
    snprintf(partitions.primaryVersion, sizeof partitions.primaryVersion, "%s", number);
    snprintf(partitions.secondaryVersion, sizeof partitions.secondaryVersion, "%s", number);
    constexpr int modelWithApplications = 55;
    if (chassis.model == modelWithApplications)
        out->applications[2] = {"MIGR", "v3.4.1", "v3.4.0"};
    return 0;
}
