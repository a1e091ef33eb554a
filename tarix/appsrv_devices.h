// The applications, such as virtual machines, that devices have registered with the fabric's application server.
#pragma once

#include <cstdint>

extern "C" {

struct AppEntityId {
    uint8_t length;
    uint8_t bytes[255];
};

struct AppServerDevice {
    uint32_t portId;
    uint32_t applicationId;
    AppEntityId entity;
    char entityName[64];
    char hostIdentifier[64];
    char symbolicData[128];
};

struct AppServerPair {
    uint32_t portId;
    uint32_t applicationId;
};

// These return the number of entries, or a negative code. The caller frees the arrays.
[[nodiscard]] int appSrvrLibShmGetAppiaByFabric(AppServerDevice** out, int);
[[nodiscard]] int appSrvrLibShmGetAppiaByPid(uint32_t portId, AppServerDevice** out, int);
[[nodiscard]] int appSrvrGetAppIAByEnt_v2(const AppEntityId*, AppServerDevice** out, int32_t* unused);
[[nodiscard]] int appSrvrLibShmGetAppiaByPidVmidPair(const AppServerPair*, AppServerDevice*, int);

// Below 1: the id cannot be written in this form.
[[nodiscard]] int appSrvrConvertEntityIDtoHexString(const AppEntityId*, char* text, int size);
[[nodiscard]] int appSrvrConvertEntityIDtoAsciiString(const AppEntityId*, char* text, int size);

} // extern "C"
