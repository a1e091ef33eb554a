// The chassis as a whole: its identity, its name, and settings that concern all logical switches.
// Unless stated otherwise, functions return 0 on success.
#pragma once

#include <cstdint>

#include "tarix/chassis.h"

extern "C" {

[[nodiscard]] int license_id(uint8_t wwn[8]);
const char* product_name(void);

// The organization to which the chassis is registered, followed by four digits: year and month. January is 00.
[[nodiscard]] int hil_ronGet(SystemModule*, char name[32]);
// Writes "<field>: <value>: ...". `length` is the size of the buffer on entry.
[[nodiscard]] int hilGetPsOemData(SystemModule*, int field, int unit, char* text, int* length);
void sysCtrlGetHWRevision(SystemModule*, int unit, uint32_t* revision); // leaves it alone if it is not known

struct HardwareService {
    enum Command : int32_t { BACKPLANE_REVISION = 2 };

    uint8_t reserved0[4];
    int32_t result; // -1: not available
    uint8_t reserved8[8];
    int32_t command;
    uint8_t reserved20[236];
};
[[nodiscard]] int sysCtrlHWService(SystemModule*, HardwareService*);

enum ChassisNameCode : int32_t { CHASSIS_NAME_INVALID = -104, CHASSIS_NAME_NOT_ON_ACTIVE_CP = -112 };
constexpr int chassisNameSize = 32;
[[nodiscard]] int ipAdmChassisNameGet(char name[chassisNameSize]);
[[nodiscard]] int ipAdmChassisNameSet(const char* name);
[[nodiscard]] int ipadmChassisNameValid(const char* name);   // not 0: it is
[[nodiscard]] int isValidSwitchNameLength(const char* name); // not 0: it is

[[nodiscard]] int fchassisBeaconGet(void); // not 0: it is on
[[nodiscard]] int fchassisBeaconSet(int on);
[[nodiscard]] int fchassisStatusGet(void); // 0: enabled
[[nodiscard]] int fchassisenable(void);
[[nodiscard]] int fchassisdisable(void);
[[nodiscard]] int pf_mgr_set_chassis_state(int enabled); // informs the port fencing service
[[nodiscard]] int groupStatsClear(int group);

// Virtual fabrics. A change takes effect at the next restart. On failure the message gives the reason.
enum VfCode : int32_t { VF_ALREADY_ENABLED = -9997, VF_ALREADY_DISABLED = -9998, VF_NOT_SUPPORTED = -9999 };
[[nodiscard]] int get_max_switches(void); // logical ones
[[nodiscard]] int do_vf_enable(char* message, int size);
[[nodiscard]] int do_vf_disable(char* message, int size);

[[nodiscard]] int scf_get_fid(int logicalSwitch); // its fabric id

// The configuration database of the whole chassis; the types are those of config.h.
[[nodiscard]] int isConfigChassisInitialized(void); // not 0: it is open
[[nodiscard]] int configChassisInit(void);
void configChassisClean(void);
[[nodiscard]] int configChassisSet(const char* key, int type, const void* value);
[[nodiscard]] int configChassisUpdate(void);

// Enable the monitoring suite with a policy, or disable it. mapCliErrToStr explains the codes.
[[nodiscard]] int pelk_migrate(const char* policy);
[[nodiscard]] int pelk_disable(void);

// Credit recovery on the links between blades. A value of -1 leaves the setting as it is.
enum CreditRecoveryState : int32_t {
    CREDIT_RESET_AT_ONCE = 0x01, // these two come with CREDIT_LOSS_RECOVERY
    CREDIT_RESET_AT_THRESHOLD = 0x02,
    CREDIT_MODE_RESET_ONLY = 0x08,
    CREDIT_MODE_THRESHOLD = 0x10,
    CREDIT_LOSS_RECOVERY = 0x20,
    CREDIT_SYNC_RECOVERY = 0x40,
};
enum CreditFaultOption : int32_t { FAULT_CORE_BLADE = 1, FAULT_BOTH_BLADES = 2, FAULT_EDGE_BLADE = 3 };
[[nodiscard]] int fChassisGetBEPortCrdLossState(int32_t* state, int32_t* threshold, int32_t* faultOption);
[[nodiscard]] int fChassisSetBEPortCrdLossHandling(int32_t state, int32_t threshold, int32_t faultOption);

} // extern "C"
