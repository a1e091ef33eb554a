// Access Gateway: hosts log in at F-ports, and N-ports connect these to the fabric. Ports are user port numbers, and a
// list of ports has a byte for each. The caller frees the records that it gets, but not the lists in them.
#pragma once

#include <cstdint>

#include "tarix/ag_mode.h"

extern "C" {

enum AgCode : int32_t {
    AG_STATICALLY_MAPPED = 1,
    AG_FAILED = -1,
    AG_EDIT_OF_NO_GROUP = -4,
    AG_EDIT_REFUSED = -5,
    AG_PREFERRED_IS_PRIMARY = -6,
    AG_PREFERRED_WITHOUT_PRIMARY = -7,
    AG_PREFERRED_IN_OTHER_GROUP = -8,
    AG_PREFERRED_WHILE_BALANCING = -9,
    AG_DEFAULT_GROUP = -10,
    AG_GROUPING_DISABLED = -11,
    AG_NO_SUCH_GROUP = -12,
    AG_INVALID_GROUP_ID = -13,
    AG_NOT_MAPPED = -14,
    AG_MAPPED_ELSEWHERE = -15,
    AG_UNMAPPING_STATIC = -16,
    AG_GROUP_EXISTS = -17,
    AG_INVALID_PORT_LIST = -18,
    AG_NOT_BALANCING = -19,
    AG_MODE_ALREADY_ON = -20,
    AG_MODE_ALREADY_OFF = -21,
    AG_ALREADY_MAPPED = -23,
    AG_NOT_AN_F_PORT = -24,
    AG_NO_PORT_CONFIGURATION = -25,
    AG_NOT_AN_N_PORT = -27,
    AG_N_PORT_GROUPED = -28,
    AG_NOT_IN_GROUP = -29,
    AG_GROUP_UNKNOWN = -30,
    AG_UNCHANGED = -34,
    AG_N_PORT_TRUNKED = -35,
    AG_PREFERRED_OF_STATIC = -43,
    AG_TOO_MANY_N_PORTS = -48,
    AG_F_PORT_GROUPED = -49,
    AG_NOTHING_MAPPED = -77,
    AG_NO_N_PORT_CONFIGURATION = -78,
    AG_BALANCED_ALREADY = -81,
    AG_N_PORTS_MISSING = -82,
    AG_NAME_OF_EXISTING_GROUP = -83,
    AG_MODE_OF_EXISTING_GROUP = -84,
    AG_DEFAULT_GROUP_FIXED = -91,
};

// Explains the code of a failed operation. The first argument is an AgOperation.
void ag_errto_string(int operation, int code, char* text, int size);

// ---- Ports

enum : int32_t { AG_NO_PORT = 255, AG_PORT_LIMIT = 256 };
enum AgPortType : int32_t { AG_F_PORT = 0, AG_N_PORT = 1, AG_OFFLINE_PORT = 0xff };

struct AgPortList {
    int32_t count;
    uint8_t* ports;
};

struct AgNPortInfo {
    int32_t port;
    uint32_t address;
    uint8_t reserved8[20];
    int32_t online;
    uint8_t* currentFPorts; // F-ports that use this N-port at present
    uint8_t* configuredFPorts;
    uint8_t* staticFPorts;
    uint8_t staticFPortCount;
    uint8_t currentFPortCount;
    uint8_t configuredFPortCount;
    uint8_t reserved47;
    uint8_t attachedPortWwn[8];
    uint8_t reserved56[8];
    uint8_t fabricName[8];
    uint8_t reserved72[12];
    char attachedSwitchName[256];
    char attachedSwitchAddress[256];
    int32_t attachedPort;
};

struct AgFPortInfo {
    struct NPorts { // AG_NO_PORT: none
        uint8_t current;
        uint8_t preferred;
        uint8_t configured;
    };

    uint8_t reserved0[4];
    uint32_t address;
    uint8_t reserved8[20];
    int32_t online;
    int32_t isStatic;
    NPorts* nPorts;
    uint8_t reserved40[4];
    int32_t loginExceeded;
};

[[nodiscard]] int get_max_fi_port(void); // the number of internal ports, which are numbered after the physical ones

[[nodiscard]] int agd_get_port_type(int port); // an AgPortType; under the auto policy, an offline port has no type yet
[[nodiscard]] int agd_is_nport(int port);
AgNPortInfo* agd_get_nport_info(int port); // NULL when there is none
AgFPortInfo* agd_get_fport_info(int port);
[[nodiscard]] int aglib_get_nport_master(int port); // the master of its N-port trunk; 255: none

// Turns a port into an N-port, or back. 0 ok, -34 when nothing changes.
[[nodiscard]] int agd_portcfgnport(int port, int enable);

[[nodiscard]] int agd_get_nport_failover(int nPort);
[[nodiscard]] int agd_get_nport_failback(int nPort);
[[nodiscard]] int agd_portcfgnportfailover(int nPort, int enable);
[[nodiscard]] int agd_portcfgnportfailback(int nPort, int enable);

[[nodiscard]] int agd_get_unreliable(int nPort);
[[nodiscard]] int aglib_reliability_counter_show(void); // negative on failure
[[nodiscard]] int aglib_reliability_counter(int value);

// ---- The mapping of F-ports to N-ports. Changes return 0 or an AgCode.

enum AgStaticChange : int32_t { AG_STATIC_ADD = 2, AG_STATIC_REMOVE = 3, AG_STATIC_REPLACE = 4 };

[[nodiscard]] int agd_is_port_mapped(int fPort);         // 1, 0, negative on failure
[[nodiscard]] int agd_get_staticfport_config(int fPort); // 1: the port has a static mapping
[[nodiscard]] int agd_is_sfportsconfigured(void);        // not 0: there are static mappings

// Replaces the configured F-ports of an N-port. The list is never NULL, also when it is empty.
[[nodiscard]] int agd_portcfgnporttopo(int nPort, const uint8_t* fPorts, int count);

// -14, -15 and -16 are failures.
[[nodiscard]] int agd_mapdel(int nPort, const uint8_t* fPorts, int count, int* refusedPort);

[[nodiscard]] int ag_apply_static_fport_to_nport_config(int nPort, const uint8_t* fPorts, int count, int change);

// An empty list removes all.
[[nodiscard]] int agd_staticportcfgnporttopo(int nPort, const uint8_t* fPorts, int count, int change);

// The caller's list has room for all user ports.
[[nodiscard]] int aglib_getprefnport(int nPort, AgPortList* fPorts);
[[nodiscard]] int aglib_setprefnport(int nPort, const uint8_t* fPorts, int count); // negative on failure
[[nodiscard]] int aglib_delprefnport(int nPort, const uint8_t* fPorts, int count);

// ---- Policies

enum AgPolicy : int32_t { AG_PORT_GROUP_POLICY = 1, AG_AUTO_POLICY = 2 }; // and AG_ADS_POLICY
enum AgPolicyCode : int32_t {                                             // with 0, 2 and 3 the change is possible
    AG_POLICY_UNCHANGED = 1,
    AG_POLICY_CONFLICT = 4,
    AG_POLICY_NEEDS_GROUPS = 5,
    AG_POLICY_FAILED = 6,
    AG_POLICY_SWITCH_ENABLED = 8,
    AG_POLICY_NOT_ON_PLATFORM = 9,
    AG_POLICY_WWN_MAPPINGS = 10,
};

[[nodiscard]] int agd_is_policyenabled(int policy);
[[nodiscard]] int aglib_checkpolicy(int policy, int enable, int* conflicting);

// The scope of agd_automapbalance that balances the logins within one port group.
constexpr int AG_BALANCE_GROUP = 8;
[[nodiscard]] int agd_is_automapbal_pg_fport_enabled(int group);
[[nodiscard]] int agd_is_automapbal_pg_nport_enabled(int group);

// ---- Port groups. The N-ports of no other group belong to group 0.

enum AgGroupMode : uint32_t { AG_LOAD_BALANCING = 1, AG_FABRIC_NAME_MONITORING = 2 };
enum AgGroupEdit : int32_t {
    AG_ADD_N_PORTS = 27,
    AG_ADD_F_PORTS = 31,
    AG_REMOVE_F_PORTS = 32,
    AG_MODE_ON = 48,
    AG_MODE_OFF = 49,
};

struct AgPortGroup {
    uint32_t id;
    AgPortList nPorts;
    char name[64]; // empty: there is no such group
    uint32_t modes;
    uint8_t reserved80[4];
    AgPortList fPorts;
};

[[nodiscard]] int aglib_getpginfo(int group, AgPortGroup** record);
[[nodiscard]] int aglib_is_port_grouped(int nPort); // its group; negative on failure
[[nodiscard]] int aglib_is_fport_grouped(int fPort, int askingGroup);

[[nodiscard]] int aglib_pgmodes_bm(const char* text, uint32_t* modes); // "default", "lb", "mfnm" or "lb,mfnm"
[[nodiscard]] int aglib_pgcreate(int group, const char* name, uint32_t modes, const uint8_t* nPorts, int count);
[[nodiscard]] int aglib_pgrm(int group);
[[nodiscard]] int aglib_pgrename(int group, const char* name);
[[nodiscard]] int aglib_pgmodes_edit(int group, int mode, int edit, int);
[[nodiscard]] int aglib_set_pgfailover(int group, int enable);
[[nodiscard]] int aglib_set_pgfailback(int group, int enable);

// Distributes the F-ports of the group again; the caller frees the report.
[[nodiscard]] int aglib_mapreset(int group, char** report);

[[nodiscard]] int aglib_pgedit(int group, const uint8_t* nPorts, int count, int edit); // -4 and -5: failures
[[nodiscard]] int ag_plat_pgdel(int group, const uint8_t* nPorts, int count);
[[nodiscard]] int aglib_pgmap(int group, const uint8_t* fPorts, int count, int edit);

// These replace the N-ports and the F-ports of a group.
[[nodiscard]] int ag_apply_nport_to_pg_config(int group, const uint8_t* nPorts, int count);

[[nodiscard]] int ag_apply_fport_to_pg_config(int group, const uint8_t* fPorts, int count);

// ---- Devices

struct AgDevice {
    uint8_t portWwn[8];
    uint8_t reserved8[16];
};
struct AgDevices {
    int32_t count;
    uint8_t reserved4[4];
    AgDevice devices[1]; // as many as counted
};

AgDevices* agd_get_fport_wwninfo(int fPort);                  // NULL when there is none
[[nodiscard]] int aglib_agdGetPidBywwn(const uint8_t wwn[8]); // negative when it is not logged in, as in the next two
[[nodiscard]] int aglib_agdGetPortByPid(int address);
[[nodiscard]] int aglib_getdevicenport(const uint8_t wwn[8]);

// The loop address (AL_PA) that a port reserves for each WWN. The caller frees both arrays. Negative on failure.
[[nodiscard]] int aglib_pwwn_alpa_map_mox(const int* fPort, uint8_t (**wwns)[8], int32_t** alpas, int* count);
[[nodiscard]] int aglib_clearPersistentTable(int fPort);

// Device security: who may log in at an F-port.
enum AgAllowMode : int32_t { AG_ALLOW_ALL = 0, AG_ALLOW_NONE = 1, AG_ALLOW_LISTED = 2 };
struct AgAllowedDevices {
    int32_t mode;
    int32_t count;
    uint8_t (*wwns)[8];
};

[[nodiscard]] int aglib_getadsinfo(int fPort, AgAllowedDevices** record); // negative on failure
[[nodiscard]] int aglib_adsset(int mode, int, const uint8_t (*wwns)[8], int count, const int* fPorts, int ports,
                               int* refusedPort);
[[nodiscard]] int aglib_adsadd(int, const uint8_t (*wwns)[8], int count, const int* fPorts, int ports,
                               int* refusedPort);
[[nodiscard]] int aglib_adsdel(int, const uint8_t (*wwns)[8], int count, const int* fPorts, int ports,
                               int* refusedPort);

// ---- The mapping of devices to N-ports, by their WWN. It holds at whichever F-port the device logs in.

enum AgWwnCode : int32_t {
    AG_WWN_OK = 1,
    AG_WWN_NO_MAPPING = -2,
    AG_WWN_NOT_AN_N_PORT = -3,
    AG_WWN_NO_SUCH_GROUP = -4,
    AG_WWN_SAME_N_PORT = -5,
    AG_WWN_AUTO_POLICY = -6,
};
enum : uint32_t { AG_WWN_NOT_SET = 0xffffffff };

struct AgWwnMapping {
    uint8_t wwn[8];
    uint32_t nPort;
    uint32_t failoverNPort;
    uint32_t portGroup;
    uint32_t failoverEnabled;
    uint32_t failbackEnabled;
    uint32_t ruleEnabled;
    uint32_t currentNPort;
};

// Initial records: for a new mapping, for a change, and for a removal.
extern const AgWwnMapping wwn_default_mapping;
extern const AgWwnMapping wwn_blank_mapping;
extern const AgWwnMapping wwn_erase_mapping;

[[nodiscard]] int aglib_wwn_get_mapping_list(int* count, AgWwnMapping** list);
[[nodiscard]] int aglib_wwn_set_mapping(const AgWwnMapping*);
[[nodiscard]] int aglib_wwn_rebalance_pg(int group);
const char* aglib_wwn_err_str(int code);

} // extern "C"
