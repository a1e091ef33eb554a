// Admin Domains.
#pragma once

#include <cstdint>

extern "C" {

enum AdSource : int32_t { AD_TRANSACTION = 1, AD_DEFINED = 2, AD_EFFECTIVE = 3 };

[[nodiscard]] int adFeatureActive(void);
[[nodiscard]] int adGetAdList(uint8_t list[257], int source); // the number of domains, then one byte for each
[[nodiscard]] int adGetNameFromNum(int number, int source, char name[64]);

// The name may also be a number as a text; 0 ok.
[[nodiscard]] int adGetNumFromName(const char* name, int source, uint8_t* number);

[[nodiscard]] int adIsActivated(int number, int source);
[[nodiscard]] int adIsDefBufNewer(void); // 1: the defined Admin Domains have changes that are not effective yet

// Members of an Admin Domain. The lists are texts, separated by ";", which stand behind the record: each is given by
// its distance from the record's start. Read a list only when its count is not 0.
struct AdMembers {
    uint8_t reserved0[80];
    int32_t portCount;
    int32_t deviceCount;
    int32_t switchCount;
    int32_t ports;    // "domain,index"
    int32_t devices;  // port WWNs
    int32_t switches; // WWNs or domain ids
};

// One block from malloc, or NULL; negative on failure.
[[nodiscard]] int adGetMembers(int number, int source, AdMembers** out);

[[nodiscard]] int adIsSwPortInAd(int number, uint32_t portId, int source);

// Convert the WWN of a switch to the one that an Admin Domain sees, and back. The domain is that of the request, or the
// one with the given number.
void ad_morph_sw_wwn(const uint8_t wwn[8], uint8_t seen[8], int ofRequest, int number);
void mox_unmorph_sw_wwn(const uint8_t seen[8], uint8_t wwn[8], int ofRequest, int number);

enum AdAccess : int32_t { AD_CONTROL = 0x4 };
// The access of the request's Admin Domain to a switch, as AdAccess bits.
[[nodiscard]] int ad_get_switch_access_ng(const uint8_t wwn[8]);
[[nodiscard]] int ad_get_area_access(int domain, int index); // above 0: the domain sees the port with this index
// Whether the request's Admin Domain controls a port. 0: it does not.
[[nodiscard]] int ad_has_port_ctrl_by_area(int domain, int index);
[[nodiscard]] int ad_has_port_ctrl_by_pid(uint32_t portId);
[[nodiscard]] int ad_has_dev_view_by_area(int domain, int index); // whether it sees the devices at the port
// Stores one flag for each port index of a switch, for the caller to free. Returns their number, or a negative code.
[[nodiscard]] int ad_get_visible_ports_ng(const uint8_t wwn[8], uint8_t** visible);

// Changes become part of the open transaction. Without one, they begin it. Return 0, or a negative code for
// zn_strError.
struct AdRequest {
    const char* name; // or its number as a text
    const char* newName;
    const char* portsAndDevices; // members as in AdMembers; NULL for none
    const char* switches;
    uint8_t reserved16[48];
};
constexpr int AD_NOT_AVAILABLE = -60;
[[nodiscard]] int adCreate(const AdRequest*);
[[nodiscard]] int adAdd(const AdRequest*);
[[nodiscard]] int adRemove(const AdRequest*); // also deletes the Admin Domain when no member is left
[[nodiscard]] int adRename(const AdRequest*);
[[nodiscard]] int adDelete(const AdRequest*); // for AD0, deletes only its explicit members
[[nodiscard]] int adActivate(const AdRequest*);
[[nodiscard]] int adDeactivate(const AdRequest*);
[[nodiscard]] int adClear(int expunge);

// Save the Admin Domains of the open transaction (zone_transaction.h) and end it. adApply also makes them effective.
// Negative on failure.
[[nodiscard]] int adSave(void);
[[nodiscard]] int adApply(void);

} // extern "C"
