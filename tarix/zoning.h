// The zoning service.
#pragma once

#include <cstdint>

struct MOX_Instance;

extern "C" {

// The outcome for one object.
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

// These change the current logical switch. On failure both the result and the status are negative.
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
// The handle identifies the client's zoning session. Its first change opens a transaction, and further changes become
// part of it. Other sessions cannot change anything until the transaction is committed by enabling, disabling or
// saving. Members are a text separated by ";", or NULL. Functions return 0, or a failure that the status explains.

enum ZoningObjectType : int32_t { ZONING_CONFIGURATION = 1, ZONING_ZONE = 2, ZONING_ALIAS = 3 };

enum ZoningFailure : int32_t {
    ZONING_SAME_MEMBERS = -8, // the object already has these members
    ZONING_CHANGED = -23,     // somebody else has changed the zoning since the client read the checksum
    ZONING_NOT_FOUND = -24,
    ZONING_BAD_NAME = -25,
    ZONING_BAD_MEMBER = -26,
    ZONING_NO_PRINCIPAL = -27, // ZoneRestStatus::errNum is then ZONING_ERROR_NO_PRINCIPAL
    ZONING_OTHER_TYPE = -113,  // there is an object of this name, but of another type
    ZONING_NAME_EXISTS = -482, // also any code with the rc ZONING_STATUS_NAME_EXISTS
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
// These two functions also update the objects that contain the deleted or renamed one.
constexpr int32_t ZONING_ANY_TYPE = -1;
constexpr int32_t ZONING_SAME_NAME = -4; // the result of a renaming that changes nothing
[[nodiscard]] int32_t groupExpunge_restapi(int32_t type, const char* name, ZoneRestStatus*, int32_t handle);
[[nodiscard]] int32_t groupRename_restapi(int32_t type, const char* name, const char* newName, ZoneRestStatus*,
                                          int32_t handle);
// Creates one of many objects of a request. `entries` receives the outcome of each, for the caller to free.
[[nodiscard]] int32_t groupCreateBulk_restapi(int32_t type, const char* name, const char* members, ZoneRestStatus*,
                                              int32_t handle, int32_t objectCount, MOX_Instance** object,
                                              ZoneBulkStatusEntry** entries, int32_t* entryCount);

const char* rest_zone_get_zonetype_string(int32_t zoneType); // 0 ordinary, 1 peer, 2 target-driven peer zone
// Writes the property member that marks a peer zone. In the list of members it comes first, followed by the principal
// members and then the others.
[[nodiscard]] int32_t znCreatePeerZnPropMbr(int32_t hasNoPrincipal, const char* principals, const char* others,
                                            char* out, ZoneRestStatus*);

[[nodiscard]] int32_t cfgEnable_restapi(const char* name, ZoneRestStatus*, const uint8_t checksum[16], int32_t handle);
[[nodiscard]] int32_t cfgDisable_restapi(ZoneRestStatus*, const uint8_t checksum[16], int32_t handle);
[[nodiscard]] int32_t cfgSave_restapi(ZoneRestStatus*, const uint8_t checksum[16], int32_t handle);
[[nodiscard]] int32_t cfgClear_restapi(ZoneRestStatus*, int32_t handle);
[[nodiscard]] int32_t cfgTransAbort_restapi(ZoneRestStatus*, int32_t handle);
[[nodiscard]] int32_t zoneSetDefZoneMode_restapi(int32_t mode, ZoneRestStatus*, int32_t handle);

// Sets how many minutes the zoning lock of the fabric lasts; 0 for no lock. Returns 0 on success.
[[nodiscard]] int zoneFabLock_set(uint16_t timeout, ZoneRestStatus*, int);

} // extern "C"
