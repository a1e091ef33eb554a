// The fabrics that the FC router connects: routers, LSAN zones, devices and phantom ports. Functions return 0 or a
// negative code. The caller frees what they allocate.
#pragma once

#include "tarix/isw.h"

extern "C" {

struct IswRouter {
    uint32_t backboneFabricId;
    uint32_t domain;
};
[[nodiscard]] int isw_get_groups(IswRouter** out); // ends with a router of zeros

constexpr int iswPortLimit = 1216;
struct IswResources { // in use; negative: not known
    int32_t lsanZones;
    int32_t lsanDevices;
    int32_t proxySlots;
    uint8_t reserved12[8];
    int32_t proxyDevices[iswPortLimit]; // by port index
    int32_t nrPorts[iswPortLimit];
};
[[nodiscard]] int isw_get_resources(IswResources*);

// ---- LSAN zones and their devices

struct IswLsanZone {
    char name[72];
    int32_t fabricId;
    uint8_t members[500][8]; // ends at the first WWN of zeros
};
[[nodiscard]] int isw_get_lsanzones(IswList<IswLsanZone>** out);

// A device as one fabric sees it.
struct IswLsanDevice {
    enum State : int32_t { ABSENT = 1, EXISTS = 2, INITIALIZING = 3, IMPORTED = 4 };

    uint16_t fabricId;
    uint8_t portWwn[8];
    uint16_t physicalFabricId;
    uint32_t physicalAddress;
    uint32_t proxyAddress;
    int32_t state;
    uint8_t reserved24[4];
    uint8_t nodeWwn[8];
    uint8_t reserved36[8];
};
[[nodiscard]] int isw_get_devices(IswList<IswLsanDevice>** out);
[[nodiscard]] int isw_get_device(uint16_t fabricId, const uint8_t portWwn[8], IswLsanDevice*);

// ---- Ports of phantom domains

struct IswListedPort {
    enum Type : uint8_t { VIRTUAL = 0x80, EX_PORT = 0x84 }; // EX_PORT: linked to an edge fabric

    uint8_t wwn[8];
    uint8_t reserved8[3];
    uint8_t type;
};
[[nodiscard]] int isw_get_Gpl(const uint8_t phantomWwn[8], IswList<IswListedPort>** out);

// Modules, each a range of the list that isw_get_Gpl returns.
struct IswModules {
    struct Range {
        uint8_t reserved0[12];
        uint32_t first;
        uint32_t end; // one past the last
        uint8_t reserved20[144];
    };
    uint8_t reserved0[8];
    int32_t count;
    Range modules[11];
};
[[nodiscard]] int isw_get_GModule(const uint8_t phantomWwn[8], IswModules*);

struct IswPortKey {
    uint8_t phantomWwn[8];
    uint8_t portWwn[8];
};
struct IswPhantomPort {
    enum State : uint32_t { ONLINE = 2, OFFLINE = 3, FAULTY = 6 };
    enum Type : uint32_t { L_PORT = 3, E_PORT = 4, G_PORT = 8 };
    enum Speed : uint32_t { AUTO = 1, SPEED_1G = 2, SPEED_2G = 3, SPEED_4G = 6 };

    uint8_t reserved0[8];
    int32_t localPort; // the port of this switch that the phantom port represents
    uint8_t reserved12[8];
    uint32_t state;
    uint8_t reserved24[4];
    uint32_t type;
    uint32_t speed;
    uint8_t reserved36[4];
    uint32_t cost;
    uint8_t reserved44[36];
    uint32_t classOfService;
    uint32_t address;
    uint8_t reserved88[40];
};
[[nodiscard]] int isw_get_GPort4(const IswPortKey*, IswPhantomPort*);

struct IswAttachedPort {
    uint8_t wwn[8]; // of a switch, a phantom domain or a device
    uint8_t portWwn[8];
    uint32_t port;
    uint8_t reserved20[4];
};
[[nodiscard]] int isw_get_attached_port_names_2(const IswPortKey*, IswList<IswAttachedPort>** out);

[[nodiscard]] int isw_get_output_port(int port, int32_t* outputPort); // the output port of an EX-port

} // extern "C"
