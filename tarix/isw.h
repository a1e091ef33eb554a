// The FC router service. The caller frees what it allocates.
#pragma once

#include <algorithm>
#include <cstdint>

enum IswCode : int32_t {
    ISW_NOT_RUNNING = -5, // also where the platform has no router
    ISW_NO_MEMORY = -12,
    ISW_BUSY = -16,
    ISW_UNCHANGED = -17, // the mode is already set; for other requests: there is no such entry
    ISW_BAD_ARGUMENT = -22,
};

enum IswState : uint16_t { ISW_ENABLED = 1, ISW_DISABLED = 2, ISW_BEING_DISABLED = 3 };

// Records of the service in one block, after their number.
template <typename Record>
struct IswList {
    int32_t count;
    Record records[1]; // as many as there are

    const Record* begin() const { return records; }
    const Record* end() const { return records + std::max(count, 0); }
};

extern "C" {

[[nodiscard]] int isw_get_fcr_state(uint16_t* state); // IswState; the result is 0 or an IswCode
[[nodiscard]] int isw_get_fabric_tag(uint16_t* backboneFabricId);
[[nodiscard]] int isw_get_err_string(int code, char* text, int size);

// How a port attaches its edge fabric.
struct ExPortConfig {
    uint8_t admin; // 1 enable, 2 disable
    uint8_t reserved1[1];
    uint16_t edgeFabricId;
    int32_t resourceTimeout; // R_A_TOV, ms
    int32_t errorTimeout;    // E_D_TOV, ms
    uint8_t domain;          // requested id of the front phantom domain
    uint8_t frontWwn[8];
    uint8_t reserved21[3];
    int32_t frontState; // 1: the parameters are negotiated, the front phantom domain is in use
    uint8_t frontDomain;
    uint8_t reserved29[3];
    uint32_t pidFormat;
    uint8_t reserved36[8];
    uint8_t interopMode;
    uint8_t negotiate;
    uint8_t reserved46[2];
    uint8_t authentication; // 2: DH-CHAP
    uint8_t reserved49[3];
    uint8_t neighbourNodeWwn[8];
    uint8_t neighbourPortWwn[8];
    uint8_t domainOffset;
    uint8_t reserved69[3];
    uint32_t portCost;
};

struct ExPort {
    ExPortConfig config;
    int32_t port; // user port
};

[[nodiscard]] int isw_get_ex_ports(ExPort** out, int* count);
[[nodiscard]] int isw_get_ex_cfg(int port, ExPortConfig*); // 0, or a code of the service
// isw_set_ex_cfg does not change a field that holds the following value. It returns 0 or a positive code on success.
enum ExPortUnchanged : int32_t {
    EX_ADMIN_UNCHANGED = 0, // also for the edge fabric id and the domain
    EX_TIMEOUT_UNCHANGED = -1,
    EX_PID_FORMAT_UNCHANGED = 0xffff,
    EX_MODE_UNCHANGED = 0xff, // also for `negotiate`
};
[[nodiscard]] int isw_set_ex_cfg(int port, const ExPortConfig*);
[[nodiscard]] int isw_set_rport_cost(int port, int cost); // -6: another router owns the port

// A route to an edge fabric, through a port of this router or another one.
struct IswRoute {
    int32_t edgeFabricId;
    uint32_t routerAddress; // 24-bit FC address
    uint8_t reserved8[2];
    uint16_t cost;
    uint8_t principalWwn[8];
    char switchName[64];
    char fabricName[132];
    uint32_t ipv4;
    uint8_t ipv6[16];
    uint8_t neighbourWwn[8];
    int32_t port;
    uint8_t reserved248[32];
};
[[nodiscard]] int isw_get_routes(IswList<IswRoute>** out);

// The slot and port at the other end of an EX-port. Slot 255 or port 65535 means unknown.
struct IswSlotPort {
    int32_t slot;
    int32_t port;
};
[[nodiscard]] int isw_get_nbr_slotport_info(int port, IswSlotPort*);
[[nodiscard]] int iswPortCfgDefault(int port); // removes the router's settings of the port

[[nodiscard]] int isw_set_fcr_state(int state); // -16: not while an EX-port is enabled

enum LsanTagKind : int32_t { LSAN_ENFORCE_TAG = 1, LSAN_SPEED_TAG = 2 };
struct LsanTag {
    int32_t kind;
    char text[12];
};
struct LsanTagList {
    int32_t count;
    LsanTag tags[8];
};
[[nodiscard]] int isw_get_lsan_tag(LsanTagList** out);

// The switch of an edge fabric that an EX-port is attached to.
struct EdgeNeighbour {
    uint8_t reserved0[8];
    char switchName[64];
    uint8_t reserved72[56];
};

// 0 when the node is such a switch.
[[nodiscard]] int isw_get_edge_nbrwwn_info(const uint8_t nodeWwn[8], EdgeNeighbour*);

// The other end of an EX-port.
struct IswEdge {
    int32_t domain;
    uint8_t reserved4[4];
    uint8_t switchWwn[8];
    uint8_t portWwn[8];
    uint8_t reserved24[40];
};
[[nodiscard]] int isw_get_edge_wwn_info(int port, IswEdge*); // 0 ok

} // extern "C"
