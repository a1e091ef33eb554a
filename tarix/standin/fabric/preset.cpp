// The fabrics of the presets.
#include "tarix/standin/fabric/links.h"
#include "tarix/standin/presets.h"
#include "tarix/standin/rights.h"

namespace tarix {
namespace {

const PresetShare share(Stage::Links, [](Preset preset) {
    if (preset == Preset::FixedPort) {
        for (int port = 0; port < 8; port++)
            attachDevice(port);
        addNeighbour(0, 2);
        link({16, 17}, 2);
        addNeighbour(0, 3);
        link({20}, 3);
    } else if (preset == Preset::Chassis) {
        for (const int port : {0, 1, 2, 16, 17, 18, 48, 49})
            attachDevice(port);
        addNeighbour(0, 2);
        link({8, 9}, 2);
        addNeighbour(3, 42);
        link({64, 65}, 42);
    }
});

const ClassRights zoningRights({"Zorvant_zone", "Zorvant_cfg", "Zorvant_alias", "Zorvant_effectiveConfiguration"},
                               Context::LogicalSwitch, {{"zoneadmin", Access::Modify}});

} // namespace
} // namespace tarix
