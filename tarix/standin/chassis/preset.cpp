// The blades and control processors of the presets.
#include <cstring>

#include "tarix/standin/presets.h"
#include "tarix/standin/rights.h"
#include "tarix/standin/chassis/processors.h"
#include "tarix/standin/chassis/inventory.h"

namespace tarix {

void addBlade(int slot, int type, int bladeId, const char* name, int state)
{
    EmInventory blade{};
    blade.unit = slot;
    blade.type = type;
    blade.state = state;
    blade.bladeType = bladeId << 8;
    strncpy(blade.model, name, sizeof blade.model - 1);
    blade.removable = slot > 0;
    model().part<Inventory>().units[{1, slot}] = blade;
}

namespace {

void addProcessor(int number, int slot)
{
    ControlProcessor processor;
    processor.status.number = number;
    processor.status.slot = slot;
    strcpy(processor.status.rebootReason, "Reboot");
    processor.address = "127.1.1." + std::to_string(slot + 1);
    model().part<HighAvailability>().processors.push_back(processor);
}

void equipFixedPort()
{
    model().part<HighAvailability>().status = HAM_ACTIVE;
    addBlade(0, EM_SW_BLADE, 178, "FIXED-64");
    addProcessor(0, 0);
}

void equipChassis()
{
    model().part<HighAvailability>().status = HAM_ACTIVE | HAM_HEARTBEAT | HAM_SYNCHRONIZED | HAM_ENABLED |
                                              HAM_STANDBY_PRESENT | HAM_STANDBY_UP | HAM_WARM_RECOVERY | HAM_REDUNDANT |
                                              HAM_STANDBY_HEALTHY;

    addBlade(1, EM_SW_BLADE, 178, "FC32-32");
    addBlade(2, EM_SW_BLADE, 178, "FC32-32");
    addBlade(3, EM_AP_BLADE, 186, "EXT-16");
    addBlade(4, EM_SW_BLADE, 178, "FC32-32", EM_FAULTY);
    addBlade(5, EM_CORE_BLADE, 175, "CORE-8");
    addBlade(6, EM_CP_BLADE, 50, "CP");
    addBlade(7, EM_CP_BLADE, 50, "CP");
    addBlade(8, EM_CORE_BLADE, 175, "CORE-8");
    for (int slot = 9; slot <= 12; slot++)
        addBlade(slot, 0, 0, "", EM_VACANT);
    addProcessor(0, 6);
    addProcessor(1, 7);
}

const PresetShare share(Stage::Hardware,
                        [](Preset preset) { preset == Preset::Chassis ? equipChassis() : equipFixedPort(); });

const ClassRights rights({"Zorvant_Chassis"}, Context::Chassis);

} // namespace
} // namespace tarix
