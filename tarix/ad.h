// Admin Domains.
#pragma once

#include <cstdint>

extern "C" {

enum AdSource : int32_t { AD_TRANSACTION = 1, AD_DEFINED = 2, AD_EFFECTIVE = 3 };

[[nodiscard]] int adFeatureActive(void);
[[nodiscard]] int adGetAdList(uint8_t list[257], int source); // their number, then one byte a domain
[[nodiscard]] int adGetNameFromNum(int number, int source, char name[64]);
[[nodiscard]] int adGetNumFromName(const char* name, int source,
                                   uint8_t* number); // also from its number as a text; 0 ok
[[nodiscard]] int adIsActivated(int number, int source);
[[nodiscard]] int adIsDefBufNewer(void); // than the effective Admin Domains

// Each text has its members with ";" between them. It is there when its count is not 0.
struct AdMembers {
    int32_t portCount;
    int32_t deviceCount;
    int32_t switchCount;
    const char* ports;    // "domain,index"
    const char* devices;  // port WWNs
    const char* switches; // WWNs or domain ids
};
[[nodiscard]] int adGetMembers(int number, int source,
                               AdMembers** out); // one block from malloc, or NULL; negative on failure
[[nodiscard]] int adIsSwPortInAd(int number, uint32_t portId, int source);

// A switch's WWN as the request's Admin Domain sees it, or the one with that number; and the way back.
void ad_morph_sw_wwn(const uint8_t wwn[8], uint8_t seen[8], int ofRequest, int number);
void mox_unmorph_sw_wwn(const uint8_t seen[8], uint8_t wwn[8], int ofRequest, int number);

enum AdAccess : int32_t { AD_CONTROL = 0x4 };
// What the request's Admin Domain may do with a switch: AdAccess bits.
[[nodiscard]] int ad_get_switch_access_ng(const uint8_t wwn[8]);
[[nodiscard]] int ad_get_area_access(int domain, int index); // to a port, by its index; positive: it sees the port
// Whether it controls a port, by its index; 0: it does not.
[[nodiscard]] int ad_has_port_ctrl_by_area(int domain, int index);
[[nodiscard]] int ad_has_port_ctrl_by_pid(uint32_t portId);
[[nodiscard]] int ad_has_dev_view_by_area(int domain, int index); // whether it sees the devices there
// A flag for each port index of a switch, from malloc. Their number, or a negative failure.
[[nodiscard]] int ad_get_visible_ports_ng(const uint8_t wwn[8], uint8_t** visible);

// Changes go into the open transaction, or open one. 0, or a negative code that zn_strError explains.
struct AdRequest {
    const char* name; // or its number as a text
    const char* newName;
    const char* portsAndDevices; // members as in AdMembers; NULL for none
    const char* switches;
};
constexpr int AD_NOT_AVAILABLE = -60;
[[nodiscard]] int adCreate(const AdRequest*);
[[nodiscard]] int adAdd(const AdRequest*);
[[nodiscard]] int adRemove(const AdRequest*); // an Admin Domain goes with its last member
[[nodiscard]] int adRename(const AdRequest*);
[[nodiscard]] int adDelete(const AdRequest*); // of AD0: its explicit members
[[nodiscard]] int adActivate(const AdRequest*);
[[nodiscard]] int adDeactivate(const AdRequest*);
[[nodiscard]] int adClear(int expunge);

// End the open transaction (zone_transaction.h): its Admin Domains become the defined ones, and with adApply
// the effective ones too. Negative on failure.
[[nodiscard]] int adSave(void);
[[nodiscard]] int adApply(void);

} // extern "C"
