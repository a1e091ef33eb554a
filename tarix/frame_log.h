// The log of frames that ports have discarded.
#pragma once

#include <cstdint>

extern "C" {

// By default the latest frames, for all ports and addresses.
struct DiscardQuery {
    int32_t count = 20;
    int32_t type = -1;
    int32_t txPort = -2;
    int32_t rxPort = -2;
    int32_t addresses[4] = {};
};

struct DiscardRecord {
    uint32_t type;
    int32_t time;
    uint32_t count;
    uint32_t txPort;
    uint8_t reserved16[8];
    uint32_t rxPort;
    uint8_t reserved28[8];
    uint32_t source; // 24-bit FC addresses
    uint32_t destination;
    uint32_t sourceFabric;
    uint32_t destinationFabric;
    uint8_t sourceEntity[256]; // first byte 0: none
    uint8_t destinationEntity[256];
    uint8_t reserved564[8];
};

struct Discards {
    int32_t error;
    uint32_t count;
    DiscardRecord records[1200];
};

struct DiscardStatus {
    int32_t error = 1;
    int32_t detail = 0;
};

// Negative on failure.
[[nodiscard]] int traf_show_discards(const DiscardQuery*, Discards*);
[[nodiscard]] int traf_enable_discards(int type, DiscardStatus*); // type 0: all
[[nodiscard]] int traf_disable_discards(int type, DiscardStatus*);
[[nodiscard]] int traf_clear_discards(DiscardStatus*);

constexpr int discardTextSize = 256;
void get_port_str(uint32_t type, uint32_t port, char text[discardTextSize], int receives);
const char* type_code2name(uint32_t type);
[[nodiscard]] int appSrvrConvertEntityIDtoString(const uint8_t* entity, char* text, int size);

} // extern "C"
