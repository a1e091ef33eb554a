// The zoning service.
#pragma once

#include <cstdint>

struct MOX_Instance;

extern "C" {

// What became of one object.
struct ZoneRestStatus {
    int32_t rc;
    int32_t errNum;
    char message[256]; // may have several lines
};

// One object of a bulk call.
struct ZoneBulkStatusEntry {
    MOX_Instance* object;
    ZoneRestStatus status;
};

const char* zn_strError(int code); // NULL: no text

// Of the current logical switch; negative on failure, like the status.
[[nodiscard]] int cfgClear(int32_t* status); // the defined zones
[[nodiscard]] int cfgSave(int32_t* status);
[[nodiscard]] int cfgDisable(int32_t* status); // the effective configuration

enum DefaultZoneMode : int32_t { DEFAULT_ZONE_NO_ACCESS = 1, DEFAULT_ZONE_ALL_ACCESS = 2 };
[[nodiscard]] int zoneSetDefZoneMode(int mode); // 0 ok
[[nodiscard]] int isDefzoneNoAccessSet(void);

char* cfgName(void); // of the effective configuration, from malloc; NULL for none
[[nodiscard]] int cfgSize(int32_t* largest, int32_t* defined); // bytes of the defined objects; below 5 there are none

// ---- Requests of REST clients
//
// The handle names the client's zoning session. Its first change opens a transaction, which the others
// join and which refuses those of other sessions; enabling, disabling and saving commit it. Members are one
// text, separated by ";", or NULL for none. 0, or the code of a failure, which the status explains.

enum ZoningObjectType : int32_t { ZONING_CONFIGURATION = 1, ZONING_ZONE = 2, ZONING_ALIAS = 3 };

enum ZoningFailure : int32_t {
    ZONING_SAME_MEMBERS = -8, // the object has them already: nothing to change
    ZONING_CHANGED = -23,     // by somebody else, since the client read the checksum
    ZONING_NOT_FOUND = -24,
    ZONING_BAD_NAME = -25,
    ZONING_BAD_MEMBER = -26,
    ZONING_NO_PRINCIPAL = -27, // with the error number below
    ZONING_OTHER_TYPE = -113,  // the name belongs to an object of another type
    ZONING_NAME_EXISTS = -482, // or any other code with the rc below
};
constexpr int32_t ZONING_STATUS_NAME_EXISTS = -4; // ZoneRestStatus::rc
constexpr int32_t ZONING_ERROR_NO_PRINCIPAL = 2;  // ZoneRestStatus::errNum

[[nodiscard]] int32_t groupCreate_restapi(int32_t type, const char* name, const char* members, ZoneRestStatus*,
                                          int32_t handle);
[[nodiscard]] int32_t groupAdd_restapi(int32_t type, const char* name, const char* members, ZoneRestStatus*, int32_t,
                                       int32_t handle);
[[nodiscard]] int32_t groupRemove_restapi(int32_t type, const char* name, const char* members, ZoneRestStatus*,
                                          int32_t handle);
[[nodiscard]] int32_t groupDelete_restapi(int32_t type, const char* name, ZoneRestStatus*, int32_t handle);
// These two also change the objects that have it as a member.
constexpr int32_t ZONING_ANY_TYPE = -1;
constexpr int32_t ZONING_SAME_NAME = -4; // the result of a renaming that changes nothing
[[nodiscard]] int32_t groupExpunge_restapi(int32_t type, const char* name, ZoneRestStatus*, int32_t handle);
[[nodiscard]] int32_t groupRename_restapi(int32_t type, const char* name, const char* newName, ZoneRestStatus*,
                                          int32_t handle);
// One object of a request that creates very many. The entries, from malloc, tell what became of them.
[[nodiscard]] int32_t groupCreateBulk_restapi(int32_t type, const char* name, const char* members, ZoneRestStatus*,
                                              int32_t handle, int32_t objectCount, MOX_Instance** object,
                                              ZoneBulkStatusEntry** entries, int32_t* entryCount);

const char* rest_zone_get_zonetype_string(int32_t zoneType); // 0 ordinary, 1 peer, 2 target-driven peer zone
// The text that makes a list of members that of a peer zone; it stands before the principals, and these before
// the others.
[[nodiscard]] int32_t znCreatePeerZnPropMbr(int32_t hasNoPrincipal, const char* principals, const char* others,
                                            char* out, ZoneRestStatus*);

[[nodiscard]] int32_t cfgEnable_restapi(const char* name, ZoneRestStatus*, const uint8_t checksum[16], int32_t handle);
[[nodiscard]] int32_t cfgDisable_restapi(ZoneRestStatus*, const uint8_t checksum[16], int32_t handle);
[[nodiscard]] int32_t cfgSave_restapi(ZoneRestStatus*, const uint8_t checksum[16], int32_t handle);
[[nodiscard]] int32_t cfgClear_restapi(ZoneRestStatus*, int32_t handle);
[[nodiscard]] int32_t cfgTransAbort_restapi(ZoneRestStatus*, int32_t handle);
[[nodiscard]] int32_t zoneSetDefZoneMode_restapi(int32_t mode, ZoneRestStatus*, int32_t handle);

// How many minutes the zoning lock of the fabric may be held; 0: there is no lock. Not 0: refused.
[[nodiscard]] int zoneFabLock_set(uint16_t timeout, ZoneRestStatus*, int);

} // extern "C"
