// The chassis as a whole: its identity, its name, and what is switched for all logical switches at once.
// All calls give 0 on success unless they say otherwise.
#pragma once

#include <cstdint>

#include "tarix/chassis.h"

extern "C" {

int license_id(uint8_t wwn[8]);
const char* product_name(void);

// The organization that the chassis is registered to, followed by the digits YYMM; months count from 0.
int hil_ronGet(SystemModule*, char name[32]);
// "<field>: <value>: ..."; the length is the room on entry.
int hilGetPsOemData(SystemModule*, int field, int unit, char* text, int* length);
int sysCtrlGetHWRevision(SystemModule*, int slot, uint32_t* revision);

struct HardwareService {
    enum Command : int32_t { BACKPLANE_REVISION = 2 };

    int32_t command;
    int32_t result; // -1: not available
};
int sysCtrlHWService(SystemModule*, HardwareService*);

enum ChassisNameCode : int32_t { CHASSIS_NAME_INVALID = -104, CHASSIS_NAME_NOT_ON_ACTIVE_CP = -112 };
constexpr int chassisNameSize = 32;
int ipAdmChassisNameGet(char name[chassisNameSize]);
int ipAdmChassisNameSet(const char* name);
int ipadmChassisNameValid(const char* name);   // not 0: it is
int isValidSwitchNameLength(const char* name); // not 0: it is

int fchassisBeaconGet(void); // not 0: it is on
int fchassisBeaconSet(int on);
int fchassisStatusGet(void); // 0: enabled
int fchassisenable(void);
int fchassisdisable(void);
int pf_mgr_set_chassis_state(int enabled); // tells the port fencing
int groupStatsClear(int group);

// Virtual fabrics. A change takes effect with the next start; the message says why there was none.
enum VfCode : int32_t { VF_ALREADY_ENABLED = -9997, VF_ALREADY_DISABLED = -9998, VF_NOT_SUPPORTED = -9999 };
int get_max_switches(void); // logical ones
int do_vf_enable(char* message, int size);
int do_vf_disable(char* message, int size);

int scf_get_fid(int logicalSwitch); // its fabric id

// The configuration database of the whole chassis; the types are those of config.h.
int isConfigChassisInitialized(void); // not 0: it is open
int configChassisInit(void);
void configChassisClean(void);
int configChassisSet(const char* key, int type, const void* value);
int configChassisUpdate(void);

// Turn the monitoring suite on, with a policy, and off. Codes are those of mapCliErrToStr.
int pelk_migrate(const char* policy);
int pelk_disable(void);

// Recovery on the links between blades. A value of -1 is left as it is.
enum CreditRecoveryState : int32_t {
    CREDIT_RESET_AT_ONCE = 0x01, // these two come with CREDIT_LOSS_RECOVERY
    CREDIT_RESET_AT_THRESHOLD = 0x02,
    CREDIT_MODE_RESET_ONLY = 0x08,
    CREDIT_MODE_THRESHOLD = 0x10,
    CREDIT_LOSS_RECOVERY = 0x20,
    CREDIT_SYNC_RECOVERY = 0x40,
};
enum CreditFaultOption : int32_t { FAULT_CORE_BLADE = 1, FAULT_BOTH_BLADES = 2, FAULT_EDGE_BLADE = 3 };
int fChassisGetBEPortCrdLossState(int32_t* state, int32_t* threshold, int32_t* faultOption);
int fChassisSetBEPortCrdLossHandling(int32_t state, int32_t threshold, int32_t faultOption);

} // extern "C"
