// The health of the FC ports, and their beacons.
#pragma once

#include "tarix/switch.h"

extern "C" {

// Statistics of the monitoring service about a port.
struct PortSample {
    enum State : int32_t { FAULTY = 1, ERROR, ONLINE, OFFLINE, MARGINAL };

    struct Times {
        uint32_t offline;
        uint32_t up;
    };

    uint8_t reserved0[8];
    int32_t state; // any other: not monitored
    uint8_t reserved12[4];
    uint32_t totalTime;
    uint32_t downCount;
    uint8_t reserved24[4];
    uint32_t downTime;
    Times times[2]; // the two count together
    uint8_t reserved48[40];
};
struct PortSamples {
    uint8_t reserved0[4];
    PortSample ports[fcPortLimit]; // by user port
};
[[nodiscard]] int getSamData(PortSamples** out); // 0 ok; from malloc

// A table of texts for numbers. getString finds the text of a number, or returns NULL.
struct StringMap {
    int32_t value;
    const char* text; // NULL at the end
};
const char* getString(int value, const StringMap*);

struct PortHardwareHealth {
    int32_t error; // of the monitoring suite
    int32_t count;
    uint8_t reserved8[4];
    struct {
        int32_t port;
        uint8_t reserved4[16];
        int32_t state; // portStateMap names it
        uint8_t reserved24[24];
    } ports[fcPortLimit];
};
constexpr int HARDWARE_HEALTH_OF_PORTS = 45;
[[nodiscard]] int hwMsGetHwHealthData(void** out, int kind); // 0 ok; from malloc. Other kinds: resources.h
extern const StringMap portStateMap[];

uint32_t getPortLedState(int port);
[[nodiscard]] int portBeaconSet(int port, int enable, int slot, char text[128]); // 0 ok, else the text says why not

// A beacon at both ends of a link.
struct PeerBeaconRequest {
    int32_t enable;
    int32_t port;
    uint8_t reserved8[8];
    uint8_t frequency = 2;
    uint8_t colours = 3;
    uint8_t reserved18[6];
};
[[nodiscard]] int porte2eBeaconSet(const PeerBeaconRequest*, char* text, int size); // negative: the text says why not
[[nodiscard]] int fportLCBeaconGet(SwitchHandle, int port, int* isOn);
[[nodiscard]] int isPeerBeaconEnabled(int port); // 1: it is

// A port with a peer beacon, and a message about it; negative: none.
[[nodiscard]] int port_peer_beacon_check(int size, char* text);

} // extern "C"
