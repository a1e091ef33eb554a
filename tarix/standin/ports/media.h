// The transceivers.
#pragma once

#include <optional>
#include <string>

namespace tarix {

struct Media {
    std::string type; // "id" and two letters, or a name such as "sw"
    std::string vendor;
    std::string partNumber;
    std::string serialNumber;
};

using MediaSlot = std::optional<Media>; // part of an FC or GE port

// The usual transceiver of the presets.
Media shortWaveMedia(int port);

} // namespace tarix
