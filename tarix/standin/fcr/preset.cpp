// The routers of the presets.
#include "tarix/standin/presets.h"
#include "tarix/standin/fcr/router.h"

namespace tarix {
namespace {

const PresetShare share(Stage::Hardware, [](Preset preset) {
    model().part<RouterService>() = preset == Preset::Chassis ? Router{1, 40} : Router{};
});

} // namespace
} // namespace tarix
