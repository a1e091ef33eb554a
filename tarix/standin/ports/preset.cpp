// The ports of the presets that have no link.
#include "tarix/standin/presets.h"
#include "tarix/standin/ports/media.h"

namespace tarix {

Media shortWaveMedia(int port)
{
    return {"sw", "ZORVANT", "SFP-32SW-01", "ZA1" + std::to_string(1000 + port)};
}

namespace {

const PresetShare share(Stage::Links, [](Preset preset) {
    if (preset != Preset::FixedPort)
        return;
    for (int port = 24; port < 28; port++) // without light
        model().ports[port].part<MediaSlot>() = shortWaveMedia(port);
    model().records.ports[28].flags |= PortRecord::DISABLED;
});

} // namespace
} // namespace tarix
