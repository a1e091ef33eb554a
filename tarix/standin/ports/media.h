// The transceivers.
#pragma once

#include <cstdint>
#include <map>
#include <optional>
#include <string>

namespace tarix {

struct Media {
    std::string type; // "id" and two letters, or a name such as "sw"
    std::string vendor;
    std::string partNumber;
    std::string serialNumber;
    bool isQuad = false;            // a QSFP
    std::map<int, uint8_t> bytes{}; // its serial-ID data, where it differs from that of its type
    int32_t temperature = 41;       // degrees Celsius
    int32_t voltage = 33'050;       // 0.1 mV
    int32_t current = 3'750;        // 2 uA
    int32_t txPower = 6'300;        // 0.1 uW
    int32_t rxPower = 5'600;        // while there is light
};

using MediaSlot = std::optional<Media>; // part of an FC or GE port

// The usual transceiver of the presets.
Media shortWaveMedia(int port);

} // namespace tarix
