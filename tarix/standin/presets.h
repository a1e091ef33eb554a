// How the families furnish the presets. Names and addresses follow from numbers, so that they are the same each time.
#pragma once

#include "tarix/standin/control.h"

namespace tarix {

// The chassis, its FC and GE ports and its logical switches exist before the first stage. Within a stage, the shares
// run in any order.
enum class Stage {
    Hardware, // blades, processors, further units and ports
    Links,    // devices and other switches; ports come online
    Settings, // what an administrator has set up
    Late,     // what builds on the settings of other families
};

// A static object of this type defines a family's share of every preset. It runs in each process, so it must not write
// files.
struct PresetShare {
    PresetShare(Stage, void (*build)(Preset));
};

void buildPreset(Preset); // into an empty model

// Numbers for wwnOf().
constexpr uint32_t thisSwitch = 0x000100; // the further logical switches have the numbers after it
constexpr uint32_t neighbour = 0x000200;
constexpr uint32_t firstDevice = 0x010000;

Wwn wwnOf(uint8_t first, uint8_t second, uint32_t number);
Wwn switchWwn(uint32_t number);
Wwn portWwn(int port, uint32_t switchNumber); // "20:nn:...": the port's number and its switch

constexpr int portsPerSlot = 48;                  // port numbers reserved for each slot
void addPort(int port, int slot, int portInSlot); // it is offline and in no logical switch yet
LogicalSwitch& addSwitch(int number, int fabricId, int domain, const std::string& name);

} // namespace tarix
